import type { Translator } from '../../i18n';

const CODE =
  /NATIVE_BACKUP_(DESTINATION|COLLISION|RECOVERY|CREATE|RESTORE|EXPORT|IMPORT|PORTABLE|INVALID|PREPARATION|FULL)/;

/** The message for a failed backup operation. The host's error message contains a code for the reason. */
export function nativeBackupMessage(error: unknown, fallback: string, t: Translator): string {
  const code = error instanceof Error && CODE.exec(error.message)?.[1];
  return code ? t(`appInfo.backupErrors.${code}`) : fallback;
}

/** A message about a damaged backup names at most this many of the texts that it has lost. */
const MOST_NAMES = 12;

export function nameLosses(lost: string[], t: Translator): string {
  if (lost.length === 0) return '';
  const named = lost.slice(0, MOST_NAMES).map((text) => t('common.quoted', { text }));
  const titles = named.join(', ');
  const count = lost.length - named.length;
  return t('recovery.lostInBackup', { titles: count ? t('recovery.moreLost', { titles, count }) : titles });
}

export const formatBackupDate = (value: string, dateLocale: string): string =>
  new Date(value).toLocaleString(dateLocale, {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });

export function formatBytes(bytes: number, t: Translator, dateLocale: string): string {
  const withOneDecimal = (size: number) =>
    size.toLocaleString(dateLocale, {
      minimumFractionDigits: 1,
      maximumFractionDigits: 1,
      useGrouping: false,
    });
  if (bytes < 1024) return `${bytes} ${t('common.bytes.b')}`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024
    ? `${withOneDecimal(kilobytes)} ${t('common.bytes.kb')}`
    : `${withOneDecimal(kilobytes / 1024)} ${t('common.bytes.mb')}`;
}
