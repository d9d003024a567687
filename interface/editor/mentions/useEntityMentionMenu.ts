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
import { CLOSED, MentionAutocomplete, type MentionSources } from './mentionAutocomplete';

interface EntityMentionMenuOptions
  extends Pick<MentionSources, 'onPickExisting' | 'onRecordCreated' | 'onMentionError'> {
  editor: Editor | null;
  enabled: boolean;
  projectId: string | null;
  /** The document being written: the records mentioned in it are linked to it. */
  documentId: string | null;
  manuscriptId: string | null;
  /** The records that can be mentioned: those of the document's book, and those of the whole project. */
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  timelineEvents: readonly TimelineEventRecord[];
  documents: readonly DocumentRecord[];
  items?: readonly ItemRecord[];
  linkedCharacterIds?: ReadonlySet<string>;
  linkedLocationIds?: ReadonlySet<string>;
  /** Also offers to create a character or location with the typed name. */
  allowCreate?: boolean;
  /** Replaces the entries that are made from the records. Needs `onPickExisting`. */
  existingItems?: readonly StoryEntityMentionItem[];
}

const NONE: readonly never[] = [];
const closed = createStore(CLOSED);

/** The menu under "@" in one editor. Render it with `EntityMentionMenu`, and `pendingCreate` with its dialog. */
export function useEntityMentionMenu(options: EntityMentionMenuOptions) {
  const { editor, enabled, projectId, documentId, manuscriptId } = options;
  const sources = useRef<MentionSources>({ items: NONE, characterCount: 0, locationCount: 0 });
  const autocomplete = useMemo(
    () =>
      editor && enabled
        ? new MentionAutocomplete({ editor, projectId, documentId, manuscriptId }, () => sources.current)
        : null,
    [editor, enabled, projectId, documentId, manuscriptId],
  );
  useEffect(() => autocomplete?.listen(), [autocomplete]);

  const { menu, activeIndex, busy, pendingCreate } = useStore(autocomplete?.store ?? closed, (now) => now);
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
    setActiveIndex: (index: number) => autocomplete?.setActiveIndex(index),
    applyMention: async (item: StoryEntityMentionItem) => autocomplete?.apply(item),
    createPending: async (scope: Parameters<MentionAutocomplete['createPending']>[0]) =>
      autocomplete?.createPending(scope) ?? false,
    cancelCreate: () => autocomplete?.cancelCreate(),
    closeMenu: () => autocomplete?.close(),
    refreshMenu: () => autocomplete?.refresh(),
  };
}

/** The entries of the menu; none while it is closed. */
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

/** Tells screen readers which entry of the menu is active, because the focus stays in the text. */
function useActiveOption(editor: Editor | null, index: number | null): void {
  useEffect(() => {
    if (!editor || index === null) return;
    const { dom } = editor.view;
    // Screen readers ignore the active entry of a list that `aria-controls` doesn't name.
    dom.setAttribute('aria-controls', MENTION_LIST_ID);
    dom.setAttribute('aria-activedescendant', mentionOptionId(index));
    return () => {
      dom.removeAttribute('aria-controls');
      dom.removeAttribute('aria-activedescendant');
    };
  }, [editor, index]);
}
