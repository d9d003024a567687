/*
 * Shows a record's picture as a button, from which the author can choose another in the media
 * library or remove the present one. The only state held here is whether the library is open. The
 * chosen id belongs to the parent: a choice reaches it through `onChange` as the asset's id, a
 * removal as null, and the picture changes only once the parent passes the new `mediaId` back.
 */
import { ImageIcon, X } from 'lucide-react';
import { useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { MediaLibraryPickerDialog } from '../../editor/images/MediaLibraryPickerDialog';
import { useTranslation } from '../../i18n';
import { classes, IconButton, tooltip } from '../../ui';
import styles from './avatar.module.css';
import { StoryBibleEntityAvatar, type StoryBibleEntityAvatarProps } from './StoryBibleEntityAvatar';

interface StoryBiblePortraitPickerProps
  extends Pick<StoryBibleEntityAvatarProps, 'name' | 'color' | 'mediaAssets' | 'imagePlaceholder'> {
  projectId: string;
  /** null or "" for none. */
  mediaId: string | null;
  /** What the picture is called, such as "Portrait / reference". */
  label: string;
  /**
   * Narrower than the avatar's own shapes: "square" is not offered. The value styles both the
   * button and the avatar inside it, and both fall back to a circle, so their outlines agree.
   */
  shape?: 'circle' | 'rounded';
  size?: number;
  disabled?: boolean;
  onChange(mediaId: string | null): void;
}

/** A picture as a button that opens the media library, with a small button that removes the picture. */
export function StoryBiblePortraitPicker({
  projectId,
  mediaId,
  label,
  size = 96,
  disabled,
  onChange,
  ...avatar
}: StoryBiblePortraitPickerProps) {
  const t = useTranslation();
  const [isOpen, setOpen] = useState(false);
  // Serves as both tooltip and accessible name, so it has to say what a click would do: with an id
  // it offers a change, without one it is just the label. Both null and "" count as no picture.
  const title = mediaId ? t('storyBible.media.change') : label;
  return (
    <span className={styles.picker}>
      <button
        type="button"
        {...tooltip(title)}
        aria-label={title}
        disabled={disabled}
        onClick={() => setOpen(true)}
        className={classes(styles.choose, styles[avatar.shape ?? 'circle'], size >= 64 && styles.large)}
      >
        <StoryBibleEntityAvatar {...avatar} size={size} portraitMediaId={mediaId || null} />
        {(mediaId || !avatar.imagePlaceholder) && (
          <span className={styles.overlay}>
            <ImageIcon />
          </span>
        )}
      </button>
      {mediaId && (
        <IconButton
          size="small"
          icon={X}
          label={t('storyBible.media.removeMedia', { label: label.toLocaleLowerCase() })}
          disabled={disabled}
          onClick={() => onChange(null)}
        />
      )}
      <StoryBibleMediaLibraryModal
        {...{ projectId, label, mediaId }}
        open={isOpen}
        onClose={() => setOpen(false)}
        onSelect={onChange}
      />
    </span>
  );
}

interface StoryBibleMediaLibraryModalProps {
  projectId: string;
  label: string;
  mediaId: string | null;
  open: boolean;
  onClose(): void;
  onSelect(assetId: string): void;
}

const StoryBibleMediaLibraryModal = ({
  projectId,
  label,
  mediaId,
  open,
  onClose,
  onSelect,
}: StoryBibleMediaLibraryModalProps) => (
  <MediaLibraryPickerDialog
    {...{ projectId, open, onClose }}
    title={label}
    selectedAssetId={mediaId || null}
    onSelect={({ id }: MediaAssetRecord) => {
      // The dialog hands over the whole record, but the parent stores only its id. Choosing also
      // closes the library, since nothing else here does so after a selection.
      onSelect(id);
      onClose();
    }}
  />
);
