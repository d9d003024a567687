/*
 * Draws the card of a series, with its title, its number of entries, their words, and buttons to
 * open it or add an entry. Two exported wrappers choose the icon, the label and the items to
 * count, and leave the layout to one shared component. The blog wrapper also lists its posts
 * inside the card, while the newsletter wrapper passes no body.
 */
import { Folder, type LucideIcon, Mail, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { Button, Card, List } from '../../ui';
import { getChapterWord } from '../tree/chapterWord';
import { IssueRow, type PostProperties } from './PostItem';
import styles from './SeriesCard.module.css';

/**
 * Both wrappers pass these on with a rest spread, so they don't name each one.
 */
interface SeriesProperties {
  manuscript: DocumentRecord;
  selected: boolean;
  terms: Terminology;
}

/** A book whose chapters are posts. */
export function BlogSeriesCard({
  posts,
  onOpen,
  onCreateChapter,
  ...series
}: SeriesProperties & { posts: PostProperties[]; onOpen(): void; onCreateChapter(): void }) {
  const t = useTranslation();
  // The rows need all properties of a post, but the head counts only records, so the articles are
  // picked out for it.
  return (
    <SeriesCard
      {...series}
      icon={Folder}
      items={posts.map(({ article }) => article)}
      openLabel={t('misc.posts.viewPosts')}
      onOpen={onOpen}
      onCreate={onCreateChapter}
    >
      {posts.length === 0 ? (
        <p className="meta">
          {t('misc.posts.noChaptersYet', { chapters: series.terms.chapters.toLowerCase() })}
        </p>
      ) : (
        <List className={styles.posts}>
          {posts.map((post) => (
            <IssueRow key={post.article.id} {...post} />
          ))}
        </List>
      )}
    </SeriesCard>
  );
}

/**
 * The issues are only counted and summed here, not listed.
 */
export function NewsletterPublicationCard({
  issues,
  onSelect,
  onCreateIssue,
  ...series
}: SeriesProperties & { issues: DocumentRecord[]; onSelect(): void; onCreateIssue(): void }) {
  const t = useTranslation();
  return (
    <SeriesCard
      {...series}
      icon={Mail}
      items={issues}
      openLabel={t('misc.newsletters.viewIssues')}
      onOpen={onSelect}
      onCreate={onCreateIssue}
    />
  );
}

function SeriesCard({
  manuscript,
  selected,
  terms,
  icon: Icon,
  items,
  openLabel,
  onOpen,
  onCreate,
  children,
}: SeriesProperties & {
  /**
   * A component, not an element. It is renamed to `Icon` above, because JSX takes a lower-case
   * name for an HTML tag.
   */
  icon: LucideIcon;
  /** The posts or issues whose number and words are shown. */
  items: DocumentRecord[];
  openLabel: string;
  onOpen(): void;
  onCreate(): void;
  children?: ReactNode;
}) {
  const t = useTranslation();
  // React would write a false `data-current` as the text "false", so an unselected card gets
  // `undefined`, which leaves the attribute out.
  return (
    <Card data-current={selected || undefined} className={styles.card}>
      <header>
        <Icon />
        <h3>{manuscript.title}</h3>
        <p className="meta number">
          {items.length} {getChapterWord(items.length, terms)} ·{' '}
          {t('editor.panel.words', { count: sumWords(items).toLocaleString(getDateLocale()) })}
        </p>
      </header>
      {children}
      <footer>
        <Button tone="plain" size="small" onClick={onOpen}>
          {openLabel}
        </Button>
        <Button tone="plain" size="small" icon={Plus} onClick={onCreate}>
          {terms.newChapter}
        </Button>
      </footer>
    </Card>
  );
}
