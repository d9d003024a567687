import type { CharacterRecord, LocationRecord } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { blankCharacter } from '../../../shared/storybible/recordFields';
import { storyBibleColorAt } from '../../../shared/storybible/storyBibleColors';
import type { MentionedEntity } from '../schema/entityMention';

/** The document with the mention, which is linked to the mentioned record, and the book for a new record. */
interface MentionContext {
  projectId: string;
  documentId: string;
  /** Null for the whole project. */
  manuscriptId: string | null;
}

interface NewRecord extends MentionContext {
  name: string;
  /** The record's colour, as an index into the colours of the story bible. */
  colorIndex?: number;
}

/** Does nothing if the two are linked already. */
export const linkEntityToDocument = (
  { projectId, documentId }: Pick<MentionContext, 'projectId' | 'documentId'>,
  { entityType, entityId }: Pick<MentionedEntity, 'entityType' | 'entityId'>,
) =>
  window.lorewick.links.create({
    projectId,
    sourceType: 'document',
    sourceId: documentId,
    targetType: entityType,
    targetId: entityId,
    relation: 'appears_in',
  });

/** `created` is the character of an earlier attempt that failed to link it: it isn't created a second time. */
async function createCharacterAndLink({
  created,
  onCreated,
  ...input
}: NewRecord & {
  created?: CharacterRecord;
  onCreated?: (character: CharacterRecord) => void;
}): Promise<CharacterRecord> {
  const isInSameBook = created?.manuscriptId === input.manuscriptId;
  const character = created && isInSameBook ? created : await saveCharacter({ ...input, id: created?.id });
  onCreated?.(character);
  await linkEntityToDocument(input, { entityType: 'character', entityId: character.id });
  return character;
}

async function saveCharacter({
  id,
  projectId,
  manuscriptId,
  name,
  colorIndex = 0,
}: NewRecord & { id?: string }): Promise<CharacterRecord> {
  const { character } = await window.lorewick.characters.save({
    id,
    projectId,
    manuscriptId,
    ...blankCharacter,
    name: name.trim(),
    color: storyBibleColorAt(colorIndex),
  });
  return character;
}

/** The host also links the document. If the book already has a location of this name, it uses that one. */
async function createLocationAndLink({
  projectId,
  documentId,
  manuscriptId,
  parentLocationId = null,
  name,
  colorIndex = 0,
}: NewRecord & { parentLocationId?: string | null }): Promise<LocationRecord> {
  const { location } = await window.lorewick.locations.save({
    projectId,
    linkDocumentId: documentId,
    manuscriptId,
    name: name.trim(),
    locationType: 'other',
    parentLocationId,
    description: '',
    atmosphere: '',
    rules: '',
    tags: '',
    color: storyBibleColorAt(colorIndex),
  });
  return location;
}

export interface MentionChoice extends MentionContext {
  item: StoryEntityMentionItem;
  characterCount: number;
  locationCount: number;
  /** Only used for a new location. */
  parentLocationId?: string | null;
  created?: CharacterRecord;
  onCreated?: (character: CharacterRecord) => void;
}

/** The mention of an existing record. */
export const mentionOf = ({
  entityType,
  id,
  name,
  label,
  documentType,
}: StoryEntityMentionItem): MentionedEntity => ({
  entityType,
  entityId: id,
  label: name ?? label,
  documentType,
});

/** Links the chosen record to the document. A new one is created first; null if its type can't be created here. */
export async function resolveStoryEntityMentionItem({
  item,
  characterCount,
  locationCount,
  ...scope
}: MentionChoice): Promise<MentionedEntity | null> {
  const { entityType, label } = item;
  if (!item.isCreate) {
    const mention = mentionOf(item);
    await linkEntityToDocument(scope, mention);
    return mention;
  }
  if (entityType === 'character') {
    const { id, name } = await createCharacterAndLink({ ...scope, name: label, colorIndex: characterCount });
    return { entityType, entityId: id, label: name };
  }
  if (entityType === 'location') {
    const { id, name } = await createLocationAndLink({ ...scope, name: label, colorIndex: locationCount });
    return { entityType, entityId: id, label: name };
  }
  return null;
}
