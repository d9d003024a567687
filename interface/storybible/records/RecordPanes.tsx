/*
 * Chooses between an error with a retry button, a loading state and the two panes, depending on
 * the state of the loaded list.
 */
import type { ReactNode } from 'react';
import { useTranslation } from '../../i18n';
import type { ShownList } from '../../session/storyLists';
import { Button, StatusCallout } from '../../ui';
import { StoryBibleLoading } from '../StoryBibleLoading';
import styles from './records.module.css';

/** A list on the left, the selected record on the right; or the loading state or error of the list. */
export function RecordPanes({
  loaded,
  loadingLabel,
  list,
  children,
}: {
  loaded: ShownList<{ id: string }>;
  loadingLabel: string;
  list: ReactNode;
  children: ReactNode;
}) {
  const t = useTranslation();
  // Comes before the loading check, because a failed first load has no value either and would
  // otherwise look as if it were still loading. A failure while the list is fresh doesn't replace
  // the panes.
  if (loaded.hasFailed && !loaded.isFresh)
    return (
      <StatusCallout variant="error" className={styles.failed}>
        {t('common.error')} <Button onClick={() => void loaded.reload()}>{t('nav.retryLoad')}</Button>
      </StatusCallout>
    );
  // Only undefined counts as loading; an empty list shows the panes.
  if (loaded.value === undefined) return <StoryBibleLoading label={loadingLabel} />;
  return (
    <div className={styles.area}>
      <div className={styles.panes}>
        <div className={styles.side}>{list}</div>
        {children}
      </div>
    </div>
  );
}
