import { APP_ID } from './desktopEntry';
import { unsafe } from './installError';
import type { Stamp } from './ownFiles';
import { requireVersion } from './versionOrder';

/** The stored list of installed files. If it is missing, the installer refuses to replace files that it finds. */
export interface ManagedInstallReceipt {
  schema: 1;
  appId: string;
  version: string;
  image: Stamp;
  /** The launcher as it was written first; the author may have changed it since. */
  desktop: Stamp;
  icon: Stamp;
}

const isStamp = (value: Partial<Stamp> | null | undefined): boolean =>
  Number.isInteger(value?.bytes) &&
  Number(value?.bytes) > 0 &&
  typeof value?.sha256 === 'string' &&
  /^[0-9a-f]{64}$/.test(value.sha256);

export function readReceipt(text: string | null): ManagedInstallReceipt | null {
  if (text === null) return null;
  const receipt = parse(text);
  const isWhole =
    receipt?.schema === 1 &&
    receipt.appId === APP_ID &&
    typeof receipt.version === 'string' &&
    [receipt.image, receipt.desktop, receipt.icon].every(isStamp);
  if (!isWhole) throw unsafe('RECEIPT_FIELDS_INVALID');
  requireVersion(receipt.version);
  return receipt;
}

function parse(text: string) {
  try {
    return JSON.parse(text);
  } catch {
    throw unsafe('RECEIPT_JSON_INVALID');
  }
}
