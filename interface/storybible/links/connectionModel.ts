import { BookOpen, FileText, type LucideIcon } from 'lucide-react';
import { documentIndex, resolveManuscriptId } from '../../../shared/books/documentBooks';
import type {
  CharacterRecord,
  DocumentRecord,
  DocumentType,
  LinkEntityType,
  LinkRecord,
  CharacterConnectionTarget as StoredTarget,
} from '../../../shared/records';
import {
  characterLinkTarget,
  isCharacterConnectionTargetInScope,
} from '../../../shared/storybible/connectionScopes';
import { compareTexts } from '../fields/sorting';
import { storyKinds } from './storyKinds';

/** A record or document that a character can be linked to. */
export interface CharacterConnectionTarget extends StoredTarget {
  documentType?: DocumentType;
  /** For a document in a part of a book: the part's title. */
  detail?: string;
  color?: string;
  portraitMediaId?: string | null;
}

interface GroupLook {
  label: string;
  icon: LucideIcon;
}

/** The groups of connections, in the order in which they are shown. */
export const CHARACTER_CONNECTION_GROUPS = {
  relationships: { label: 'storyBible.entity.relationships', icon: storyKinds.character.icon },
  manuscript: { label: 'storyBible.connections.manuscript', icon: BookOpen },
  character: { label: 'nav.characters', icon: storyKinds.character.icon },
  location: { label: 'nav.worldbuilding', icon: storyKinds.location.icon },
  timeline_event: { label: 'nav.timeline', icon: storyKinds.timeline_event.icon },
  item: { label: 'nav.items', icon: storyKinds.item.icon },
  organization: { label: 'book.storyContext.organizations', icon: storyKinds.organization.icon },
  secret: { label: 'book.storyContext.secrets', icon: storyKinds.secret.icon },
  notes: { label: 'nav.notes', icon: FileText },
} satisfies Record<string, GroupLook>;

export type CharacterConnectionGroup = keyof typeof CHARACTER_CONNECTION_GROUPS;

export const CONNECTION_GROUP_ORDER = Object.keys(CHARACTER_CONNECTION_GROUPS) as CharacterConnectionGroup[];

export const RELATIONSHIP_PRESETS = [
  'ally',
  'rival',
  'family',
  'mentor',
  'lover',
  'enemy',
  'colleague',
] as const;

export interface CharacterConnectionRow {
  key: string;
  group: CharacterConnectionGroup;
  target: CharacterConnectionTarget;
  /** The links to the target. All links to a document share a row, other links have a row each. */
  links: LinkRecord[];
  /** The target is the character's home. */
  home: boolean;
}

interface CharacterConnectionModel {
  rows: CharacterConnectionRow[];
  counts: Record<CharacterConnectionGroup, number>;
  /** The number of links in all rows. */
  uniqueLinkCount: number;
  /** The number of rows. */
  visibleCount: number;
}

export interface CharacterConnectionSummary {
  visibleCount: number;
  uniqueLinkCount: number;
  manuscriptCount: number;
}

export function connectionDocumentTargets(documents: readonly DocumentRecord[]): CharacterConnectionTarget[] {
  const find = documentIndex(documents);
  return documents.map((document) => {
    const parent = document.parentId ? find(document.parentId) : undefined;
    return {
      id: document.id,
      type: 'document',
      projectId: document.projectId,
      manuscriptId: resolveManuscriptId(document, documents),
      name: document.title,
      documentType: document.type,
      ...(parent?.type === 'part' && { detail: parent.title }),
    };
  });
}

const targetKey = (type: LinkEntityType, id: string) => `${type}:${id}`;

function groupOf(target: CharacterConnectionTarget, link: LinkRecord): CharacterConnectionGroup {
  if (target.type === 'document') return target.documentType === 'note' ? 'notes' : 'manuscript';
  const isRelationship =
    target.type === 'character' && link.relation === 'related' && Boolean(link.label?.trim());
  return isRelationship ? 'relationships' : target.type;
}

/** Returns a character's connections, sorted by group and name. If it has a book, records of others are left out. */
export function getCharacterConnections(
  character: Pick<CharacterRecord, 'id' | 'projectId' | 'manuscriptId' | 'homeLocationId'>,
  links: readonly LinkRecord[],
  targets: readonly CharacterConnectionTarget[],
): CharacterConnectionModel {
  const known = new Map(targets.map((target) => [targetKey(target.type, target.id), target]));
  const met = new Set<string>();
  const rows = new Map<string, CharacterConnectionRow>();
  for (const link of links) {
    if (link.projectId !== character.projectId || met.has(link.id)) continue;
    const end = characterLinkTarget(character.id, link);
    if (!end || (end.type === 'character' && end.id === character.id)) continue;
    const target = known.get(targetKey(end.type, end.id));
    if (!target || !isCharacterConnectionTargetInScope(character, target)) continue;
    met.add(link.id);
    const key = target.type === 'document' ? targetKey(target.type, target.id) : link.id;
    const row = rows.get(key);
    if (row) row.links.push(link);
    else {
      const home = target.type === 'location' && target.id === character.homeLocationId;
      rows.set(key, { key, group: groupOf(target, link), target, links: [link], home });
    }
  }
  const position = (row: CharacterConnectionRow) => CONNECTION_GROUP_ORDER.indexOf(row.group);
  const sorted = [...rows.values()].sort(
    (one, next) =>
      position(one) - position(next) ||
      compareTexts(one.target.name, next.target.name) ||
      compareTexts(one.key, next.key),
  );
  const counts = Object.fromEntries(CONNECTION_GROUP_ORDER.map((group) => [group, 0])) as Record<
    CharacterConnectionGroup,
    number
  >;
  for (const { group } of sorted) counts[group] += 1;
  return { rows: sorted, counts, uniqueLinkCount: met.size, visibleCount: sorted.length };
}
