import { useEffect, useMemo, useState } from 'react';
import { resolveManuscriptId } from '../../../shared/documentBooks';
import type {
  CharacterRecord,
  ItemRecord,
  LocationRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../shell/toasts';
import type { ToolProperties } from '../panel/tools';
import { EntityMentionCreateDialog } from './EntityMentionCreateDialog';
import { EntityMentionMenu } from './EntityMentionMenu';
import { ADD_FAILED, CREATE_FAILED } from './mentionSession';
import { useEntityMentionMenu } from './useEntityMentionMenu';

/** Mentions in the text of a document: the menu under "@", and the question where a new record belongs. */
export function EditorMentions({ editor, document, panel: { documents } }: ToolProperties) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { projectId } = document;
  const bookId = resolveManuscriptId(document, documents);
  const { records, items, reload } = useMentionRecords(projectId, bookId);
  const offered = useMemo(() => {
    const isOffered = ({ manuscriptId }: { manuscriptId: string | null }) =>
      manuscriptId === null || manuscriptId === bookId;
    return {
      characters: records.characters.filter(isOffered),
      locations: records.locations.filter(isOffered),
      timelineEvents: records.timelineEvents.filter(isOffered),
    };
  }, [records, bookId]);
  const mentions = useEntityMentionMenu({
    ...offered,
    editor,
    enabled: true,
    projectId,
    documentId: document.id,
    manuscriptId: bookId,
    items,
    documents,
    onEntitiesChanged: reload,
    onMentionError(message) {
      const known = { [ADD_FAILED]: 'addFailed', [CREATE_FAILED]: 'createFailed' }[message];
      showToast(known ? t(`editor.entityPicker.mentionErrors.${known}`) : message, 'error');
    },
  });
  const { menu, pendingCreate, busy } = mentions;
  return (
    <>
      {menu && (
        <EntityMentionMenu
          {...menu}
          items={mentions.items}
          activeIndex={mentions.activeIndex}
          busy={busy}
          onHoverIndex={mentions.setActiveIndex}
          onSelect={(item) => void mentions.applyMention(item)}
        />
      )}
      <EntityMentionCreateDialog
        item={pendingCreate?.item ?? null}
        defaultBookId={bookId}
        books={documents.filter(({ type }) => type === 'manuscript')}
        locations={records.locations}
        busy={busy}
        onCancel={mentions.cancelCreate}
        onCreate={(scope) => void mentions.createPending(scope)}
      />
    </>
  );
}

interface MentionRecords {
  characters: CharacterRecord[];
  locations: LocationRecord[];
  timelineEvents: TimelineEventRecord[];
}

/** The project's records, and the items of one book. A list that cannot be loaded stays as it was. */
function useMentionRecords(projectId: string, bookId: string | null) {
  const [records, setRecords] = useState<MentionRecords>({
    characters: [],
    locations: [],
    timelineEvents: [],
  });
  const [items, setItems] = useState<ItemRecord[]>([]);
  const [version, setVersion] = useState(0);

  useEffect(() => {
    let isCurrent = true;
    const load = <Name extends keyof MentionRecords>(name: Name, answer: Promise<MentionRecords[Name]>) =>
      answer.then(
        (list) => isCurrent && setRecords((held) => ({ ...held, [name]: list })),
        () => {},
      );
    const { characters, locations, timeline } = window.lorewick;
    void load('characters', characters.list(projectId));
    void load('locations', locations.list(projectId));
    void load('timelineEvents', timeline.list(projectId));
    return () => {
      isCurrent = false;
    };
  }, [projectId, version]);

  useEffect(() => {
    setItems([]);
    if (!bookId) return;
    let isCurrent = true;
    window.lorewick.items.list({ projectId, manuscriptId: bookId }).then(
      (list) => isCurrent && setItems(list),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [projectId, bookId, version]);

  return { records, items, reload: () => setVersion((now) => now + 1) };
}
