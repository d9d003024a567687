import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import { useSession, useSessionState } from '../useSession';
import styles from './NavigationNotice.module.css';

/** Shown if a link couldn't be opened, e.g. because it needs a feature that is switched off. */
export function NavigationNotice() {
  const t = useTranslation();
  const { callbacks } = useSession();
  const notice = useSessionState((state) => state.navigationNotice);
  if (!notice) return null;
  return (
    <div role="status" className={styles.notice}>
      <p>{t(notice)}</p>
      <Button tone="plain" size="small" onClick={callbacks.onDismissNavigationNotice}>
        {t('common.dismiss')}
      </Button>
    </div>
  );
}
