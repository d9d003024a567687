// `URL` exists in Node and in browsers, but none of the type libraries that shared/ may use declares it.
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

/** Completes a link's address: "example.com" becomes "https://example.com/". Returns null if it isn't allowed. */
export function normalizeEditorLinkHref(value: string): string | null {
  const address = value.trim();
  if (!address) return null;
  const url = parse(SCHEME.test(address) ? address : `https://${address}`);
  if (!url || !allowedEditorLinkProtocols.includes(url.protocol)) return null;
  const hasTarget = url.protocol === 'mailto:' ? url.pathname.includes('@') : url.hostname !== '';
  return hasTarget ? url.href : null;
}

function parse(address: string) {
  try {
    return new URL(address);
  } catch {
    return null;
  }
}
