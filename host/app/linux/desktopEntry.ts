import { isAbsolute } from 'node:path';
import { APP_NAME } from '../../../shared/identity';
import { unsafe } from './installError';

/** Marks the menu launcher and the list of installed files as written by this application's installer. */
export const APP_ID = 'invalid.example.lorewick';
const OWNER_KEY = 'X-TheLorewick-Managed';
const OWNER_LINE = `${OWNER_KEY}=${APP_ID}`;

const words = (text: string) => new Set(text.split(' '));
const textPresentation = words('Icon Comment GenericName Categories Keywords OnlyShowIn NotShowIn');
const localizedPresentation = words('Name Icon Comment GenericName Keywords');
const booleanPresentation = words(
  'Terminal StartupNotify NoDisplay Hidden PrefersNonDefaultGPU SingleMainWindow X-KDE-StartupNotify X-KDE-RunOnDiscreteGpu',
);
const listValues = words('Categories Keywords OnlyShowIn NotShowIn');

const trimSpace = (text: string): string => text.replace(/^[ \t]+|[ \t]+$/g, '');

const ESCAPES: Record<string, string> = { s: ' ', n: '\n', t: '\t', r: '\r', '\\': '\\' };

/** Decodes the escapes in a value of a .desktop file; null if one is invalid. */
function decodeValue(raw: string, isList = false): string | null {
  let isValid = true;
  const text = raw.replace(/\\([\s\S]?)/g, (_, character: string) => {
    if (isList && character === ';') return ';';
    const meaning = Object.hasOwn(ESCAPES, character) ? ESCAPES[character] : undefined;
    if (meaning === undefined) isValid = false;
    return meaning ?? '';
  });
  return isValid ? text : null;
}

