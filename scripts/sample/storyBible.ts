/*
 * Fills a workspace with the records that surround the books, saving them one after another. Ids
 * returned by early saves are kept in maps by name and used by later ones: tags and portraits come
 * before characters, and places before the people who live there. The first book gets the
 * hand-written tables below, while later books with a cast get a place, characters and events with
 * generated descriptions. Names tie the tables together, so a changed name has to be changed
 * wherever it is looked up.
 */
import { join } from 'node:path';
import type { LorewickDatabase } from '../../host/workspace/lorewickDatabase';
import type {
  CharacterRole,
  CharacterSaveInput,
  CharacterStoryStatus,
  LocationType,
  ReferenceType,
  TagColorKey,
  TagEntityType,
} from '../../shared/records';
import { blankCharacter } from '../../shared/storybible/recordFields';
import { storyBibleColorAt } from '../../shared/storybible/storyBibleColors';
import type { MadeBook } from './library';
import { drawPortrait, type Ground, type Look } from './portraits';
import { Prose, shortName } from './prose';
import { Chance } from './random';

/**
 * The names serve as keys: the rows of ORRINMERE and the calls for documents refer to tags by
 * them.
 */
const TAGS: [name: string, colour: TagColorKey][] = [
  ['ferry', 'blue'],
  ['hears the bell', 'violet'],
  ['harbour', 'teal'],
  ['tide book', 'amber'],
  ['surveyor', 'green'],
  ['to check', 'red'],
  ['family', 'rose'],
  ['winter', 'neutral'],
];

/** The characters of the first book. */
const ORRINMERE: [
  name: string,
  role: CharacterRole,
  status: CharacterStoryStatus,
  occupation: string,
  description: string,
  tags: string[],
][] = [
  [
    'Ysa Marrec',
    'protagonist',
    'alive',
    'Ferry pilot',
    'Ferry pilot on the Orrinmere crossing, eleven winters without a grounding. Counts things when she is afraid.',
    ['ferry', 'hears the bell'],
  ],
  [
    'Corvin Dace',
    'antagonist',
    'alive',
    'Harbour master',
    'Harbour master. Has never told a lie that could be checked before the next tide.',
    ['harbour'],
  ],
  [
    'Anneth Pell',
    'mentor',
    'missing',
    'Keeper of the tide book',
    'Kept the tide book for forty years, then walked out along the old road with a lamp.',
    ['hears the bell', 'tide book'],
  ],
  [
    'Lucan Brae',
    'love_interest',
    'alive',
    'Surveyor',
    'Surveyor from the capital, sent to measure a sea that will not hold still for it.',
    ['surveyor'],
  ],
  [
    'Tam Ottery',
    'supporting',
    'alive',
    'Lamp boy',
    'Lamp boy, fourteen, quick with ropes and slow with questions he already knows the answer to.',
    ['ferry'],
  ],
  [
    'Sister Oriel Quay',
    'supporting',
    'alive',
    'Bell ringer',
    'Rings the chapel bell by hand since the mechanism was sold.',
    ['tide book'],
  ],
  [
    'Hesp Vandry',
    'minor',
    'dead',
    'Ferry pilot',
    'The last pilot but one. Known only from the scratches in the wheelhouse door.',
    ['ferry'],
  ],
  [
    'Ilo Marrec',
    'minor',
    'dead',
    'Ferry pilot',
    'Ysa’s brother. Eleven winters gone, and still the first name on the roster.',
    ['family'],
  ],
  [
    'Widow Tarn',
    'minor',
    'unknown',
    'Rope seller',
    'Sells rope by the fathom and news by the yard.',
    ['harbour'],
  ],
];

/**
 * The last field names the place that contains this one. That place must stand in an earlier row,
 * because its id is known only after it has been saved: “The old road” comes before “The third
 * marker”.
 */
const PLACES: [name: string, type: LocationType, description: string, inside?: string][] = [
  ['Orrinmere', 'town', 'A harbour town on a sea that goes out further than it should.'],
  [
    'The ferry steps',
    'landmark',
    'Forty-one steps, of which the lowest nine belong to the sea.',
    'Orrinmere',
  ],
  ['The chapel', 'building', 'One bell, no mechanism, and a very long rope.', 'Orrinmere'],
  ['The harbour office', 'building', 'Where the tide book is kept, and was kept better.', 'Orrinmere'],
  ['The old road', 'landmark', 'A grey spine of stones that shows once a month, for an hour and a half.'],
  ['The third marker', 'landmark', 'Past it, the bell is louder.', 'The old road'],
];

