/*
 * Loads the older tag texts that need attention and shows a notice with their number, whose button
 * opens a dialog that lists them. The dialog only displays the entries and changes nothing. They
 * are loaded per workspace, and again when `revision` rises above 0.
 */
import { useEffect, useState } from 'react';
import { getDateLocale, useTranslation } from '../../i18n';
import { useLoaded } from '../../session/useLoaded';
import { Button, Dialog, StatusCallout } from '../../ui';
import { olderTagText } from './olderTags';
import styles from './TagsWorkspace.module.css';
import { GROUP_OF_TYPE } from './tagLists';
import { unwrapResult } from './unwrapResult';

/** A notice about free-text tags of earlier versions that could not be converted; nothing if there are none. */
export function TagLegacyReview({ workspacePath, revision }: { workspacePath: string; revision: number }) {
  const t = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const { value, hasFailed, reload } = useLoaded(workspacePath, async () =>
    unwrapResult(await window.lorewick.tags.legacy.review({ workspacePath })),
  );
  useEffect(() => {
    if (revision > 0) void reload();
  }, [revision, reload]);

  // Empty until the first answer, so nothing is shown while loading and the page doesn't jump for
  // a notice that may not be needed.
  const issues = value?.issues ?? [];
  const close = () => setIsOpen(false);
  // A failure is reported only if there are no entries to show; entries still held take
  // precedence. The open dialog is part of the notice, so it disappears as well once no entries
  // are left.
  if (issues.length === 0)
    return hasFailed ? (
      <StatusCallout variant="error" compact>
        {t('tags.reviewFailed')}
      </StatusCallout>
    ) : null;
  // The list keys include the position, so several entries of the same record stay distinct.
  return (
    <StatusCallout variant="info" compact className={styles.older}>
      <div>
        <strong>{t('tags.olderAttention')}</strong>
        <p>
          {issues.length === 1
            ? t('tags.olderCountOne')
            : t('tags.olderCount', { count: issues.length.toLocaleString(getDateLocale()) })}
        </p>
      </div>
      <Button size="small" onClick={() => setIsOpen(true)}>
        {t('tags.review')}
      </Button>
      {isOpen && (
        <Dialog
          title={t('tags.olderAttention')}
          line={t('tags.olderPreserved')}
          size="form"
          onClose={close}
          actions={
            <Button size="large" autoFocus onClick={close}>
              {t('common.close')}
            </Button>
          }
        >
          <ul className={styles.issues}>
            {issues.map(({ entityType, entityId, name, value: text }, at) => (
              <li key={`${at} ${entityId}`}>
                <b>{name || t('tags.untitled')}</b>
                <span className="meta">{t(`tags.groups.${GROUP_OF_TYPE[entityType]}`)}</span>
                <p>{olderTagText(text) || t('tags.untitled')}</p>
              </li>
            ))}
          </ul>
        </Dialog>
      )}
    </StatusCallout>
  );
}
