/*
 * Offers one installation step on Linux, as chosen by the host. The status is read on mount and on
 * each window focus, and the host's answer to an installation replaces it, so the button can
 * change its label or vanish.
 */
import { useEffect, useState } from 'react';
import { linuxInstallCopy } from '../../../shared/linuxInstallCopy';
import type { LinuxInstallStatus } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { Button } from '../../ui';

/** On Linux, a button that installs the application, or updates or repairs it. Hidden if there is nothing to do. */
export function LinuxInstallAction() {
  const { locale } = useLocale();
  const [status, setStatus] = useState<LinuxInstallStatus | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  useEffect(() => {
    const { platform, app } = window.lorewick;
    if (platform !== 'linux') return;
    // A failed read keeps the last known status.
    const read = () => void app.getLinuxInstallStatus().then(setStatus, () => {});
    read();
    window.addEventListener('focus', read);
    return () => window.removeEventListener('focus', read);
  }, []);

  // Stands below the hooks, because React needs the same hooks in every render.
  if (!status?.supported || !status.action) return null;
  const copy = linuxInstallCopy[locale];
  const label = { update: copy.update, repair: copy.repair, install: copy.add }[status.action];
  async function install() {
    setIsBusy(true);
    // The rejection is swallowed here, so the busy state is cleared either way.
    await window.lorewick.app.installLinux(locale).then(setStatus, () => {});
    setIsBusy(false);
  }
  return (
    <Button disabled={isBusy} onClick={install}>
      {isBusy ? copy.busy : label}
    </Button>
  );
}
