// @vitest-environment jsdom
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord, LocationRecord, MediaAssetRecord } from '../../../shared/records';
import { answerQuestion, button, click, drawPage, enter, field } from '../../standIn/testPage';
import {
  CharacterExtendedFieldsSection,
  type CharacterIdentityEditor,
  CharacterProfileIdentityFields,
  LocationExtendedFieldsSection,
  readStoryBibleCustomFieldDefinitions,
  StoryBibleEntityAvatar,
  StoryBiblePortraitPicker,
  saveStoryBibleCustomFieldDefinitions,
} from '.';
import { initialsOf } from './StoryBibleEntityAvatar';

/**
 * Finds no image for any id, so an avatar that has to ask keeps showing its initials.
 */
const getMedia = vi.fn(async (_: string): Promise<MediaAssetRecord | null> => null);
// The definitions of all projects share one storage key, so without clearing it a field from one
// test would turn up in the next. Clearing the mocks forgets their calls but keeps what `getMedia`
// answers.
beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  const workspace = { savePreferences: async () => {} };
  Object.assign(window, { lorewick: { media: { get: getMedia }, workspace } });
});

// ' Ilo  Marrec' splits into '', 'Ilo', '' and 'Marrec'; the empty words have no first letter and
// are filtered out before the first two are taken. 'Mara de la Cruz' yields M, D, L and C, of
// which M and D remain.
test.each([
  ['Mara de la Cruz', 'MD'],
  [' Ilo  Marrec', 'IM'],
  ['ysa', 'Y'],
  ['Άννα Ήρη', 'ΑΗ'],
  ['', ''],
])('the letters of "%s"', (name, letters) => {
  expect(initialsOf(name)).toBe(letters);
});

test('asks for a picture only when the screen does not hold it', async () => {
  const asset = { id: 'held', filePath: '/media/a.png' } as MediaAssetRecord;
  const avatar = (portraitMediaId: string) => (
    <StoryBibleEntityAvatar name="Ilo" color="#a78bfa" mediaAssets={[asset]} {...{ portraitMediaId }} />
  );
  // 'held' is in `mediaAssets`, so its path is used directly and the host is not asked.
  await drawPage(avatar('held'));
  expect(document.querySelector('img')).not.toBeNull();
  expect(getMedia).not.toHaveBeenCalled();
  // 'gone' is not in the list, which leads to one request. Its answer is null, so the text is the
  // single initial of "Ilo".
  await drawPage(avatar('gone'));
  expect(getMedia).toHaveBeenCalledTimes(1);
  expect(document.body.textContent).toBe('I');
});

test('takes a picture away, and says what a choice would change', async () => {
  const onChange = vi.fn();
  const picker = (mediaId: string | null) => (
    <StoryBiblePortraitPicker
      projectId="p"
      name=""
      color=""
      label="Author photo"
      {...{ mediaId, onChange }}
    />
  );
  await drawPage(picker(null));
  expect(button('Author photo')).toBeTruthy();
  // The id 'a' leads to no image here, yet the button already says "Change": the picker goes by
  // the id, not by whether a picture could be loaded.
  await drawPage(picker('a'));
  expect(button('Change')).toBeTruthy();
  // The label "Author photo" is lowercased because it stands inside the sentence of the remove
  // button.
  await click(button('Remove author photo'));
  expect(onChange).toHaveBeenCalledWith(null);
});

/**
 * The home 'pier' belongs to the book 'alpha' while the character belongs to 'beta'. The test of
 * the offered homes depends on this mismatch.
 */
const form = {
  ...{ name: 'Ysa', aliases: '', color: '#a78bfa', portraitMediaId: '', manuscriptId: 'beta' },
  ...{ homeLocationId: 'pier', firstAppearanceDocId: '', lastAppearanceDocId: '' },
  ...{ role: 'minor' as const, storyStatus: 'alive' as const },
};
/**
 * 'Two' stands before 'One' so that a missing sort would show. The scene and the chapter of
 * 'alpha' are there to be left out of the appearances of 'beta'.
 */
const documents = [
  { id: 'alpha', type: 'manuscript', parentId: null, title: 'Alpha' },
  { id: 'beta', type: 'manuscript', parentId: null, title: 'Beta' },
  { id: 'two', type: 'chapter', parentId: 'beta', title: 'Two' },
  { id: 'one', type: 'chapter', parentId: 'beta', title: 'One' },
  { id: 'scene', type: 'scene', parentId: 'one', title: 'A scene' },
  { id: 'elsewhere', type: 'chapter', parentId: 'alpha', title: 'Elsewhere' },
] as DocumentRecord[];
/**
 * One place in each of the two books and one in none, so that each choice of book has a different
 * list.
 */
