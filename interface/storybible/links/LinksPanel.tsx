import { Link2, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { LinkEntityType, LinkRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { ask } from '../../session/questions';
import { changeLinks, useRecordLinks } from '../../session/storyLists';
import { Button, classes, IconButton, StatusCallout, Waiting } from '../../ui';
import { LinkForm } from './LinkForm';
import type { LinkScope } from './linkScope';
import styles from './links.module.css';
import { nameOfTarget, relationLabel } from './linkTexts';
import { type LinkSource, type LinkTargets, otherEnd, useLinkTargets } from './useLinkTargets';

export interface LinksPanelProps extends LinkSource, LinkScope {
  onNavigate?(type: LinkEntityType, id: string): void;
  /** Tighter spacing. */
  compact?: boolean;
  /** "Connections" unless given. A panel with another title is hidden while there are no links. */
  title?: string;
  /** The level of the panel's heading: "h3" unless given. */
  heading?: 'h2' | 'h3';
  /** Shows only the form that adds a link. */
  creationOnly?: boolean;
  /** With `creationOnly`: called when a link was added, or the author has cancelled. */
  onClose?(): void;
}

const NO_LINKS: LinkRecord[] = [];

/** Shows, adds and removes the links of one record or document. Needs no `key`: it reloads for another record. */
export function LinksPanel(panel: LinksPanelProps) {
  const { workspaceProjectId, entityType, entityId, scopeManuscriptId, creationOnly } = panel;
  const t = useTranslation();
  const source = JSON.stringify([workspaceProjectId, entityType, entityId]);
  const loaded = useRecordLinks(workspaceProjectId, creationOnly ? null : { entityType, entityId });
  const links = loaded.value ?? NO_LINKS;
  const Heading = panel.heading ?? 'h3';
  const [formFor, setFormFor] = useState(creationOnly ? source : null);
  const isFormOpen = formFor === source;
  const { targets, bookScopes, ...records } = useLinkTargets(panel, panel, links, isFormOpen);
  const [error, setError] = useState({ source, text: '' });

  const visible =
    scopeManuscriptId === undefined
      ? links
      : links.filter((link) => {
          const end = otherEnd(link, panel);
          return targets[end.type].some(({ id }) => id === end.id);
        });
  const isLoading = loaded.isLoading || records.isLoading;
  const hasFailed = loaded.hasFailed || records.hasFailed;
  if (panel.title && !isLoading && !hasFailed && visible.length === 0) return null;

  const showError = (key: string) => setError({ source, text: key && t(key) });
  const remove = async (linkId: string) => {
    if (!(await ask(t('links.removeConfirm'), t('book.covers.remove')))) return;
    showError('');
    try {
      await changeLinks(workspaceProjectId, window.lorewick.links.delete({ linkId }));
    } catch {
      showError('common.couldNotDelete');
    }
  };
  const closeForm = () => (creationOnly ? panel.onClose?.() : setFormFor(null));

  const form = (
    <>
      {isFormOpen && <LinkForm key={source} {...{ panel, targets, links, bookScopes }} onClose={closeForm} />}
      {error.text && error.source === source && (
        <p role="alert" className={styles.error}>
          {error.text}
        </p>
      )}
    </>
  );
  if (creationOnly) return form;

  return (
    <section className={classes(styles.panel, panel.compact && styles.compact)}>
      <header>
        <Link2 />
        <Heading>{panel.title ?? t('links.title')}</Heading>
        <Button
          size="small"
          tone="plain"
          icon={Plus}
          aria-expanded={isFormOpen}
          onClick={() => setFormFor(isFormOpen ? null : source)}
        >
          {t('links.link')}
        </Button>
      </header>
      {form}
      {hasFailed && (
        <StatusCallout variant="error" compact>
          {t('common.error')}
          <Button size="small" onClick={() => Promise.all([loaded.reload(), records.reload()])}>
            {t('nav.retryLoad')}
          </Button>
        </StatusCallout>
      )}
      {isLoading ? (
        <Waiting>{t('links.loading')}</Waiting>
      ) : visible.length > 0 ? (
        <ul>
          {visible.map((link) => (
            <LinkRow key={link.id} {...{ link, panel, targets }} onRemove={() => remove(link.id)} />
          ))}
        </ul>
      ) : (
        !hasFailed && <p className={styles.notice}>{t('links.empty')}</p>
      )}
    </section>
  );
}

function LinkRow({
  link,
  panel,
  targets,
  onRemove,
}: {
  link: LinkRecord;
  panel: LinksPanelProps;
  targets: LinkTargets;
  onRemove(): void;
}) {
  const t = useTranslation();
  const end = otherEnd(link, panel);
  return (
    <li className={styles.row}>
      <button type="button" disabled={!panel.onNavigate} onClick={() => panel.onNavigate?.(end.type, end.id)}>
        <span>{t(relationLabel(link, end))}</span>
        {link.label && <em>{link.label}</em>}
        <b>{nameOfTarget(end, targets, t)}</b>
      </button>
      <IconButton size="small" icon={Trash2} label={t('links.removeLink')} onClick={onRemove} />
    </li>
  );
}
