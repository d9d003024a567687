import { useMemo, useState } from 'react';
import type { DocumentRecord, ProjectRecord, Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useStoryList } from '../../session/storyLists';
import { useTagsEnabled } from '../../storybible/tags';
import {
  enrichConnectionTitle,
  getNoteConnections,
  type NoteFilterKey,
  noteMatchesFilter,
} from './noteConnections';
import { type NoteScope, notesInScope } from './noteScope';
import type { NotesViewMode } from './notesViewMode';
import { collectNoteTags, noteMatchesTag } from './noteTagTexts';

export const NOTES_PAGE_SIZE = 80;

export interface ListedNotes extends NoteScope {
  /** Every document of the project. */
  documents: DocumentRecord[];
  project?: ProjectRecord | null;
  /** The project's type, used if `project` is missing. */
  projectType?: string;
  terms: Terminology;
}

/** The notes of a project or book, filtered and paginated. */
export function useNoteList({ documents, terms, ...list }: ListedNotes, mode: NotesViewMode) {
  const { projectId, parentId } = list;
  const t = useTranslation();
  const tagsEnabled = useTagsEnabled();
  const [filter, setFilter] = useState<NoteFilterKey>('all');
  const [tag, setTag] = useState<string | null>(null);

  const project = useProjectConnections(projectId);
  const notes = useMemo(
    () => notesInScope({ projectId, parentId }, documents, project.links),
    [projectId, parentId, documents, project],
  );
  const tags = useMemo(() => (tagsEnabled ? collectNoteTags(notes) : []), [tagsEnabled, notes]);
  // A tag without notes is no longer in the menu, so the author could not switch its filter off there.
  if (tag !== null && !tags.includes(tag)) setTag(null);

  const projectType = list.project?.projectType ?? list.projectType ?? 'novel';
  const connectionsOf = useMemo(
    () => (note: DocumentRecord) => getNoteConnections(note, documents, project.links, terms, projectType, t),
    [documents, project, terms.manuscript, terms.chapter, projectType, t],
  );
  const found = useMemo(
    () =>
      notes.filter(
        (note) =>
          noteMatchesTag(note, tag) && (filter === 'all' || noteMatchesFilter(connectionsOf(note), filter)),
      ),
    [notes, tag, filter, connectionsOf],
  );

  // Pagination: when the project, book, filters or view change, the list starts at its first page again.
  const listKey = JSON.stringify([projectId, parentId, filter, tag, mode]);
  const [more, setMore] = useState({ listKey, pages: 1 });
  const pages = more.listKey === listKey ? more.pages : 1;
  const items = useMemo(() => {
    const { characters, locations, timelineEvents } = project;
    return found.slice(0, pages * NOTES_PAGE_SIZE).map((note) => ({
      note,
      connections: connectionsOf(note).map((connection) =>
        enrichConnectionTitle(connection, characters, locations, timelineEvents),
      ),
    }));
  }, [found, pages, connectionsOf, project]);

  return {
    ...{ filter, setFilter, tag, setTag, tags },
    isEmpty: notes.length === 0,
    total: found.length,
    /** The notes on the pages shown so far. */
    items,
    showMore: () => setMore({ listKey, pages: pages + 1 }),
  };
}
export type NoteList = ReturnType<typeof useNoteList>;

const NOTHING = { links: [], characters: [], locations: [], timelineEvents: [] };

/** The links and records that notes can be connected to; empty until all of them are loaded. */
function useProjectConnections(projectId: string) {
  const { value: links } = useStoryList('link', projectId);
  const { value: characters } = useStoryList('character', projectId);
  const { value: locations } = useStoryList('location', projectId);
  const { value: timelineEvents } = useStoryList('timeline_event', projectId);
  return useMemo(
    () =>
      links && characters && locations && timelineEvents
        ? { links, characters, locations, timelineEvents }
        : NOTHING,
    [links, characters, locations, timelineEvents],
  );
}
