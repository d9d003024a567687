/*
 * Picks the drawn case for a device key and puts the preview inside it; the `<i>` elements are
 * empty and serve only as buttons, cameras and other details for the stylesheet.
 */
import type { ReactNode } from 'react';
import styles from './DeviceFrame.module.css';

/** Draws a device around a preview. The screen takes the size of `children`. */
export function PreviewDeviceFrame({ device, children }: { device: string; children: ReactNode }) {
  // Matches by prefix, so a further paper size needs no change here as long as its key starts with
  // `print-`.
  if (device.startsWith('print-')) return <div className={styles.paper}>{children}</div>;
  if (device === 'iphone')
    return (
      <div className={styles.phone}>
        <i className={styles.silentSwitch} />
        <i className={styles.volumeUp} />
        <i className={styles.volumeDown} />
        <i className={styles.power} />
        <div className={styles.phoneScreen}>
          <i className={styles.island} />
          {children}
          <i className={styles.homeIndicator} />
        </div>
      </div>
    );
  if (device === 'ipad')
    return (
      <div className={styles.tablet}>
        <i className={styles.tabletPower} />
        <i className={styles.camera} />
        <div className={styles.tabletScreen}>{children}</div>
      </div>
    );
  // Each remaining key ends here, so a new scrolling device is drawn as an e-reader until it gets
  // a branch of its own.
  return (
    <div className={styles.reader}>
      <div className={styles.readerBezel}>
        <span className={styles.logo}>kindle</span>
        <div className={styles.readerScreen}>{children}</div>
        <i className={styles.readerFoot} />
      </div>
    </div>
  );
}
