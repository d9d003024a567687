import type { Translator } from '../../i18n';

/** Translation keys by error code. The first code found in the error's message counts. */
const TEXTS: [code: string, key: string][] = [
  ['LOCATION_UNSAVED', 'unsavedMessage'],
  ['LOCATION_NAME_REQUIRED', 'nameRequired'],
  ['LOCATION_CONFLICT', 'editConflict'],
  ['LOCATION_OWNER_CHANGED', 'editUnavailable'],
  ['LOCATION_REFERENCED_SCOPE', 'referencedScope'],
  ['LOCATION_REFERENCED', 'referencedDelete'],
  ['LOCATION_SCOPE_INVALID', 'invalidScope'],
  ['LOCATION_HIERARCHY_INVALID', 'hierarchyGuard.invalid'],
];

/** The message that explains an error to the author; "" if there is no error. */
export function locationErrorText(t: Translator, message: string | null): string {
  if (!message) return '';
  const [, key = 'couldNotSave'] = TEXTS.find(([code]) => message.includes(code)) ?? [];
  // Names whose home the location is: among hundreds of characters, the author could not find them.
  const [, users = ''] = /LOCATION_REFERENCED\w*( \(.+\))/s.exec(message) ?? [];
  return t(`storyBible.locations.${key}`) + users;
}
