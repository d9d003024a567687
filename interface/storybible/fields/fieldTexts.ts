/** Fields whose label has another name in the catalogue than they have in the record. */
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

export const storyBibleFieldLabel = (field: string): string =>
  field === 'description' ? 'storyBible.shared.description' : `${KEY}${LABELS[field] ?? field}`;

/** undefined where the empty field says nothing. */
export function storyBibleFieldPlaceholder(
  field: string,
  kind: 'character' | 'location',
): string | undefined {
  if (field === 'continuityNotes')
    return `${KEY}continuityNotes${kind === 'character' ? 'Character' : 'Location'}Placeholder`;
  if (!WITH_PLACEHOLDER.has(field)) return undefined;
  return `${KEY}${field === 'need' ? 'internalNeed' : field}Placeholder`;
}
