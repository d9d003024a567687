import { randomUUID } from 'node:crypto';
import type { CharacterRecord, DocumentRecord } from '../../shared/records';
import {
  assertLocationHierarchy,
  type LocationHierarchyRow,
} from '../../shared/storybible/locationHierarchy';
import { CHARACTER_FIELDS, type StoryField } from '../../shared/storybible/recordFields';
import { countWordsOfHtml } from '../../shared/text/countWordsOfHtml';
import { escapePrintHtml } from '../../shared/text/xml';
import type { Value } from '../database/engine';
import {
  CAST,
  CHAPTER_SLOTS,
  DOCUMENTS,
  EVENTS,
  LINKS,
  LOCATIONS,
  PLACEHOLDER_NAMES,
  PREMISE,
  SYNOPSIS,
} from './sampleTables';

export interface DemoSeedContext {
  projectId: string;
  /** The sample book of an earlier version. */
  manuscript: DocumentRecord;
  /** The sample book's chapters outside of parts, in their order. */
  chapters: DocumentRecord[];
  /** All characters of the project. Those in `PLACEHOLDER_NAMES` are replaced: the author has never edited them. */
  characters: CharacterRecord[];
  run(sql: string, parameters: Record<string, Value>): void;
  removeCharacterRichText?(entityId: string): void;
}

type Slot = keyof typeof CHAPTER_SLOTS;
type Character = keyof typeof CAST;
type Location = keyof typeof LOCATIONS;
type Entry = 'book' | Slot | Character | Location | keyof typeof EVENTS | keyof typeof DOCUMENTS;
type EntryType = 'document' | 'character' | 'location' | 'timeline_event';

export type RelationRow = [source: Entry, target: Entry, relation: string, label?: string];

/** The ids of the demonstration's records in this workspace, for the links between them. */
type Registry = Map<Entry, { type: EntryType; id: string }>;

const entriesOf = <Table extends object>(table: Table) =>
  Object.entries(table) as [keyof Table, Table[keyof Table]][];

const plainName = ({ name }: CharacterRecord): string => name.trim().toLowerCase();

/** Turns the old sample book into a demonstration with characters, locations, events, notes, research and links. */
export function seedGlassOrchardDemo(context: DemoSeedContext): void {
  const registry: Registry = new Map([['book', { type: 'document', id: context.manuscript.id }]]);
  const now = new Date().toISOString();
  for (const slot of Object.keys(CHAPTER_SLOTS) as Slot[]) {
    const chapter = chooseChapter(context.chapters, slot);
    if (chapter) registry.set(slot, { type: 'document', id: chapter.id });
  }
  updateProject(context, now);
  updateManuscript(context, now);
  setChapterGoals(context, registry);
  seedCharacters(context, registry, now);
  seedLocations(context, registry, now);
  seedTimeline(context, registry, now);
  seedDocuments(context, registry, now);
  seedLinks(context, registry);
}

function chooseChapter(chapters: DocumentRecord[], slot: Slot): DocumentRecord | undefined {
  const titled = (fragment: string) => chapters.find(({ title }) => title.toLowerCase().includes(fragment));
  const [found] = CHAPTER_SLOTS[slot].fragments.flatMap((fragment) => titled(fragment) ?? []);
  return found ?? chapters[Object.keys(CHAPTER_SLOTS).indexOf(slot)];
}

const updateProject = ({ projectId, run }: DemoSeedContext, now: string): void =>
  run(
    `UPDATE projects SET name = 'The Glass Orchard', description = :premise, project_type = 'novel',
       updated_at = :now WHERE id = :id`,
    { ':id': projectId, ':premise': PREMISE, ':now': now },
  );

const updateManuscript = ({ manuscript, run }: DemoSeedContext, now: string): void =>
  run(
    `UPDATE documents SET content = :content, word_goal = 85000, status = 'draft', updated_at = :now
     WHERE id = :id`,
    { ':id': manuscript.id, ':content': paragraphs(...SYNOPSIS), ':now': now },
  );