const locations = [
  { id: 'pier', name: 'The pier', manuscriptId: 'alpha' },
  { id: 'marsh', name: 'The marsh', manuscriptId: 'beta' },
  { id: 'sea', name: 'The sea', manuscriptId: null },
] as LocationRecord[];

/**
 * Holds the form as a page would, because the fields only display what the editor gives them.
 * `start` overrides single values of `form`.
 */
function Identity({ start, pointers }: { start: object; pointers?: boolean }) {
  const [edited, setEdited] = useState({ ...form, ...start });
  const editor: CharacterIdentityEditor = {
    form: edited,
    saving: false,
    update: (name, value) => setEdited({ ...edited, [name]: value }),
  };
  return (
    <CharacterProfileIdentityFields
      projectId="p"
      idPrefix="c"
      {...{ editor, documents, locations, pointers }}
    />
  );
}
/**
 * The texts of a select's options in the order shown, so comparing them checks the sorting too.
 */
const options = (label: string) => [...field(label).querySelectorAll('option')].map((option) => option.text);

// For 'beta' the homes are its own marsh plus the chosen pier of another book. Without a book they
// are the sea, which has none either, and again the pier. It follows "The sea" there, so a chosen
// home from outside is appended and not sorted in.
test.each([
  ['the book', 'beta', ['None', 'The marsh', 'The pier'], ['Not set', 'One', 'Two']],
  ['no book', '', ['None', 'The sea', 'The pier'], ['Not set']],
])(
  'offers the homes and appearances of %s, and keeps a chosen home in sight',
  async (_, manuscriptId, homes, moments) => {
    await drawPage(<Identity pointers start={{ manuscriptId }} />);
    expect(options('Home base / location')).toEqual(homes);
    expect(options('First on-page moment')).toEqual(moments);
    expect(field('Home base / location').value).toBe('pier');
  },
);

test('a character of a deleted book can be given another', async () => {
  await drawPage(<Identity start={{ manuscriptId: 'gone' }} />);
  // No document has the id 'gone', so an extra option stands for it; otherwise the select would
  // have nothing to show for the stored value.
  expect(options('Character scope')).toEqual(['Workspace-wide', 'Alpha', 'Beta', 'An unavailable Book']);
  expect(field('Character scope').id).toBe('c-manuscriptId');
  await enter(field('Character scope'), '');
  // Once the form no longer names the missing book, its option disappears and cannot be chosen
  // again.
  expect(options('Character scope')).toEqual(['Workspace-wide', 'Alpha', 'Beta']);
});

const isOpen = (title: string) => button(title).getAttribute('aria-expanded') === 'true';
/**
 * Turns 'age pronouns' into { age: '', pronouns: '' }, which keeps the blank forms below short.
 */
const empty = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, '']));
const character = {
  ...empty('age pronouns gender occupation affiliation need wound lie strengths secrets dialogueSample'),
  ...empty('mannerisms wardrobe homeLocationId languagesCulture firstAppearanceDocId lastAppearanceDocId'),
  ...{ continuityNotes: '', storyStatus: 'alive', customFields: {} },
} as Parameters<typeof CharacterExtendedFieldsSection>[0]['form'];
/**
 * A place that counts as unfilled: the status 'intact' and the empty list of events open no group,
 * as the first row of the next table shows.
 */
const place = {
  ...empty('scale population climateTerrain timeOfDayMood mapCoordinates storyFunction threats'),
  ...empty('accessRequirements rulerFaction economy pointsOfInterest interiorLayout realWorldInspiration'),
  ...{ continuityNotes: '', placeStatus: 'intact', timelineEventIds: [], customFields: {} },
} as unknown as Parameters<typeof LocationExtendedFieldsSection>[0]['form'];

const PLACE_GROUPS = ['Place identity', 'Story function', 'Worldbuilding', 'Custom project fields'];
// A group starts open when something in it is filled in. A single space is enough in a built-in
// field such as `threats`, but not among the custom fields. There, a text opens the group even
// though no field is defined for the project.
test.each([
  ['nothing', {}, []],
  ['coordinates', { mapCoordinates: 'C4' }, ['Place identity']],
  ['a status', { placeStatus: 'ruined' }, ['Place identity']],
  ['a space', { threats: ' ' }, ['Story function']],
  ['aliases among the custom fields', { customFields: { aliases: 'Hill' } }, ['Custom project fields']],
  ['a space among the custom fields', { customFields: { aliases: ' ' } }, []],
])('the groups of a place that start open with %s', async (_, change, expected) => {
  await drawPage(
    <LocationExtendedFieldsSection
      projectId="p"
      form={{ ...place, ...change } as typeof place}
      timelineEvents={[]}
      updateField={() => {}}
    />,
  );
  expect(PLACE_GROUPS.filter(isOpen)).toEqual(expected);
});