/**
 * The dates are plain words and are saved as they stand, so the order of the story shows only in
 * the order of the rows.
 */
const EVENTS: [date: string, title: string, description: string][] = [
  [
    'Forty years ago',
    'Anneth Pell takes over the tide book',
    'In a small upright hand that she kept for figures.',
  ],
  [
    'Eleven winters ago',
    'The ferry comes back without Ilo',
    'Ysa takes the wheel the same week, because somebody has to.',
  ],
  ['Last spring', 'Anneth walks out along the road', 'With a lamp, and without her boots.'],
  ['The first low water', 'The bell rings', 'Everybody on the quay agrees not to have heard it.'],
  [
    'Nine days later',
    'The surveyor arrives',
    'With ninety fathoms of rope and a letter that nobody may read.',
  ],
  ['The second low water', 'Ysa sets a foot on the road', 'Pilots don’t.'],
];

const REFERENCES: [type: ReferenceType, content: string, title: string][] = [
  ['word', 'neap', 'The tide that does not try'],
  ['word', 'kedge', 'A small anchor for moving a large boat'],
  ['phrase', 'as patient as a shut door', ''],
  ['phrase', 'the second-best coat', 'For whoever means to come back'],
  ['dialogue', '“It isn’t late. It just isn’t here yet.”', 'Barnaby Finch'],
  ['name', 'Perpetua Lantry', 'Not used yet'],
  ['excerpt', 'Low water, ten to eleven. No wind. Heard nothing, and wrote it down.', 'From a tide book'],
  ['general', 'Rope is sold by the fathom, and news by the yard.', ''],
];

/**
 * Given out by position in the cast. From the fifth person on there is no entry, and addCastOf
 * uses “minor”.
 */
const ROLES: CharacterRole[] = ['protagonist', 'antagonist', 'supporting', 'mentor'];

/**
 * Spread before the other fields, so that these can replace a default. addOrrinmere does so with
 * the colour, addCastOf keeps it.
 */
const blankLocation = { atmosphere: '', rules: '', tags: '', color: storyBibleColorAt(5) };

/**
 * The colour follows from the length of the name, so it is the same on each run: “Tam Ottery” has
 * 10 characters and takes the colour at 10. The blank record comes first, or it would overwrite
 * the fields given here.
 */
const newCharacter = (projectId: string, name: string, role: CharacterRole): CharacterSaveInput => ({
  ...blankCharacter,
  projectId,
  name,
  role,
  color: storyBibleColorAt(name.length),
});

/**
 * Adds tags, contributors, references, characters, locations, events and items. Called before the books are filled,
 * because each record is saved separately, and a save takes longer in a large workspace.
 */
export async function addStoryBible(
  ws: LorewickDatabase,
  projectId: string,
  books: MadeBook[],
  drafts: string,
): Promise<void> {
  const { workspacePath } = ws;
  const tagIds = new Map<string, string>();
  // Must be finished before tagEdit is used, which reads the ids from this map.
  for (const [name, colorKey] of TAGS)
    tagIds.set(name, (await ws.getTags().createTag({ workspacePath, name, colorKey })).id);
  // The entity id stays null for a character, whose tags are passed along with the save that
  // creates it. A document exists already, so its id is given. A name without a tag adds nothing
  // to the list.
  const tagEdit = (entityType: TagEntityType, names: string[], entityId: string | null = null) => ({
    workspacePath,
    owner: { entityType, projectId, entityId },
    expectedIds: [],
    tagIds: names.flatMap((name) => tagIds.get(name) ?? []),
  });

  const { author } = await ws.saveAuthor({
    projectId,
    name: 'Odile Varnmoor',
    role: 'author',
    bio: 'Writes by a harbour, before anybody else is awake.',
    website: 'https://example.org',
  });
  await ws.saveAuthor({ projectId, name: 'Ansgar Tellwright', role: 'editor', bio: 'Takes out adverbs.' });
  // Links the author to each book. The editor's id is not kept, so the editor belongs to the
  // project without being linked to a book.
  for (const { id } of books) await ws.setDocumentAuthors({ documentId: id, authorIds: [author.id] });

  // The slice gives a list with the first book's id, or an empty list if there are no books.
  // Phrases are marked as favourites, the other types are not.
  for (const [type, content, title] of REFERENCES)
    await ws.getReferenceLibrary().save({
      workspacePath,
      type,
      content,
      title,
      source: '',
      attribution: '',
      context: '',
      favorite: type === 'phrase',
      bookIds: books.slice(0, 1).map(({ id }) => id),
    });
  // Comes before the characters, because each is saved with the media id of its portrait.
  const portraits = await addPortraits(ws, projectId, books, drafts);
  // The first book gets the Orrinmere records whatever its kind. For the rest, addCastOf decides
  // by kind.
  for (const [at, book] of books.entries())
    if (at === 0) await addOrrinmere(ws, projectId, book.id, tagEdit, portraits);
    else await addCastOf(ws, projectId, book, portraits);
  // Tags the first twelve books with one tag each, “family” for a memoir and “winter” otherwise.
  for (const { id, kind } of books.slice(0, 12))
    await ws.getTags().saveAssignments(tagEdit('document', [kind === 'memoir' ? 'family' : 'winter'], id));
}

