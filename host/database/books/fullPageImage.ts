export interface FullPageImageSettings {
  altText: string;
  printExtent: string;
  verticalAlign: string;
}

export const serializeFullPageImageSettings = ({
  altText,
  printExtent,
  verticalAlign,
}: FullPageImageSettings): string => JSON.stringify({ altText: altText.trim(), printExtent, verticalAlign });

/** The whole text of a page that shows one image. */
export function buildFullPageImageContent(imagePath: string, settings: FullPageImageSettings): string {
  const path = attribute(imagePath);
  const extent = attribute(settings.printExtent);
  const align = attribute(settings.verticalAlign);
  const layout = 'data-align="full" data-width-percent="100" data-full-page-image="true"';
  const classes = `book-full-page-image book-full-page-image--${extent} book-full-page-image--${align}`;
  return (
    `<figure data-author-image="true" data-file-path="${path}" ${layout} data-print-extent="${extent}" ` +
    `data-vertical-align="${align}" class="${classes}">` +
    `<img src="${path}" alt="${attribute(settings.altText.trim())}" /></figure>`
  );
}

const attribute = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