const QUOTED = /^"((?:[^"\\`$%]|\\["`$\\])*)"(?=[ \t]|$)/;
const PLAIN = /^[^ \t"'\\><~|&;$*?#()`]+(?=[ \t]|$)/;

/** Returns the arguments of an Exec line; null if a shell or a desktop could read them differently. */
export function execArguments(raw: string): string[] | null {
  let rest = decodeValue(raw);
  if (rest === null || /[\r\n\0]/.test(rest)) return null;
  const found: string[] = [];
  for (rest = trimSpace(rest); rest !== ''; rest = trimSpace(rest)) {
    const quoted = QUOTED.exec(rest);
    const match = quoted ?? PLAIN.exec(rest);
    if (!match) return null;
    found.push(quoted?.[1]?.replace(/\\(.)/g, '$1') ?? match[0]);
    rest = rest.slice(match[0].length);
  }
  return found;
}

/** Optional keys of a launcher whose values are restricted, each with the error code for a forbidden value. */
const rules: Record<string, [reason: string, isAllowed: (raw: string, imagePath: string) => boolean]> = {
  TryExec: ['LAUNCHER_TRYEXEC_MISMATCH', (raw, imagePath) => decodeValue(raw) === imagePath],
  Path: ['LAUNCHER_CWD_UNSAFE', (raw) => raw === ''],
  'X-KDE-Username': ['LAUNCHER_USER_UNSAFE', (raw) => raw === ''],
  DBusActivatable: ['LAUNCHER_ACTIVATION_UNSAFE', (raw) => raw === 'false'],
  'X-KDE-SubstituteUID': ['LAUNCHER_ACTIVATION_UNSAFE', (raw) => raw === 'false'],
  Version: ['LAUNCHER_VERSION_INVALID', (raw) => /^\d+(\.\d+)?$/.test(raw)],
  MimeType: ['LAUNCHER_MIME_TYPES_UNSUPPORTED', (raw) => raw === ''],
  TerminalOptions: ['LAUNCHER_TERMINAL_OPTIONS_UNSUPPORTED', (raw) => raw === ''],
};

type LauncherVerdict = { valid: true } | { valid: false; reason: string };

/** Whether a launcher still starts the installed image and nothing else. Its icon and menu entry may have changed. */
export function validateManagedLauncher(text: string, imagePath: string, appId: string): LauncherVerdict {
  const reason = launcherProblem(text, imagePath, appId);
  return reason === null ? { valid: true } : { valid: false, reason };
}

function launcherProblem(text: string, imagePath: string, appId: string): string | null {
  const values = readKeys(text);
  if (!values) return 'LAUNCHER_FORMAT_INVALID';
  const identity = { Type: 'Application', Name: APP_NAME, StartupWMClass: APP_NAME, [OWNER_KEY]: appId };
  for (const [key, value] of Object.entries(identity)) {
    if (decodeValue(values.get(key) ?? '') !== value) return 'LAUNCHER_IDENTITY_MISMATCH';
  }
  const command = execArguments(values.get('Exec') ?? '');
  if (JSON.stringify(command) !== JSON.stringify([imagePath, '--', '%U'])) return 'LAUNCHER_EXEC_MISMATCH';
  const others = [...values].filter(([key]) => key !== 'Exec' && !Object.hasOwn(identity, key));
  const shown: [string, string][] = [];
  for (const [key, raw] of others) {
    const rule = Object.hasOwn(rules, key) ? rules[key] : undefined;
    if (rule) {
      const [reason, isAllowed] = rule;
      if (!isAllowed(raw, imagePath)) return reason;
    } else if (isPresentation(key)) shown.push([key, raw]);
    else return 'LAUNCHER_FIELD_UNSUPPORTED';
  }
  return shown.every(([key, raw]) => isPresentable(key, raw)) ? null : 'LAUNCHER_PRESENTATION_INVALID';
}

const baseOf = (key: string): string => key.replace(/\[.*$/, '');

const isPresentation = (key: string): boolean =>
  key.includes('[')
    ? localizedPresentation.has(baseOf(key))
    : textPresentation.has(key) || booleanPresentation.has(key);

function isPresentable(key: string, raw: string): boolean {
  if (booleanPresentation.has(key)) return raw === 'true' || raw === 'false';
  const base = baseOf(key);
  const value = decodeValue(raw, listValues.has(base));
  return value !== null && !(base === 'Icon' && /[\r\n\t]/.test(value));
}

/** Returns the keys and values of a .desktop file; null if it isn't valid or has more than one group. */
function readKeys(text: string): Map<string, string> | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
  const oddCharacters = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ufffd]|\r(?!\n)/;
  if (text.length > 65536 || oddCharacters.test(text)) return null;
  const lines = text
    .replace(/^\ufeff/, '')
    .split(/\r?\n/)
    .map(trimSpace);
  const [head, ...entries] = lines.filter((line) => line !== '' && !line.startsWith('#'));
  if (head !== '[Desktop Entry]') return null;
  const values = new Map<string, string>();
  for (const line of entries) {
    const at = line.indexOf('=');
    const key = trimSpace(line.slice(0, Math.max(at, 0)));
    if (!/^[A-Za-z0-9-]+(\[[A-Za-z0-9_.@-]+\])?$/.test(key) || values.has(key)) return null;
    values.set(key, trimSpace(line.slice(at + 1)));
  }
  return values;
}

const requireLauncherPath = (path: string): void => {
  if (!isAbsolute(path) || /[\0\r\n%=]/.test(path)) throw unsafe('EXEC_PATH_INVALID');
};

/** The Exec value of a launcher. "%U" stands for the files that the desktop passes on. */
export function desktopExec(path: string): string {
  requireLauncherPath(path);
  // Escaped twice: within the quoted argument, and as a value of the .desktop file.
  const quoted = path.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\');
  return `"${quoted}" -- %U`;
}

export function managedDesktop(imagePath: string, iconPath: string): string {
  requireLauncherPath(iconPath);
  return [
    '[Desktop Entry]',
    `Name=${APP_NAME}`,
    `Comment=${DESKTOP_COMMENT}`,
    `Exec=${desktopExec(imagePath)}`,
    'Terminal=false',
    'Type=Application',
    `Icon=${iconPath.replaceAll('\\', '\\\\')}`,
    `StartupWMClass=${APP_NAME}`,
    'Categories=Office;',
    OWNER_LINE,
    '',
  ].join('\n');
}

export const DESKTOP_COMMENT = `${APP_NAME} - local-first writing workspace for macOS, Windows, and Linux.`;