/**
 * Leaves out the optional entity id, so addOrrinmere can ask for the tags of new records but not
 * of existing ones. NonNullable removes the undefined that comes with an optional field.
 */
type TagEdit = (entityType: TagEntityType, names: string[]) => NonNullable<CharacterSaveInput['tagEdit']>;

/** The ids of the portraits in the media library, by name. */
type Portraits = ReadonlyMap<string, string>;

/**
 * Three looks for each pronoun, to match the remainder by 3 in addPortraits. A longer list needs a
 * larger divisor there, or its end is not reached.
 */
const LOOKS = { she: ['bun', 'long', 'scarf'], he: ['short', 'hat', 'cap'] } as const;
/**
 * Six grounds, to match the remainder by 6 in addPortraits.
 */
const GROUNDS: Ground[] = ['dusk', 'clay', 'ochre', 'sea', 'leaf', 'plum'];

/** Adds portraits for all characters of the first book, and for the main characters of the others. */
async function addPortraits(
  ws: LorewickDatabase,
  projectId: string,
  books: MadeBook[],
  drafts: string,
): Promise<Portraits> {
  // A map keeps one entry for each name, so a person who occurs twice gets one portrait. This
  // matters for the main character of the first book, who may come in again with the last line.
  // Two people are added by name, in case the cast does not list them.
  const people = new Map([
    ...(books[0]?.cast ?? []),
    ['Lucan Brae', 'he'] as const,
    ['Sister Oriel Quay', 'she'] as const,
    ...books.filter(hasCast).flatMap(({ cast }) => cast.slice(0, 1)),
  ]);
  const filePaths: string[] = [];
  for (const [name, pronoun] of people) {
    // The number of portraits drawn so far picks look, ground and direction. The sixth person, at
    // 5, gets the third look (5 % 3 = 2) and the last ground, and faces left because 5 % 4 is 1. A
    // combination can return after twelve people.
    const at = filePaths.length;
    // Named after the person, because the characters later look up their portrait by name among
    // the titles of the imported files. The folder must exist, as sharp does not create it.
    const path = join(drafts, `${name}.webp`);
    await drawPortrait(path, LOOKS[pronoun][at % 3] as Look, GROUNDS[at % 6] as Ground, at % 4 === 1);
    filePaths.push(path);
  }
  // Runs after the loop, when each file has been written completely.
  const assets = await ws.importMediaAssets({ projectId, filePaths });
  return new Map(assets.map(({ title, id }) => [title, id]));
}

/**
 * A book without a kind counts as having no cast, as do guidebooks and memoirs.
 */
const hasCast = ({ kind }: MadeBook): boolean =>
  ['novel', 'series', 'kids', 'short-fiction'].includes(kind ?? '');

