export const OPEN_HELP_EVENT = 'lorewick:open-help';
/** Stands for the start page of the help. */
export const HUB = 'hub';

let requested = HUB;

/** The article that was asked for. A later plain visit to the help shows its hub again. */
export function readHelpArticle(): string {
  const id = requested;
  requested = HUB;
  return id;
}

/** Opens the help at an article, from any view. */
export function openHelpArticle(id = HUB): void {
  requested = id;
  window.dispatchEvent(new CustomEvent(OPEN_HELP_EVENT, { detail: { id } }));
}