function setChapterGoals({ run }: DemoSeedContext, registry: Registry): void {
  const now = new Date().toISOString();
  for (const [slot, { wordGoal, sceneType }] of entriesOf(CHAPTER_SLOTS)) {
    const chapter = registry.get(slot);
    if (!chapter) continue;
    run('UPDATE documents SET word_goal = :goal, scene_type = :sceneType, updated_at = :now WHERE id = :id', {
      ':id': chapter.id,
      ':goal': wordGoal,
      ':sceneType': sceneType,
      ':now': now,
    });
  }
}

function seedCharacters(context: DemoSeedContext, registry: Registry, now: string): void {
  const known = new Map(context.characters.map((character) => [plainName(character), character.id]));
  for (const [entry, person] of entriesOf(CAST)) {
    const placeholder = person.placeholder && known.get(person.placeholder);
    const id = placeholder || randomUUID();
    registry.set(entry, { type: 'character', id });
    const parameters = characterParams(entry, id, context.projectId, now);
    const texts = 'name role description biography personality appearance tags color'.split(' ');
    if (placeholder) {
      const { ':projectId': _, ...changes } = parameters;
      const assignments = texts.map((column) => `${column} = :${column}`).join(', ');
      context.run(`UPDATE characters SET ${assignments}, updated_at = :now WHERE id = :id`, changes);
    } else {
      context.run(
        `INSERT INTO characters (id, project_id, ${texts.join(', ')}, created_at, updated_at)
         VALUES (:id, :projectId, ${texts.map((column) => `:${column}`).join(', ')}, :now, :now)`,
        parameters,
      );
    }
  }
  cleanupPlaceholderCharacters(context, registry);
}

function characterParams(entry: Character, id: string, projectId: string, now: string) {
  const { name, role, description, biography, personality, appearance, tags, color } = CAST[entry];
  return {
    ':id': id,
    ':projectId': projectId,
    ':name': name,
    ':role': role,
    ':description': description,
    ':biography': biography,
    ':personality': personality,
    ':appearance': appearance,
    ':tags': tags,
    ':color': color,
    ':now': now,
  };
}

function cleanupPlaceholderCharacters(context: DemoSeedContext, registry: Registry): void {
  const cast = new Set([...registry.values()].map(({ id }) => id));
  for (const character of context.characters) {
    if (!cast.has(character.id) && isPlaceholder(character)) removeCharacter(context, character.id);
  }
}

/** Deletes a character with its links and formatted texts. */
export function removeCharacter(
  { run, removeCharacterRichText }: Pick<DemoSeedContext, 'run' | 'removeCharacterRichText'>,
  id: string,
): void {
  run(
    `DELETE FROM links WHERE (source_type = 'character' AND source_id = :id)
       OR (target_type = 'character' AND target_id = :id)`,
    { ':id': id },
  );
  removeCharacterRichText?.(id);
  run('DELETE FROM characters WHERE id = :id', { ':id': id });
}

function isPlaceholder(character: CharacterRecord): boolean {
  const name = plainName(character);
  return PLACEHOLDER_NAMES.includes(name) || (name.includes('character') && isBlank(character));
}

/** Whether all text fields of a character are empty. For these, `control` is a number: the lines of the input field. */
const isBlank = (character: CharacterRecord): boolean =>
  Object.entries<StoryField>(CHARACTER_FIELDS).every(
    ([field, { control }]) =>
      typeof control !== 'number' || !String(character[field as keyof CharacterRecord] ?? '').trim(),
  );

