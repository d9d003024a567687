import type { Translator } from '../../i18n';

/** The first code that a failure's message contains decides; the host puts more words around it. */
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

/** What a failed change tells the author; "" when there is no failure. */
export function locationErrorText(t: Translator, message: string | null): string {
  if (!message) return '';
  const [, key = 'couldNotSave'] = TEXTS.find(([code]) => message.includes(code)) ?? [];
  return t(`storyBible.locations.${key}`);
}
