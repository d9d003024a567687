/*
 * Shows the documents linked to one record, with their word counts, and opens one on a click. The
 * record's links are loaded first and then matched against the given documents. Failure, loading,
 * emptiness and the rows are rendered independently of each other.
 */
import { FileText } from 'lucide-react';
import type { DocumentRecord, LinkEntityType } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { useRecordLinks } from '../../session/storyLists';
import { List, Row, Waiting } from '../../ui';
import { getLinkedDocumentsForEntity } from '../links';
import { LinksFailed } from './LinksFailed';
import styles from './relations.module.css';

interface EntityAppearsInProps {
  projectId: string;
  entityType: LinkEntityType;
  entityId: string;
  /** Only linked documents from this list are shown. */
  documents: readonly DocumentRecord[];
  onOpenDocument(documentId: string): void;
}

/** The chapters, scenes and articles that a record is linked to. */
export function EntityAppearsIn({
  documents,
  onOpenDocument,
  projectId,
  entityType,
  entityId,
}: EntityAppearsInProps) {
  const { t, dateLocale } = useLocale();
  const loaded = useRecordLinks(projectId, { entityType, entityId });
  // Without loaded links this is an empty list, just as for a record with no links. That is why
  // the note about emptiness below also checks that the links have a value; otherwise it would
  // show while they load.
  const linked = getLinkedDocumentsForEntity(loaded.value ?? [], entityType, entityId, documents);
  return (
    <section className={styles.section}>
      <header>
        <div>
          <h3>{t('storyBible.entity.appearsIn')}</h3>
          <p>{t('storyBible.entity.appearsInDesc')}</p>
        </div>
      </header>
      <LinksFailed loaded={loaded} />
      {loaded.isLoading && <Waiting>{t('storyBible.shared.loadingLinkedChapters')}</Waiting>}
      {loaded.value && linked.length === 0 && (
        <p className={styles.none}>{t('storyBible.entity.appearsInEmpty')}</p>
      )}
      <List>
        {linked.map(({ id, title, wordCount }) => (
          <Row
            key={id}
            icon={FileText}
            end={`${wordCount.toLocaleString(dateLocale)} w`}
            onClick={() => onOpenDocument(id)}
          >
            {title}
          </Row>
        ))}
      </List>
    </section>
  );
}
