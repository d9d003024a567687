/** Hands a text to the author as a file. */
function download(text: string, type: string, filename: string): void {
  const address = URL.createObjectURL(new Blob([text], { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = filename;
  link.click();
  URL.revokeObjectURL(address);
}

export const downloadStoryBibleJson = (bundle: object, filename: string): void =>
  download(JSON.stringify(bundle, null, 2), 'application/json', filename);

export const downloadPrintableHtml = (html: string, filename: string): void =>
  download(html, 'text/html;charset=utf-8', filename);

/** "story-bible-2026-03-05.json"; the day is that of the bundle's own time. */
export const storyBibleFilename = ({ exportedAt }: { exportedAt: string }): string =>
  `story-bible-${exportedAt.slice(0, 10)}.json`;
