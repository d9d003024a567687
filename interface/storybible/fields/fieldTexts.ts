/** Fields whose translation key differs from the field's name in the record. */
const LABELS: Record<string, string> = {
  need: 'internalNeed',
  storyFunction: 'storyFunctionLabel',
  homeLocationId: 'homeLocation',
  firstAppearanceDocId: 'firstAppearance',
  lastAppearanceDocId: 'lastAppearance',
  timelineEventIds: 'associatedTimelineEvents',
};

const WITH_PLACEHOLDER = new Set([
  ...['age', 'pronouns', 'gender', 'need', 'wound', 'lie', 'dialogueSample'],
  ...['scale', 'population', 'timeOfDayMood', 'mapCoordinates', 'storyFunction', 'accessRequirements'],
  ...['pointsOfInterest', 'interiorLayout', 'realWorldInspiration'],
]);

const KEY = 'storyBible.fields.';

/** The translation key of a field's label, by the field's name in the record. */
export const storyBibleFieldLabel = (field: string): string =>
  field === 'description' ? 'storyBible.shared.description' : `${KEY}${LABELS[field] ?? field}`;

/** The translation key of a field's placeholder; undefined if it has none. */
export function storyBibleFieldPlaceholder(
  field: string,
  kind: 'character' | 'location',
): string | undefined {
  if (field === 'continuityNotes')
    return `${KEY}continuityNotes${kind === 'character' ? 'Character' : 'Location'}Placeholder`;
  if (!WITH_PLACEHOLDER.has(field)) return undefined;
  return `${KEY}${field === 'need' ? 'internalNeed' : field}Placeholder`;
}
