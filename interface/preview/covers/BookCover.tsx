/*
 * Draws a book cover with its spine, and optional buttons to choose a cover or delete the book.
 * The image comes from one of two loaders, a small one for thumbnails and a full one otherwise.
 * Its size is fitted into the box for `size`, and the resulting measures go to the stylesheet as
 * inline styles and custom properties. Until there is an image, a placeholder with the initials
 * and title of the book takes the same place.
 */
import { Book, ImagePlus, Trash2 } from 'lucide-react';
import type { CSSProperties } from 'react';
import { languageOfCapitals } from '../../../shared/locales';
import { useTranslation } from '../../i18n';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { classes, IconButton, tooltip } from '../../ui';
import { useTheme } from '../../ui/theme/ThemeProvider';
import styles from './BookCover.module.css';
import { type BookCoverSize, bookCoverFrame, COVER_BOXES } from './coverFrame';
import { useBookCardCover, useBookCoverImages } from './loaders';
import { getBookInitials, getBookPlaceholderGradient } from './placeholder';

export interface BookCoverProps {
  title: string;
  subtitle?: string | null;
  coverImagePath?: string | null;
  size?: BookCoverSize;
  /** For long lists: loads a small image, and only when the cover is nearly visible. */
  thumbnail?: boolean;
  /** Only for thumbnails. A new value reloads the image, because the file at the same path may have changed. */
  coverRevision?: unknown;
  /** Tilts the cover while it is hovered. */
  interactive?: boolean;
  /**
   * If given, the volume is drawn as a button, otherwise as a plain `div` that can't be focused.
   */
  onClick?: () => void;
  onChooseCover?: () => void;
  onDelete?: () => void;
}

/** A book drawn as a small volume: a spine with the title, and the cover image or a placeholder. */
export function BookCover({
  title,
  subtitle,
  coverImagePath = null,
  size = 'md',
  thumbnail = false,
  coverRevision,
  interactive = false,
  onClick,
  onChooseCover,
  onDelete,
}: BookCoverProps) {
  const t = useTranslation();
  const { resolved } = useTheme();
  const { databasePath } = useOpenWorkspace();
  // Both loaders are called on every render, because hooks mustn't be called conditionally.
  // `thumbnail` switches one on and the other off, and decides below whose image is used.
  const card = useBookCardCover(coverImagePath, databasePath, thumbnail, coverRevision);
  const preview = useBookCoverImages({ front: coverImagePath, spine: null, back: null }, !thumbnail);
  const image = thumbnail ? card.image : preview.front;

  const box = COVER_BOXES[size];
  // An image of 1000 × 1500 in the `md` box has 144 px beside the spine. It is scaled by 0.144 to
  // a height of 216, and the spine takes 16 of 160 px, or 10 percent.
  const frame = image && bookCoverFrame(image.width, image.height, box.width, box.height, box.spine);
  // Without an image, or with one that has no usable size, the cover fills the whole box.
  const { width, height, spinePercent } = frame ?? { ...box, spinePercent: (box.spine / box.width) * 100 };
  // The ground stretches the image to 30 times the width of the element that uses it, starting at
  // the left. What is seen is only the leftmost thirtieth of the image, so the colours of its edge
  // carry on. The spine is given in percent, so it shrinks along with the cover.
  const measures = {
    width,
    aspectRatio: `${width} / ${height}`,
    gridTemplateColumns: `${spinePercent}% 1fr`,
    '--spine': `${spinePercent}%`,
    '--ground': image ? `url("${image.src}") 0 0 / 3000% 100%` : getBookPlaceholderGradient(title, resolved),
  } as CSSProperties;

  // Built once, because it goes into either the button or the `div` below. The placeholder is also
  // shown while a cover is loading or if it can't be read, and is then marked with `awaited`.
  const volume = (
    <>
      <span className={styles.spine} aria-hidden="true" {...tooltip(title)}>
        <span lang={languageOfCapitals(title)}>{title}</span>
      </span>
      {image ? (
        <img src={image.src} alt={title} draggable={false} />
      ) : (
        <span
          className={classes(styles.face, coverImagePath && styles.awaited)}
          role="img"
          aria-label={title}
        >
          <span className={classes('caps', styles.label)}>
            <Book />
            {t('book.bookCover.label')}
          </span>
          <span className={styles.initials}>{getBookInitials(title)}</span>
          <span className={styles.title}>{title}</span>
          {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
        </span>
      )}
    </>
  );
  const look = classes(
    styles.volume,
    styles[size],
    !image && styles.blank,
    interactive && styles.interactive,
  );

  // The action buttons are siblings of the volume, not children. A button mustn't contain another,
  // and a click on delete would otherwise bubble up and open the book as well.
  return (
    <div ref={card.ref} className={styles.cover}>
      {onClick ? (
        <button type="button" onClick={onClick} className={look} style={measures}>
          {volume}
        </button>
      ) : (
        <div className={look} style={measures}>
          {volume}
        </div>
      )}
      {(onChooseCover || onDelete) && (
        <div className={styles.actions}>
          {onChooseCover && (
            <IconButton label={t('book.bookCover.chooseCover')} icon={ImagePlus} onClick={onChooseCover} />
          )}
          {onDelete && <IconButton label={t('book.bookCover.deleteBook')} icon={Trash2} onClick={onDelete} />}
        </div>
      )}
      {subtitle && (
        <p className={classes('meta', styles.below)} style={{ maxWidth: width }}>
          {subtitle}
        </p>
      )}
    </div>
  );
}
