import { useEffect, useState } from 'react';
import type { BookCoverRole, CoverImage } from '../../../shared/records';
import type { BookCoverPaths } from './coverFrame';

/** Lazy loading starts this far outside the visible area, also within nested scroll containers. */
const NEARBY = { rootMargin: '160px', scrollMargin: '160px' };

const orNull = (image: Promise<CoverImage | null>) => image.catch(() => null);

/** A cache of the last images: a page that is opened again shows them at once, and reloads them meanwhile. */
function createImageCache<Picture>(maxSize: number) {
  const pictures = new Map<string, Picture>();
  return {
    get: (key: string) => pictures.get(key),
    set(key: string, picture: Picture) {
      pictures.delete(key);
      pictures.set(key, picture);
      const [oldest = key] = pictures.keys();
      if (pictures.size > maxSize) pictures.delete(oldest);
    },
  };
}

const cardCache = createImageCache<CoverImage | null>(120);
const previewCache = createImageCache<BookCoverImages>(12);

/** Lazy loading of a small cover in a long list: starts when the element with this `ref` is nearly visible. */
export function useBookCardCover(
  path: string | null,
  databasePath: string | null,
  enabled: boolean,
  revision: unknown,
): { ref: (element: Element | null) => void; image: CoverImage | null } {
  const [element, ref] = useState<Element | null>(null);
  const [seenIn, setSeenIn] = useState<string | null>(null);
  const [loaded, setLoaded] = useState<{ key: string; image: CoverImage | null } | null>(null);
  const key = JSON.stringify([databasePath, path, revision]);

  useEffect(() => {
    if (!enabled || !element || seenIn === databasePath) return;
    if (typeof IntersectionObserver === 'undefined') return setSeenIn(databasePath);
    const observer = new IntersectionObserver((entries) => {
      if (entries.some((entry) => entry.isIntersecting)) setSeenIn(databasePath);
    }, NEARBY);
    observer.observe(element);
    return () => observer.disconnect();
  }, [enabled, element, seenIn, databasePath]);

  const isWanted = enabled && seenIn === databasePath;
  useEffect(() => {
    if (!isWanted || !path || !databasePath) return;
    let isCurrent = true;
    void orNull(window.lorewick.media.readBookCardCover(path, databasePath)).then((image) => {
      cardCache.set(key, image);
      if (isCurrent) setLoaded({ key, image });
    });
    return () => {
      isCurrent = false;
    };
  }, [isWanted, path, databasePath, key]);

  const image = loaded?.key === key ? loaded.image : cardCache.get(key);
  return { ref, image: (enabled && path && image) || null };
}

export type BookCoverImages = Partial<Record<BookCoverRole, CoverImage | null>>;

const LOADING: BookCoverImages = {};

/** Loads large covers at once. An image is undefined while it loads, and null if it is missing or unreadable. */
export function useBookCoverImages({ front, spine, back }: BookCoverPaths, enabled = true): BookCoverImages {
  const [loaded, setLoaded] = useState<{ key: string; images: BookCoverImages } | null>(null);
  const key = JSON.stringify([front, spine, back]);

  useEffect(() => {
    if (!enabled) return;
    let isCurrent = true;
    const read = (path: string | null) => path && orNull(window.lorewick.media.readCoverPreview(path));
    void Promise.all([front, spine, back].map(read)).then((images) => {
      const [frontImage, spineImage, backImage] = images.map((image) => image || null);
      const found = { front: frontImage, spine: spineImage, back: backImage };
      previewCache.set(key, found);
      if (isCurrent) setLoaded({ key, images: found });
    });
    return () => {
      isCurrent = false;
    };
  }, [enabled, front, spine, back, key]);

  if (!enabled) return LOADING;
  return loaded?.key === key ? loaded.images : (previewCache.get(key) ?? LOADING);
}