/**
 * Starts from the blank `character` each time it is mounted, so whatever outlasts a remount must
 * be kept elsewhere.
 */
function Character({ projectId = 'p' }: { projectId?: string }) {
  const [edited, setEdited] = useState(character);
  return (
    <CharacterExtendedFieldsSection
      {...{ projectId, documents, locations }}
      form={edited}
      updateField={(name, value) => setEdited({ ...edited, [name]: value })}
    />
  );
}

test('the author defines fields, fills them in and aims them elsewhere', async () => {
  // A field of a second project under the same storage key. The last line of the test checks that
  // saving for 'p' has left it alone.
  saveStoryBibleCustomFieldDefinitions('other', [{ id: 'o', label: 'Other', appliesTo: 'both' }]);
  await drawPage(<Character />);
  await click(button('Custom project fields'));
  await click(button('Manage fields'));
  // Five is `MAX_FIELDS`. After that the button is gone, so looking it up throws.
  for (let count = 1; count <= 5; count++) await click(button('Add field'));
  expect(() => button('Add field')).toThrow();
  await click(button('Cancel'));
  // Added fields are only a draft until they are saved, so cancelling leaves nothing in the store.
  expect(readStoryBibleCustomFieldDefinitions('p')).toEqual([]);

  await click(button('Manage fields'));
  await click(button('Add field'));
  await enter(field('Field name'), 'Boat');
  await click(button('Save fields'));
  // The new field appears on the character although nobody has chosen yet what it applies to.
  await enter(field('Boat'), 'The Otter');
  expect(field('Boat').value).toBe('The Otter');

  await click(button('Manage fields'));
  await enter(
    document.querySelector('fieldset select, section:last-child select') as HTMLElement,
    'location',
  );
  await click(button('Save fields'));
  // Aimed at places, the field leaves the character's form, but its definition stays in the store.
  expect(() => field('Boat')).toThrow();
  expect(readStoryBibleCustomFieldDefinitions('p')).toMatchObject([{ label: 'Boat', appliesTo: 'location' }]);
  expect(readStoryBibleCustomFieldDefinitions('other')).toHaveLength(1);
});

// Saving without a removed field asks first, and the question names the field's label. After a
// refusal the definition is still stored and the removal is still in the open form, so the second
// save needs no new click on "Remove field".
test('a field goes with its texts only when the author agrees', async () => {
  saveStoryBibleCustomFieldDefinitions('p', [{ id: 'o', label: 'Boat', appliesTo: 'both' }]);
  await drawPage(<Character />);
  await click(button('Manage fields'));
  await click(button('Remove field'));
  await click(button('Save fields'));
  expect(await answerQuestion(false)).toContain('everything that you wrote in them: Boat?');
  expect(readStoryBibleCustomFieldDefinitions('p')).toHaveLength(1);
  await click(button('Save fields'));
  await answerQuestion(true);
  expect(readStoryBibleCustomFieldDefinitions('p')).toEqual([]);
});

test('the names of new fields outlive the form that they are typed in', async () => {
  await drawPage(<Character />);
  await click(button('Custom project fields'));
  await click(button('Manage fields'));
  await click(button('Add field'));
  await enter(field('Field name'), 'Boat');
  // Drawing another page unmounts the form. The name is there again afterwards, so the draft does
  // not live in the component's own state; only cancelling ends it here.
  await drawPage(<p />);
  await drawPage(<Character />);
  expect(field('Field name').value).toBe('Boat');
  await click(button('Cancel'));
  expect(() => field('Field name')).toThrow();
});

test('a full storage keeps the definitions as they were typed', async () => {
  await drawPage(<Character />);
  await click(button('Custom project fields'));
  await click(button('Manage fields'));
  await click(button('Add field'));
  // Storage methods are found on the prototype, so replacing `setItem` there also affects
  // `localStorage`. The error passes through `saveStoryBibleCustomFieldDefinitions` before
  // anything is copied to the library.
  const refuse = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError');
  });
  await click(button('Save fields'));
  // Restored before the assertion, so that a failure there cannot leave the storage refusing
  // writes in later tests.
  refuse.mockRestore();
  // The save button is still there, which means that the form has stayed open after the error.
  expect(button('Save fields')).toBeTruthy();
});

// The first text fails to parse, the array and the string are not plain objects, and in the last
// one the project's entry is a number and not a list. Each case ends as an empty list instead of
// an error.
test.each(['not json', '[]', '"text"', '{"p":3}'])('a damaged store (%s) has no fields', (text) => {
  // Must equal `CUSTOM_FIELDS_KEY`. Under another key the store would simply be empty, and the
  // test would pass without trying the damaged text.
  localStorage.setItem('lorewick-story-bible-custom-field-defs', text);
  expect(readStoryBibleCustomFieldDefinitions('p')).toEqual([]);
});
