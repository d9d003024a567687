import { BookOpen, Pencil } from 'lucide-react';
import type { ContributorRecord, MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Card, IconButton } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import { displayRole, ENTITY_KINDS } from './contributors';
import styles from './contributors.module.css';

interface ContributorItemProps {
  author: ContributorRecord;
  bookTitles: readonly string[];
  mediaAssets: readonly MediaAssetRecord[];
  onEdit(): void;
}

const Portrait = ({
  author: { name, portraitMediaId, entityKind },
  mediaAssets,
  size,
}: Pick<ContributorItemProps, 'author' | 'mediaAssets'> & { size: number }) => (
  <StoryBibleEntityAvatar
    {...{ name, portraitMediaId, mediaAssets, size }}
    color="var(--accent)"
    shape={ENTITY_KINDS[entityKind].shape}
  />
);

const MOST_TITLES = 3;

export function ContributorCard({ author, bookTitles, mediaAssets, onEdit }: ContributorItemProps) {
  const t = useTranslation();
  const { icon: KindIcon } = ENTITY_KINDS[author.entityKind];
  return (
    <Card className={styles.card}>
      <header>
        <Portrait {...{ author, mediaAssets }} size={48} />
        <div>
          <h2>{author.name}</h2>
          <p className={styles.meta}>
            <span>{displayRole(author, t)}</span>
            <KindIcon />
            {t(`authors.kinds.${author.entityKind}`)}
          </p>
        </div>
        <IconButton icon={Pencil} label={t('authors.edit', { name: author.name })} onClick={onEdit} />
      </header>
      <p className={styles.bio}>{author.bio || t('authors.noBio')}</p>
      <footer>
        <h3 className={styles.meta}>
          <BookOpen />
          {t('authors.books')}
        </h3>
        {bookTitles.length === 0 && <span className={styles.meta}>{t('authors.noBooks')}</span>}
        {bookTitles.slice(0, MOST_TITLES).map((title, index) => (
          <span key={`${index} ${title}`} className={styles.title}>
            {title}
          </span>
        ))}
        {bookTitles.length > MOST_TITLES && (
          <span className={styles.title}>+{bookTitles.length - MOST_TITLES}</span>
        )}
      </footer>
    </Card>
  );
}

export function ContributorRow({ author, bookTitles, mediaAssets, onEdit }: ContributorItemProps) {
  const t = useTranslation();
  return (
    <button type="button" onClick={onEdit} className={styles.row}>
      <Portrait {...{ author, mediaAssets }} size={36} />
      <span>
        <b>{author.name}</b>
        <span>{author.bio || t('authors.noBio')}</span>
      </span>
      <span>
        <span>{displayRole(author, t)}</span>
        <span>{bookTitles.join(', ') || t('authors.noBooks')}</span>
      </span>
      <Pencil />
    </button>
  );
}
