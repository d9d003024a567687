import type { Editor } from '@tiptap/core';
import { useEffect, useMemo, useRef } from 'react';
import type {
  CharacterRecord,
  DocumentRecord,
  ItemRecord,
  LocationRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import {
  buildStoryEntityMentionItems,
  type StoryEntityMentionItem,
} from '../../../shared/storybible/mentionItems';
import { createStore, useStore } from '../../session/observable';
import { CLOSED, MentionSession, type MentionSources } from './mentionSession';

interface EntityMentionMenuOptions
  extends Pick<MentionSources, 'onPickExisting' | 'onRecordCreated' | 'onMentionError'> {
  editor: Editor | null;
  enabled: boolean;
  projectId: string | null;
  /** The document being written: the records mentioned in it are linked to it. */
  documentId: string | null;
  manuscriptId: string | null;
  /** What can be mentioned: of the document's book, and of the whole project. */
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  timelineEvents: readonly TimelineEventRecord[];
  documents: readonly DocumentRecord[];
  items?: readonly ItemRecord[];
  linkedCharacterIds?: ReadonlySet<string>;
  linkedLocationIds?: ReadonlySet<string>;
  /** Also offers to make a character or a place of the typed name. */
  allowCreate?: boolean;
  /** Shown in place of what the records give; use it together with `onPickExisting`. */
  existingItems?: readonly StoryEntityMentionItem[];
}

const NONE: readonly never[] = [];
const closed = createStore(CLOSED);

/** The menu under "@" in one editor. Draw it with `EntityMentionMenu`, and `pendingCreate` with its dialog. */
export function useEntityMentionMenu(options: EntityMentionMenuOptions) {
  const { editor, enabled, projectId, documentId, manuscriptId } = options;
  const sources = useRef<MentionSources>({ items: NONE, characterCount: 0, locationCount: 0 });
  const session = useMemo(
    () =>
      editor && enabled
        ? new MentionSession({ editor, projectId, documentId, manuscriptId }, () => sources.current)
        : null,
    [editor, enabled, projectId, documentId, manuscriptId],
  );
  useEffect(() => session?.follow(), [session]);

  const { menu, activeIndex, busy, pendingCreate } = useStore(session?.store ?? closed, (state) => state);
  const items = useOfferedItems(options, menu?.query ?? null);
  sources.current = {
    ...options,
    items,
    characterCount: options.characters.length,
    locationCount: options.locations.length,
  };
  useActiveOption(editor, menu ? activeIndex : null);

  return {
    menu,
    items,
    activeIndex,
    busy,
    pendingCreate,
    setActiveIndex: (index: number) => session?.setActiveIndex(index),
    applyMention: async (item: StoryEntityMentionItem) => session?.apply(item),
    createPending: async (scope: Parameters<MentionSession['createPending']>[0]) =>
      session?.createPending(scope) ?? false,
    cancelCreate: () => session?.cancelCreate(),
    closeMenu: () => session?.close(),
    refreshMenu: () => session?.refresh(),
  };
}

/** Nothing while the menu is closed. */
function useOfferedItems(
  options: EntityMentionMenuOptions,
  query: string | null,
): readonly StoryEntityMentionItem[] {
  const { characters, locations, timelineEvents, documents, items, existingItems } = options;
  const { projectId, manuscriptId, documentId, linkedCharacterIds, linkedLocationIds } = options;
  const { allowCreate = true } = options;
  return useMemo(() => {
    if (query === null) return NONE;
    if (existingItems) return existingItems;
    return buildStoryEntityMentionItems(query, characters, locations, {
      projectId: projectId ?? undefined,
      manuscriptId,
      currentDocumentId: documentId ?? undefined,
      items,
      timelineEvents,
      documents,
      linkedCharacterIds,
      linkedLocationIds,
      allowCreate,
    });
  }, [
    query,
    existingItems,
    characters,
    locations,
    timelineEvents,
    documents,
    items,
    projectId,
    manuscriptId,
    documentId,
    linkedCharacterIds,
    linkedLocationIds,
    allowCreate,
  ]);
}

export const MENTION_LIST_ID = 'entity-mention-list';
export const mentionOptionId = (index: number): string => `entity-mention-option-${index}`;

/** The focus stays in the text, so the text says which entry of the menu Enter would choose. */
function useActiveOption(editor: Editor | null, index: number | null): void {
  useEffect(() => {
    if (!editor || index === null) return;
    const { dom } = editor.view;
    // A screen reader follows the choice only into a list that the text controls.
    dom.setAttribute('aria-controls', MENTION_LIST_ID);
    dom.setAttribute('aria-activedescendant', mentionOptionId(index));
    return () => {
      dom.removeAttribute('aria-controls');
      dom.removeAttribute('aria-activedescendant');
    };
  }, [editor, index]);
}
