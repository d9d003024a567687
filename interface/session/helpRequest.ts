export const OPEN_HELP_EVENT = 'lorewick:open-help';
/** The id of the help's start page. */
export const HUB = 'hub';

let requested = HUB;

/** The requested article. It is returned only once: later visits to the help open its start page. */
export function readHelpArticle(): string {
  const id = requested;
  requested = HUB;
  return id;
}

/** Opens the help on an article, from any view. */
export function openHelpArticle(id = HUB): void {
  requested = id;
  window.dispatchEvent(new CustomEvent(OPEN_HELP_EVENT, { detail: { id } }));
}
