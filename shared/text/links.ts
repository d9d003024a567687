// The URL parser is built into both halves, but no type library that this folder may use declares it.
declare const URL: new (
  address: string,
) => {
  protocol: string;
  hostname: string;
  pathname: string;
  href: string;
};

const allowedEditorLinkProtocols = ['http:', 'https:', 'mailto:'];

const SCHEME = /^[a-z][a-z0-9+.-]*:/i;

/** The absolute address of a link as it is stored, or null when a document may not hold it. */
export function normalizeEditorLinkHref(value: string): string | null {
  const address = value.trim();
  if (!address) return null;
  const url = parse(SCHEME.test(address) ? address : `https://${address}`);
  if (!url || !allowedEditorLinkProtocols.includes(url.protocol)) return null;
  const leadsSomewhere = url.protocol === 'mailto:' ? url.pathname.includes('@') : url.hostname !== '';
  return leadsSomewhere ? url.href : null;
}

function parse(address: string) {
  try {
    return new URL(address);
  } catch {
    return null;
  }
}
