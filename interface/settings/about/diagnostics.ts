/*
 * Builds the plain text that a user can paste into a support request. Each value arrives as
 * unknown and is printed only if it passes its own check; otherwise the line says unavailable, so
 * unexpected content can't slip through.
 */
import { APP_NAME } from '../../../shared/identity';
import { isAppLocale } from '../../../shared/locales';
import { isAppThemeMode } from '../../../shared/themes';

interface Diagnostics {
  version: unknown;
  platform: unknown;
  locale: unknown;
  theme: unknown;
}

/**
 * Accepts 0.1.24 and 0.1.24-beta.1, but not v0.1.24 or 0.1, as the pattern covers the whole
 * string.
 */
const isVersion = (value: unknown) =>
  typeof value === 'string' && /^\d+\.\d+\.\d+(?:[-+][A-Za-z0-9.-]+)?$/.test(value);
const isPlatform = (value: unknown) => ['darwin', 'win32', 'linux'].includes(String(value));

/** A text for support requests. It must not contain anything personal: no writing, paths, names or keys. */
export const buildSupportDiagnostics = ({ version, platform, locale, theme }: Diagnostics): string =>
  [
    `${APP_NAME} diagnostics`,
    `Version: ${isVersion(version) ? version : 'unavailable'}`,
    `Platform: ${isPlatform(platform) ? platform : 'unavailable'}`,
    `Locale: ${isAppLocale(locale) ? locale : 'unavailable'}`,
    `Theme: ${isAppThemeMode(theme) ? theme : 'unavailable'}`,
  ].join('\n');