async function addOrrinmere(
  ws: LorewickDatabase,
  projectId: string,
  manuscriptId: string,
  tagEdit: TagEdit,
  portraits: Portraits,
): Promise<void> {
  const placeIds = new Map<string, string>();
  for (const [name, locationType, description, inside] of PLACES) {
    // A place without a container, or with one that has not been saved yet, goes to the top level.
    const parentLocationId = inside ? (placeIds.get(inside) ?? null) : null;
    // The number of places saved so far serves as the position of the colour, from 0 for Orrinmere
    // to 5 for the third marker.
    const saved = {
      ...blankLocation,
      color: storyBibleColorAt(placeIds.size),
      projectId,
      manuscriptId,
      name,
      locationType,
      description,
      parentLocationId,
    };
    placeIds.set(name, (await ws.saveLocation(saved)).location.id);
  }
  // Holds the ids in the order of ORRINMERE, on which the links further down depend.
  const people: string[] = [];
  for (const [name, role, storyStatus, occupation, description, tags] of ORRINMERE) {
    // The fields after the spread replace the blank ones. A missing home or portrait is saved as
    // null and does not stop the run.
    const { character } = await ws.saveCharacter({
      ...newCharacter(projectId, name, role),
      manuscriptId,
      description,
      storyStatus,
      occupation,
      homeLocationId: placeIds.get('Orrinmere') ?? null,
      portraitMediaId: portraits.get(name) ?? null,
      tagEdit: tagEdit('character', tags),
    });
    people.push(character.id);
  }
  for (const [eventDate, title, description] of EVENTS) {
    // The events share one location, the old road, even those that happen elsewhere in the story.
    const primaryLocationId = placeIds.get('The old road') ?? null;
    await ws.saveTimelineEvent({ projectId, manuscriptId, title, description, eventDate, primaryLocationId });
  }
  // Refers to the characters by written name and not by id, so a new name in ORRINMERE has to be
  // repeated here.
  await ws.saveSecret({
    projectId,
    manuscriptId,
    title: 'Who answers the bell',
    description: 'Ysa heard it on the night her brother drowned, and steered away.',
    knownBy: 'Ysa Marrec',
    hiddenFrom: 'Tam Ottery',
  });
  const { organization } = await ws.saveOrganization({
    projectId,
    manuscriptId,
    name: 'Pilots’ Guild of Orrinmere',
    purpose: 'To cross above the road, and never to speak of it.',
  });
  for (const name of ['The tide book', 'Anneth’s lamp', 'Ninety fathoms of rope'])
    await ws.saveItem({ projectId, manuscriptId, name, category: 'Object' });
  // Picks people by their row in ORRINMERE: 0 is Ysa, 2 is Anneth and 4 is Tam, and the gaps skip
  // Corvin and Lucan. Moving a row would link the wrong people without an error.
  const [ysa, , anneth, , tam] = people;
  const pairs = [
    [ysa, anneth],
    [ysa, tam],
  ];
  for (const [sourceId = '', targetId = ''] of pairs)
    await ws.createLink({ projectId, sourceType: 'character', sourceId, targetType: 'character', targetId });
  // Needs the id of the organization saved above, as well as those of the characters.
  for (const sourceId of [ysa, anneth])
    await ws.createLink({
      projectId,
      sourceType: 'character',
      sourceId: sourceId ?? '',
      targetType: 'organization',
      targetId: organization.id,
      relation: 'part_of',
    });
}

async function addCastOf(
  ws: LorewickDatabase,
  projectId: string,
  book: MadeBook,
  portraits: Portraits,
): Promise<void> {
  // Leaves before anything is saved, so a memoir or guidebook gets no place, characters or events.
  if (!hasCast(book)) return;
  const { id: manuscriptId, place, cast } = book;
  // A Chance of its own, seeded with the title, keeps these descriptions the same however many
  // texts are generated elsewhere. They do depend on the order of the sentence() calls below. As
  // paragraph() is not called, {A} is the first person of the cast in each of them, even in the
  // description of somebody else.
  const prose = new Prose(book, new Chance(`${book.title} cast`));
  // The record gets a capital as a heading, while the event titles below use the place as written,
  // in the middle of a sentence.
  const name = place.replace(/^the /, 'The ');
  await ws.saveLocation({
    ...blankLocation,
    projectId,
    manuscriptId,
    name,
    locationType: 'town',
    description: prose.sentence(),
  });
  // The portrait is looked up under the name as the cast has it, since its file was named before
  // the “the” was capitalized. Apart from the first person, most casts here have no portrait, and
  // null is saved.
  for (const [at, [person]] of cast.entries())
    await ws.saveCharacter({
      ...newCharacter(projectId, person.replace(/^the /, 'The '), ROLES[at] ?? 'minor'),
      manuscriptId,
      description: prose.sentence(),
      portraitMediaId: portraits.get(person) ?? null,
    });
  // Both events get the same title, such as “Tam comes to” and the place, and differ in date and
  // description.
  for (const eventDate of ['Before the beginning', 'In the first chapter'])
    await ws.saveTimelineEvent({
      projectId,
      manuscriptId,
      title: `${shortName(cast[0]?.[0] ?? '')} comes to ${place}`,
      description: prose.sentence(),
      eventDate,
    });
}
