/** The ids of the author's comments in a document's HTML. The editor writes the attribute in exactly this form. */
export const extractCommentIdsFromHtml = (html: string): string[] => [
  ...new Set(Array.from(html.matchAll(/data-comment-id="([^"]+)"/g), ([, id = '']) => id)),
];