function seedLocations(
  { projectId, manuscript, run }: DemoSeedContext,
  registry: Registry,
  now: string,
): void {
  const known: LocationHierarchyRow[] = [];
  for (const [entry, { type, parent, color, name, description, tags }] of entriesOf(LOCATIONS)) {
    const position = {
      projectId,
      manuscriptId: manuscript.id,
      parentLocationId: (parent && registry.get(parent)?.id) ?? null,
    };
    assertLocationHierarchy({ ...position, locationId: null }, known);
    const id = randomUUID();
    registry.set(entry, { type: 'location', id });
    known.push({ ...position, id });
    run(
      `INSERT INTO locations (id, project_id, manuscript_id, name, location_type, description,
         parent_location_id, tags, color, created_at, updated_at)
       VALUES (:id, :projectId, :bookId, :name, :type, :description, :parentId, :tags, :color, :now, :now)`,
      {
        ':id': id,
        ':projectId': projectId,
        ':bookId': manuscript.id,
        ':name': name,
        ':type': type,
        ':description': description,
        ':parentId': position.parentLocationId,
        ':tags': tags,
        ':color': color,
        ':now': now,
      },
    );
  }
}

function seedTimeline(
  { projectId, manuscript, run }: DemoSeedContext,
  registry: Registry,
  now: string,
): void {
  for (const [sortOrder, [entry, { date, title, description }]] of entriesOf(EVENTS).entries()) {
    const id = randomUUID();
    registry.set(entry, { type: 'timeline_event', id });
    run(
      `INSERT INTO timeline_events (id, project_id, manuscript_id, title, description, event_date, sort_order,
         created_at, updated_at)
       VALUES (:id, :projectId, :bookId, :title, :description, :date, :sortOrder, :now, :now)`,
      {
        ':id': id,
        ':projectId': projectId,
        ':bookId': manuscript.id,
        ':title': title,
        ':description': description,
        ':date': date,
        ':sortOrder': sortOrder,
        ':now': now,
      },
    );
  }
}

/** Creates notes and research in the sample book, and articles outside of it. */
function seedDocuments(
  { projectId, manuscript, run }: DemoSeedContext,
  registry: Registry,
  now: string,
): void {
  for (const [entry, document] of entriesOf(DOCUMENTS)) {
    const id = randomUUID();
    registry.set(entry, { type: 'document', id });
    const content = 'items' in document ? bulletNote(document.items) : paragraphs(...document.paragraphs);
    run(
      `INSERT INTO documents (id, project_id, parent_id, type, title, content, status, source_url, word_count,
         created_at, updated_at)
       VALUES (:id, :projectId, :parentId, :type, :title, :content, 'draft', :sourceUrl, :words, :now, :now)`,
      {
        ':id': id,
        ':projectId': projectId,
        ':parentId': document.type === 'article' ? null : manuscript.id,
        ':type': document.type,
        ':title': document.title,
        ':content': content,
        ':sourceUrl': 'sourceUrl' in document ? document.sourceUrl : null,
        ':words': countWordsOfHtml(content),
        ':now': now,
      },
    );
  }
}

function seedLinks({ projectId, run }: DemoSeedContext, registry: Registry): void {
  const now = new Date().toISOString();
  const groups = entriesOf(LINKS).filter(([group]) => group === 'always' || registry.has(group));
  for (const [source, target, relation, label = null] of groups.flatMap(([, rows]) => rows)) {
    const from = registry.get(source);
    const to = registry.get(target);
    if (!from || !to) continue; // skip links to chapters that the book doesn't have
    run(
      `INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, label,
         created_at, updated_at)
       VALUES (:id, :projectId, :sourceType, :sourceId, :targetType, :targetId, :relation, :label, :now, :now)`,
      {
        ':id': randomUUID(),
        ':projectId': projectId,
        ':sourceType': from.type,
        ':sourceId': from.id,
        ':targetType': to.type,
        ':targetId': to.id,
        ':relation': relation,
        ':label': label,
        ':now': now,
      },
    );
  }
}

const paragraphs = (...texts: readonly string[]): string =>
  texts.map((text) => `<p>${escapePrintHtml(text)}</p>`).join('\n');

const bulletNote = (items: readonly string[]): string =>
  `<ul>${items.map((item) => `<li>${escapePrintHtml(item)}</li>`).join('')}</ul>`;
