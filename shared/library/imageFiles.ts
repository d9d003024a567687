const IMAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

/** The endings of the files that a library takes in as images. */
export const IMAGE_EXTENSIONS: readonly string[] = [...IMAGE_TYPES.keys()];

/** The media type of a file by its name; null for what is no image. */
export const imageType = (filePath: string): string | null =>
  IMAGE_TYPES.get(/[^/\\]\.(\w+)$/.exec(filePath)?.[1]?.toLowerCase() ?? '') ?? null;
