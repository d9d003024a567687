import type { Editor } from '@tiptap/core';
import { useEffect, useMemo } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { EntityMentionMenu } from '../../editor/mentions/EntityMentionMenu';
import { useEntityMentionMenu } from '../../editor/mentions/useEntityMentionMenu';
import { matchesBookEntityScope } from '../../session/documentList';
import { useLoaded } from '../../session/useLoaded';

/** The menu for "@" mentions in a note. It offers the book's documents and records, and records without a book. */
export function NoteMentions({
  editor,
  note: { id, projectId },
  bookId,
  documents,
  onFailure,
}: {
  editor: Editor;
  note: DocumentRecord;
  bookId: string;
  documents: DocumentRecord[];
  onFailure(hasFailed: boolean): void;
}) {
  const records = useLoaded(JSON.stringify([projectId, bookId]), async () => {
    const { characters, locations, timeline } = window.lorewick;
    const inBook = ({ manuscriptId }: { manuscriptId: string | null }) =>
      matchesBookEntityScope(manuscriptId, bookId);
    const [people, places, events] = await Promise.all([
      characters.list(projectId),
      locations.list(projectId),
      timeline.list(projectId),
    ]);
    return {
      characters: people.filter(inBook),
      locations: places.filter(inBook),
      timelineEvents: events.filter(inBook),
    };
  });
  useEffect(() => {
    if (records.hasFailed) onFailure(true);
  }, [records.hasFailed, onFailure]);
  const ofBook = useMemo(
    () => documents.filter((document) => resolveManuscriptId(document, documents) === bookId),
    [documents, bookId],
  );
  const { menu, ...mentions } = useEntityMentionMenu({
    ...(records.value ?? NOTHING),
    editor,
    enabled: true,
    projectId,
    documentId: id,
    manuscriptId: bookId,
    documents: ofBook,
    allowCreate: false,
    onMentionError: () => onFailure(true),
  });
  return (
    menu && (
      <EntityMentionMenu
        {...menu}
        items={mentions.items}
        activeIndex={mentions.activeIndex}
        busy={mentions.busy}
        onHoverIndex={mentions.setActiveIndex}
        onSelect={(item) => void mentions.applyMention(item)}
      />
    )
  );
}

const NOTHING = { characters: [], locations: [], timelineEvents: [] };
