/*
 * Checks the text side of the Linux launcher without touching the disk: writing a launcher,
 * judging a changed one, splitting an Exec line and ordering versions. One awkward image path
 * feeds both directions, because managedDesktop writes it into the canonical text and
 * validateManagedLauncher must read the same path back. The launcher rows vary that one text, and
 * each expects either null or an exact reason code.
 */
import { expect, test } from 'vitest';
import { APP_ID, desktopExec, execArguments, managedDesktop, validateManagedLauncher } from './desktopEntry';
import { compareInstallVersions } from './versionOrder';

/**
 * The space, quotes, dollar sign and backslash survive only if execArguments undoes both layers of
 * escaping that desktopExec adds.
 */
const IMAGE = '/home/ann/my "books" $1/\\The-Lorewick.AppImage';
const canonical = managedDesktop(IMAGE, '/home/ann/icon.png');

test.each([
  ['as it was written', canonical, null],
  [
    'with a Greek name, keywords and another line end',
    `\ufeff# mine\n${canonical}Name[el]=Το Lorewick\nKeywords=a\\;b;\n`.replaceAll('\n', '\r\n'),
    null,
  ],
  ['with an action', `${canonical}[Desktop Action New]\nExec=sh\n`, 'LAUNCHER_FORMAT_INVALID'],
  ['with two names', `${canonical}Name=The Lorewick\n`, 'LAUNCHER_FORMAT_INVALID'],
  ['of another owner', canonical.replace(APP_ID, 'x'), 'LAUNCHER_IDENTITY_MISMATCH'],
  ['through another program', canonical.replace('Exec=', 'Exec=env A=b '), 'LAUNCHER_EXEC_MISMATCH'],
  ['in another folder', `${canonical}Path=/tmp\n`, 'LAUNCHER_CWD_UNSAFE'],
  ['as another user', `${canonical}X-KDE-SubstituteUID=true\n`, 'LAUNCHER_ACTIVATION_UNSAFE'],
  ['that opens files', `${canonical}MimeType=text/html;\n`, 'LAUNCHER_MIME_TYPES_UNSUPPORTED'],
  ['with a key of no meaning to us', `${canonical}Actions=New;\n`, 'LAUNCHER_FIELD_UNSUPPORTED'],
  ['with an answer that is neither', `${canonical}NoDisplay=yes\n`, 'LAUNCHER_PRESENTATION_INVALID'],
])('a launcher %s', (_, text, reason) => {
  const verdict = validateManagedLauncher(text, IMAGE, APP_ID);
  expect(verdict).toEqual(reason === null ? { valid: true } : { valid: false, reason });
});

// A closing quote must be followed by a blank or the end, so '"app"x' is refused. The last row
// ends in a single backslash, an escape without a character, which already fails in decodeValue.
test.each([
  [desktopExec(IMAGE), [IMAGE, '--', '%U']],
  ['app %U', ['app', '%U']],
  ['"app %U"', null],
  ['"app"x', null],
  ['"app', null],
  ['app; rm', null],
  ['app\\', null],
])('the arguments of %s', (raw, expected) => expect(execArguments(raw)).toEqual(expected));

test.each(['relative/path', '/a=b', '/100%', '/a\nb'])('no launcher can start %j', (path) =>
  expect(() => desktopExec(path)).toThrow('UNSAFE_INSTALLATION'),
);

test('versions come in the order of their releases', () => {
  const versions = [
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-alpha.10',
    '1.0.0-beta',
    '1.0.0',
    '1.2.0',
    '1.10.0',
  ];
  expect([...versions].reverse().sort(compareInstallVersions)).toEqual(versions);
  expect(compareInstallVersions('1.0.0+build.7', '1.0.0')).toBe(0);
  // The last value starts with 2^53, one more than the largest integer that a JavaScript number
  // holds safely.
  for (const invalid of ['01.0.0', '1.0.0-01', '1.0', '1.0.0\n', '9007199254740992.0.0'])
    expect(() => compareInstallVersions(invalid, invalid)).toThrow('UNSAFE_INSTALLATION');
});
