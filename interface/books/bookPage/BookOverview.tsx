import { useTranslation } from '../../i18n';
import { BookLayoutPanel } from '../../preview/BookLayoutPanel';
import { LinksPanel } from '../../storybible/links/LinksPanel';
import { BookMissingConnectionsPanel } from '../../storybible/references/BookMissingConnectionsPanel';
import styles from '../../ui/panels.module.css';
import { BookAuthorsPanel } from './BookAuthorsPanel';
import { BookCoversPanel } from './BookCoversPanel';
import { BookStoryContextPanel } from './BookStoryContextPanel';
import type { BookProperties } from './ProjectPage';
import { useBookStory } from './useBookStory';
import { WordGoalField } from './WordGoalField';

export function BookOverview({
  book,
  workspaceProjectId: projectId,
  documents,
  terms,
  enabledPluginIds,
  ...on
}: BookProperties) {
  const t = useTranslation();
  const story = useBookStory(projectId, book.id, documents);
  const hasEntityLinks = enabledPluginIds.includes('entity-links');
  const isLinked = story.links.some(
    ({ sourceType, sourceId, targetType, targetId }) =>
      (sourceType === 'document' && sourceId === book.id) ||
      (targetType === 'document' && targetId === book.id),
  );
  return (
    <div className={styles.overview}>
      <BookCoversPanel book={book} onDocumentsChanged={on.onDocumentsChanged} />
      <WordGoalField
        documentId={book.id}
        wordGoal={book.wordGoal}
        label={t('book.projectPage.wordGoalLabel', { manuscript: terms.manuscript })}
        onGoalSaved={(_, changed) => on.onDocumentsChanged(changed)}
      />
      <BookStoryContextPanel
        context={story.context}
        commentCount={story.commentCount}
        loading={!story.context}
        error={story.hasFailed}
        onOpenEntity={on.onQuickViewEntity}
        onViewAll={on.onViewAllStoryEntities}
        linkedRelationships={
          hasEntityLinks && isLinked ? (
            <LinksPanel
              compact
              title={t('book.storyContext.linkedRelationships')}
              workspaceProjectId={projectId}
              entityType="document"
              entityId={book.id}
              documents={documents}
              onNavigate={on.onLinkNavigate}
            />
          ) : null
        }
      />
      {hasEntityLinks && (
        <BookMissingConnectionsPanel
          projectId={projectId}
          manuscriptId={book.id}
          documents={documents}
          onOpenDocument={on.onOpenDocument}
          onDocumentsPatched={on.onDocumentsPatched}
        />
      )}
      <BookAuthorsPanel
        projectId={projectId}
        manuscriptId={book.id}
        enabledPluginIds={enabledPluginIds}
        onOpenAuthors={() => on.onOpenWorkspaceSection('authors')}
      />
      <BookLayoutPanel manuscript={book} onDocumentsChanged={on.onDocumentsChanged} />
    </div>
  );
}
