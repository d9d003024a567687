import type { ReactNode } from 'react';
import type { BookStoryContext } from '../../../shared/books/bookStory';
import type { LinkEntityType } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Card, Skeleton, StatusCallout } from '../../ui';
import { Panel } from '../../ui/Panel';
import styles from '../../ui/panels.module.css';

type Collection = Exclude<keyof BookStoryContext, 'notes' | 'research'>;

const COLLECTIONS: readonly (readonly [Collection, LinkEntityType])[] = [
  ['items', 'item'],
  ['characters', 'character'],
  ['locations', 'location'],
  ['events', 'timeline_event'],
  ['organizations', 'organization'],
  ['secrets', 'secret'],
];
const SHOWN = 3;

export function BookStoryContextPanel({
  context,
  commentCount,
  loading,
  error,
  onOpenEntity,
  onViewAll,
  linkedRelationships,
}: {
  context: BookStoryContext | null;
  commentCount: number;
  loading: boolean;
  error: boolean;
  onOpenEntity(entity: { type: LinkEntityType; id: string }): void;
  onViewAll(type: LinkEntityType): void;
  /** The book's links, shown above its story bible records. */
  linkedRelationships?: ReactNode;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`book.storyContext.${key}`);
  const counts = context && { comments: commentCount, notes: context.notes, research: context.research };
  return (
    <Panel title={text('title')}>
      {error && <StatusCallout variant="error">{text('loadFailed')}</StatusCallout>}
      {!error && (loading || !context) && <Skeleton label={text('loading')} />}
      {!error && !loading && context && (
        <>
          {linkedRelationships}
          <div className={styles.story}>
            {COLLECTIONS.map(([collection, type]) => (
              <Card key={collection}>
                <header>
                  <h3>{text(collection)}</h3>
                  <span
                    role="img"
                    aria-label={`${text(collection)}: ${context[collection].length}`}
                    className="meta number"
                  >
                    {context[collection].length}
                  </span>
                </header>
                {context[collection].length === 0 && <p className="meta">{text('none')}</p>}
                <ul>
                  {context[collection].slice(0, SHOWN).map((entity) => (
                    <li key={entity.id}>
                      <button type="button" onClick={() => onOpenEntity({ type, id: entity.id })}>
                        {'name' in entity ? entity.name : entity.title}
                      </button>
                    </li>
                  ))}
                </ul>
                <Button tone="plain" size="small" onClick={() => onViewAll(type)}>
                  {text('viewAll')}
                </Button>
              </Card>
            ))}
            <Card>
              <dl>
                {Object.entries(counts ?? {}).map(([name, count]) => (
                  <div key={name}>
                    <dt>{text(name)}</dt>
                    <dd className="number">{count}</dd>
                  </div>
                ))}
              </dl>
            </Card>
          </div>
        </>
      )}
    </Panel>
  );
}
