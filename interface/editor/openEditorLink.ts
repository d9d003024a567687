/** Opens a link in the author's browser or mail program; false when that was not possible. */
export const openEditorLink = (href: string): Promise<boolean> =>
  window.lorewick.app.openExternal(href).catch(() => false);
