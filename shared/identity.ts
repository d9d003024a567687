/** The application's name, maker and web addresses. A published build sets its own maker and addresses here. */
export const APP_NAME = 'The Lorewick';
export const APP_MAKER = 'Tavin';
export const APP_AUTHOR_BYLINE = `by ${APP_MAKER}`;
export const APP_COPYRIGHT = `© ${APP_MAKER}`;
export const APP_WEBSITE_URL = 'https://lorewick.example.invalid/';
export const APP_DOWNLOAD_URL = `${APP_WEBSITE_URL}#download`;
export const APP_CHANGELOG_URL = `${APP_WEBSITE_URL}changelog/`;
/** A JSON file that names the newest and the previous release. */
export const APP_VERSION_CHECK_URL = 'https://maker.example.invalid/the-lorewick/version.json';
/**
 * The public key that checks the signatures of installers for Windows. Without it the application installs no updates:
 * the author's browser downloads them.
 */
export const UPDATE_KEY = '';
export const APP_CONTACT_URL = 'https://maker.example.invalid/contact/';

export const APP_SOCIAL_LINKS = [
  { id: 'medium', label: 'Medium', href: 'https://medium.example.invalid/' },
  { id: 'x', label: 'X', href: 'https://x.example.invalid/' },
  { id: 'youtube', label: 'YouTube', href: 'https://youtube.example.invalid/' },
  { id: 'linkedin', label: 'LinkedIn', href: 'https://linkedin.example.invalid/' },
] as const;

/** The address of a page of the website, in the interface's language. */
export const getLocalizedAppUrl = (locale: string, path: string): string =>
  `${APP_WEBSITE_URL}${locale === 'el' ? 'el/' : ''}${path}`;
