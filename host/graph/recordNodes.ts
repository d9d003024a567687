/*
 * Turns the records of a story into graph nodes with a label, subtitle and color, and offers them
 * through a lookup by type and id. A table with one function per record type hides how the types
 * differ, so the lookup is filled by a single loop. The map is built once per call of
 * `recordNodes`; later changes to the lists do not reach it.
 */
import { graphEntityColors as colors, getNodeKey, getNoteGraphColor } from '../../shared/graph';
import type { BookStorySource } from '../../shared/library/referenceMentions';
import type { DocumentOutline, GraphNode, LinkEntityType } from '../../shared/records';
import { parseNoteTags } from '../database/tags/legacy/parse';

const SHOWN_NOTE_TAGS = 3;

/**
 * The loop in `recordNodes` unpacks this by position. Label, subtitle and color are all strings,
 * so the compiler would not notice two of them swapped.
 */
type NodeLook = [id: string, label: string, subtitle: string, color: string];

/** The label, subtitle and color of each record, by type. */
const LOOKS: Record<LinkEntityType, (records: BookStorySource) => NodeLook[]> = {
  // Notes take their color from `noteColorId`, other documents share one.
  document: ({ documents }) =>
    documents.map((document) => [
      document.id,
      document.title,
      documentSubtitle(document),
      document.type === 'note' ? getNoteGraphColor(document.noteColorId) : colors.document,
    ]),
  // An empty color of the character's own falls back to the shared one.
  character: ({ characters }) =>
    characters.map(({ id, name, role, color }) => [id, name, role, color || colors.character]),
  location: ({ locations }) =>
    locations.map(({ id, name, locationType, color }) => [id, name, locationType, color || colors.location]),
  // An event without a date shows its kind as subtitle instead.
  timeline_event: ({ events }) =>
    events.map(({ id, title, eventDate }) => [
      id,
      title,
      eventDate || 'Timeline event',
      colors.timeline_event,
    ]),
  secret: ({ secrets }) =>
    secrets.map(({ id, title, revealPoint }) => [id, title, revealPoint || 'Secret', colors.secret]),
  organization: ({ organizations }) =>
    organizations.map(({ id, name, organizationType }) => [
      id,
      name,
      organizationType || 'Organization',
      colors.organization,
    ]),
  item: ({ items }) => items.map(({ id, name, category }) => [id, name, category, colors.item]),
};

function documentSubtitle({ type, tags }: DocumentOutline): string {
  // Tags count for notes alone. A note tagged a, b, c and d reads "note · a, b, c", and one
  // without tags just "note".
  const noteTags = type === 'note' ? parseNoteTags(tags).slice(0, SHOWN_NOTE_TAGS) : [];
  return noteTags.length ? `note · ${noteTags.join(', ')}` : type;
}

/** Returns a function that finds the node of a record, or undefined if `records` does not contain it. */
export function recordNodes(records: BookStorySource) {
  const nodes = new Map<string, GraphNode>();
  // `Object.entries` widens the keys to strings, so the cast restores them. Each function takes
  // the whole story, which lets the signature of one stand for all.
  for (const [type, looks] of Object.entries(LOOKS) as [LinkEntityType, (typeof LOOKS)['item']][]) {
    for (const [id, label, subtitle, color] of looks(records)) {
      nodes.set(getNodeKey(type, id), { id, type, label, subtitle, color });
    }
  }
  return (type: LinkEntityType, id: string): GraphNode | undefined => nodes.get(getNodeKey(type, id));
}
