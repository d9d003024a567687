import type { GraphEntityType, NoteColorId } from './records';
import { LINK_ENTITY_TYPES } from './records/enumerations';

export const GRAPH_ENTITY_TYPES: readonly GraphEntityType[] = [...LINK_ENTITY_TYPES, 'reference', 'tag'];

export const graphEntityColors: Readonly<Record<GraphEntityType, string>> = {
  document: '#38bdf8',
  character: '#a78bfa',
  location: '#22d3ee',
  timeline_event: '#fbbf24',
  secret: '#fb7185',
  organization: '#34d399',
  item: '#34d399',
  reference: '#94a3b8',
  tag: 'rgb(var(--aurora-500))',
};

const noteGraphColors: Readonly<Record<NoteColorId, string>> = {
  default: '#38bdf8',
  amber: '#f59e0b',
  sage: '#84cc16',
  lavender: '#a78bfa',
  rose: '#fb7185',
  sky: '#38bdf8',
  sand: '#d6b98d',
  slate: '#94a3b8',
};

export const getNoteGraphColor = (colorId: NoteColorId | null): string =>
  noteGraphColors[colorId ?? 'default'];

/** A node's key in the whole graph: ids alone are unique only among records of one type. */
export const getNodeKey = (type: string, id: string): string => `${type}:${id}`;

/** Sorts labels alphabetically, as the system's language does. */
export const { compare: compareLabels } = new Intl.Collator();
