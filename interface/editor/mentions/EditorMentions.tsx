/*
 * Connects the mention menu and the dialog for new records to the document that is being edited.
 * Characters, locations and events come from a store that belongs to the text, while items are
 * fetched here for the document's book. All are passed to `useEntityMentionMenu`, whose state
 * decides whether the menu is drawn and which pending record the dialog gets. After a record is
 * created, the store is reloaded.
 */
import { useEffect, useMemo, useState } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { ItemRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { useToast } from '../../ui/toasts';
import type { ToolProperties } from '../panel/tools';
import { EntityMentionCreateDialog } from './EntityMentionCreateDialog';
import { EntityMentionMenu } from './EntityMentionMenu';
import { ADD_FAILED, CREATE_FAILED, TEXT_CHANGED } from './mentionAutocomplete';
import { mentionRecordsOf } from './mentionRecords';
import { useEntityMentionMenu } from './useEntityMentionMenu';

/** Mentions in a document's text: the menu under "@", and the dialog for a new record. */
export function EditorMentions({ editor, text, document, panel: { documents } }: ToolProperties) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { projectId } = document;
  const bookId = resolveManuscriptId(document, documents);
  const loaded = mentionRecordsOf(text);
  // What `show` returns becomes the effect's cleanup, which runs before another project is shown
  // and on unmounting.
  useEffect(() => loaded.show(projectId), [loaded, projectId]);
  const records = useStore(loaded.store, (lists) => lists);
  const items = useBookItems(projectId, bookId);
  // Keeps records that belong to no book or to this one. In book b1, a character with
  // `manuscriptId` null or b1 is offered and one of b2 is not; a document without a book gets only
  // those with null. The dialog below receives the unfiltered locations instead.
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
    onRecordCreated: loaded.reload,
    // The three known messages serve as codes and are translated. Another message has no entry and
    // is shown as it came.
    onMentionError(message) {
      const known = {
        [ADD_FAILED]: 'addFailed',
        [CREATE_FAILED]: 'createFailed',
        [TEXT_CHANGED]: 'textChanged',
      }[message];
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

/** The items of the document's book: those of other books can't be mentioned. */
function useBookItems(projectId: string, manuscriptId: string | null): ItemRecord[] {
  const [items, setItems] = useState<ItemRecord[]>([]);
  useEffect(() => {
    // Emptied at once, so that the previous book's items aren't offered while the new list loads.
    setItems([]);
    if (!manuscriptId) return;
    // An answer that arrives after a change of book is dropped. If the request fails, the list
    // stays empty and no error is shown.
    let isCurrent = true;
    window.lorewick.items.list({ projectId, manuscriptId }).then(
      (list) => isCurrent && setItems(list),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [projectId, manuscriptId]);
  return items;
}
