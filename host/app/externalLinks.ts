import { normalizeEditorLinkHref } from '../../shared/text/links';

const MAIL_FIELDS = ['subject', 'body', 'cc', 'bcc'];

/** Removes unusual fields from a "mailto:" address: some mail programs attach any file that it names. */
function withoutAttachments(address: string): string {
  const [start = '', fields] = address.split(/\?(.*)/s);
  if (!start.startsWith('mailto:') || fields === undefined) return address;
  const kept = fields
    .split('&')
    .filter((field) => MAIL_FIELDS.includes(field.split('=', 1)[0]?.toLowerCase() ?? ''));
  return kept.length ? `${start}?${kept.join('&')}` : start;
}

/** Opens a web or mail address with the system's program. Returns false if that fails, and for any other address. */
export async function openExternalLink(
  href: unknown,
  open: (address: string) => Promise<unknown>,
): Promise<boolean> {
  const address = typeof href === 'string' ? normalizeEditorLinkHref(href) : null;
  if (!address) return false;
  return open(withoutAttachments(address)).then(
    () => true,
    () => false,
  );
}
