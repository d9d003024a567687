import { ImageIcon } from 'lucide-react';
import type { CSSProperties } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { useImageSource } from '../../editor/images/useImageSource';
import { classes } from '../../ui';
import styles from './avatar.module.css';
import { useMediaAsset } from './useMediaAsset';

export interface StoryBibleEntityAvatarProps {
  name: string;
  color: string;
  portraitMediaId: string | null;
  /** The project's images, as far as they are loaded. One that is missing here is requested from the host. */
  mediaAssets?: readonly MediaAssetRecord[];
  shape?: 'circle' | 'rounded' | 'square';
  /** Shows an icon instead of initials while there is no picture. */
  imagePlaceholder?: boolean;
  /** Width and height in pixels, or "fill" for those of the box around it (cards, the head of a profile). */
  size?: number | 'fill';
  className?: string;
}

const NO_ASSETS: readonly MediaAssetRecord[] = [];

/** The initials of the first two words. Uppercases whole words: a single Greek "ή" would keep its accent. */
export const initialsOf = (name: string): string =>
  name
    .toLocaleUpperCase('el')
    .split(' ')
    .map((word) => [...word][0])
    .filter(Boolean)
    .slice(0, 2)
    .join('');

/** The picture of a record, or its initials on its colour. */
export function StoryBibleEntityAvatar({
  name,
  color,
  portraitMediaId,
  mediaAssets = NO_ASSETS,
  shape = 'circle',
  imagePlaceholder = false,
  size = 32,
  className,
}: StoryBibleEntityAvatarProps) {
  const asset = useMediaAsset(portraitMediaId, mediaAssets);
  const { source, onError } = useImageSource({ filePath: asset?.filePath, mediaId: null }, () => {});
  const isLarge = size === 'fill' || size >= 64;
  return (
    <span
      aria-hidden="true"
      data-empty={!source || undefined}
      className={classes(
        styles.avatar,
        styles[shape],
        isLarge && styles.large,
        size === 'fill' && styles.fill,
        imagePlaceholder && styles.placeholder,
        className,
      )}
      style={
        { '--tone': color || undefined, '--size': size === 'fill' ? undefined : `${size}px` } as CSSProperties
      }
    >
      {source ? (
        <img src={source} alt="" loading="lazy" decoding="async" onError={onError} />
      ) : imagePlaceholder ? (
        <ImageIcon />
      ) : (
        <span>{initialsOf(name)}</span>
      )}
    </span>
  );
}
