const IMAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

/** The file extensions of supported images, without a dot. */
export const IMAGE_EXTENSIONS: readonly string[] = [...IMAGE_TYPES.keys()];

/** The MIME type of an image file, judged by its extension. Null for other files. */
export const imageType = (filePath: string): string | null =>
  IMAGE_TYPES.get(/[^/\\]\.(\w+)$/.exec(filePath)?.[1]?.toLowerCase() ?? '') ?? null;
