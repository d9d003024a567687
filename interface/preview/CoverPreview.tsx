/*
 * Draws the covers of a book side by side, each in the proportions of its image. `proportion` is
 * used twice, for the width of the grid column and for the aspect ratio of the box inside it, so
 * that all covers in the row come out equally high. A cover without an image gets a fixed
 * proportion and a short text instead.
 */
import type { BookCoverRole } from '../../shared/records';
import { useTranslation } from '../i18n';
import styles from './CoverPreview.module.css';
import { type BookCoverPaths, COVER_SPREAD_ORDER } from './covers/coverFrame';
import { useBookCoverImages } from './covers/loaders';

const WITHOUT_IMAGE: Record<BookCoverRole, number> = { front: 0.67, back: 0.67, spine: 0.15 };
/**
 * Limits the proportion, so that an extremely narrow or wide image can't squeeze the others out of
 * the row.
 */
const [NARROWEST, WIDEST] = [0.05, 3];

/** The front cover, or the whole unfolded cover: back, spine and front. */
export function BookCoverPreview({ covers, spread }: { covers: BookCoverPaths; spread: boolean }) {
  const t = useTranslation();
  const images = useBookCoverImages(covers);
  // A spread with neither a spine nor a back shows the front alone, not two empty boxes beside it.
  const roles = spread && (covers.spine || covers.back) ? COVER_SPREAD_ORDER : (['front'] as const);
  const proportion = (role: BookCoverRole) => {
    const image = images[role];
    return image ? Math.min(WIDEST, Math.max(NARROWEST, image.width / image.height)) : WITHOUT_IMAGE[role];
  };
  // Times 100, because `fr` values with a sum below 1 would leave a part of the row empty.
  const columns = roles.map((role) => `minmax(0, ${proportion(role) * 100}fr)`).join(' ');

  return (
    <div className={styles.covers} style={{ gridTemplateColumns: columns }}>
      {roles.map((role) => {
        const image = images[role];
        // Applies only if a path is assigned: undefined means the image is still being read, null
        // that it can't be shown. Without a path, the text says that the cover is empty.
        const missing = image === undefined ? 'common.loading' : 'book.covers.unavailable';
        return (
          <figure key={role}>
            <div className={styles.cover} style={{ aspectRatio: proportion(role) }}>
              {image ? (
                <img src={image.src} alt={t(`book.covers.${role}`)} />
              ) : (
                <span className={role === 'spine' ? styles.alongSpine : undefined}>
                  {t(covers[role] ? missing : 'book.covers.empty')}
                </span>
              )}
            </div>
            <figcaption>{t(`book.covers.${role}`)}</figcaption>
          </figure>
        );
      })}
    </div>
  );
}
