import { normalizeEditorLinkHref } from '../../shared/text/links';

/** Hands a web or mail address to the system; anything else opens nothing. */
export async function openExternalLink(
  href: unknown,
  open: (address: string) => Promise<unknown>,
): Promise<boolean> {
  const address = typeof href === 'string' ? normalizeEditorLinkHref(href) : null;
  if (!address) return false;
  return open(address).then(
    () => true,
    () => false,
  );
}
