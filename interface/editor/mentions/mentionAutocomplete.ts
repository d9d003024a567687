import type { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Transaction } from '@tiptap/pm/state';
import type { CharacterRecord } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { hostSentence } from '../../i18n';
import { createStore } from '../../session/observable';
import { changeLinks } from '../../session/storyLists';
import type { MentionedEntity } from '../schema/entityMention';
import { type MentionChoice, mentionOf, resolveStoryEntityMentionItem } from './linkMention';
import { type MentionRange, type MentionState, mapDismissedMentionFrom, readMentionState } from './trigger';

/** Where mentions are inserted. For another document or book, a new `MentionAutocomplete` is created. */
interface MentionScope {
  editor: Editor;
  projectId: string | null;
  documentId: string | null;
  manuscriptId: string | null;
}

export interface MentionSources {
  /** The entries that the open menu shows. */
  items: readonly StoryEntityMentionItem[];
  characterCount: number;
  locationCount: number;
  onPickExisting?: (item: StoryEntityMentionItem, range: MentionRange) => Promise<void> | void;
  onRecordCreated?: () => void;
  onMentionError?: (message: string) => void;
}

/** A new record that the author has chosen in the menu. A dialog asks for its book before it is created. */
interface PendingCreation {
  item: StoryEntityMentionItem;
  range: MentionRange;
  documentId: string;
  /** The character that an earlier attempt has created but couldn't link. */
  created?: CharacterRecord;
}

export interface CreationScope {
  manuscriptId: string | null;
  parentLocationId: string | null;
}

interface MentionMenuState {
  menu: MentionState | null;
  activeIndex: number;
  busy: boolean;
  pendingCreate: PendingCreation | null;
}

export const CLOSED: MentionMenuState = { menu: null, activeIndex: 0, busy: false, pendingCreate: null };

export const ADD_FAILED = 'Could not add entity mention.';
export const CREATE_FAILED = 'Could not create or link this entity.';
export const TEXT_CHANGED = 'Mention text changed before it could be linked.';

/** Autocomplete for a name that is typed after "@": its menu, and the insertion of the chosen mention. */
export class MentionAutocomplete {
  readonly store = createStore(CLOSED);
  /** The position of the "@" whose menu was closed. It stays closed while the author goes on typing that name. */
  private dismissedFrom: number | null = null;
  /** The typed "@" and name that the mention will replace. Edits may move it while the host's response is awaited. */
  private replaced: MentionRange | null = null;
  private isListening = false;

  constructor(
    private readonly scope: MentionScope,
    private readonly sources: () => MentionSources,
  ) {}

  /** Adds the event listeners. Returns a function that removes them. */
  listen = (): (() => void) => {
    const { editor } = this.scope;
    const surface = editor.view.dom;
    this.isListening = true;
    editor.on('transaction', this.onTransaction);
    // In the capture phase, or the editor would first begin a new paragraph with Enter.
    surface.addEventListener('keydown', this.onKey, true);
    document.addEventListener('pointerdown', this.onPress, true);
    window.addEventListener('scroll', this.reposition, true);
    window.addEventListener('resize', this.reposition);
    return () => {
      this.isListening = false;
      editor.off('transaction', this.onTransaction);
      surface.removeEventListener('keydown', this.onKey, true);
      document.removeEventListener('pointerdown', this.onPress, true);
      window.removeEventListener('scroll', this.reposition, true);
      window.removeEventListener('resize', this.reposition);
    };
  };

  refresh = (): void => {
    const menu = readMentionState(this.scope.editor);
    const isDismissed = menu !== null && menu.from === this.dismissedFrom;
    if (!isDismissed) this.dismissedFrom = null;
    this.show(isDismissed ? null : menu);
  };

  close = (): void => {
    this.dismissedFrom = this.store.getState().menu?.from ?? this.dismissedFrom;
    this.show(null);
  };

  setActiveIndex = (activeIndex: number): void => this.store.setState({ activeIndex });

  apply = async (item: StoryEntityMentionItem): Promise<void> => {
    const { menu, busy } = this.store.getState();
    const { projectId, documentId } = this.scope;
    const { onPickExisting } = this.sources();
    if (!menu || busy) return;
    const range = this.trackRange(menu);
    if (onPickExisting) {
      await this.attempt(ADD_FAILED, async () => {
        await onPickExisting(item, range);
        this.close();
      });
    } else if (projectId && documentId && item.isCreate) {
      this.store.setState({ pendingCreate: { item, range, documentId } });
      this.close();
    } else if (projectId && documentId) {
      // An optimistic update: the author types on at once, and only the link waits for the host.
      this.insert(range, mentionOf(item));
      await this.link({ ...this.scope, projectId, documentId, item }).catch(this.reportError(CREATE_FAILED));
    }
  };

  /** Returns whether the mention was inserted. If the host fails, the dialog stays open for a retry. */
  createPending = async ({ manuscriptId, parentLocationId }: CreationScope): Promise<boolean> => {
    const { pendingCreate, busy } = this.store.getState();
    const { projectId, documentId } = this.scope;
    if (!pendingCreate || busy || !projectId || pendingCreate.documentId !== documentId) return false;
    const { item, range, created } = pendingCreate;
    if (!this.isUnchanged(range)) {
      this.sources().onMentionError?.(TEXT_CHANGED);
      this.cancelCreate();
      return false;
    }
    return this.attempt(CREATE_FAILED, async () => {
      const mention = await this.link({
        projectId,
        documentId,
        manuscriptId,
        parentLocationId,
        item,
        created,
        onCreated: (character) =>
          this.store.setState({ pendingCreate: { ...pendingCreate, created: character } }),
      });
      this.insert(range, mention);
      this.cancelCreate();
    });
  };

  cancelCreate = (): void => this.store.setState({ pendingCreate: null });

  private show(menu: MentionState | null): void {
    const { menu: shown } = this.store.getState();
    const isSame = menu?.from === shown?.from && menu?.to === shown?.to && menu?.query === shown?.query;
    if (!isSame) this.store.setState({ menu, activeIndex: 0 });
  }

  private trackRange({ query, from, to }: MentionRange): MentionRange {
    this.replaced = { query, from, to };
    return this.replaced;
  }

  private isUnchanged({ from, to, query }: MentionRange): boolean {
    const { doc } = this.scope.editor.state;
    const isInside = from >= 0 && from <= to && to <= doc.content.size;
    return isInside && doc.textBetween(from, to, '\n', '\uFFFC').trimEnd() === `@${query}`;
  }

  private async link(
    choice: Omit<MentionChoice, 'characterCount' | 'locationCount'>,
  ): Promise<MentionedEntity> {
    const { characterCount, locationCount } = this.sources();
    const mention = await changeLinks(
      choice.projectId,
      resolveStoryEntityMentionItem({ ...choice, characterCount, locationCount }),
    );
    if (!mention) throw new Error(CREATE_FAILED);
    if (choice.item.isCreate) this.sources().onRecordCreated?.();
    return mention;
  }

  private insert(range: MentionRange, mention: MentionedEntity): void {
    // The editor may have loaded another document meanwhile.
    if (!this.isListening || !this.isUnchanged(range)) throw new Error(TEXT_CHANGED);
    const { editor } = this.scope;
    editor
      .chain()
      // A separate undo step, so that undo restores the typed name and doesn't remove the whole sentence.
      .command(({ tr }) => Boolean(closeHistory(tr)))
      .insertEntityMention(mention, range)
      .scrollIntoView()
      .run();
    // Not `commands.focus`: it waits for an animation frame, and the next letter would go to the old caret.
    editor.view.focus();
  }

  private async attempt(failure: string, task: () => Promise<void>): Promise<boolean> {
    this.store.setState({ busy: true });
    try {
      await task();
      return true;
    } catch (error) {
      this.reportError(failure)(error);
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }

  private reportError = (failure: string) => (error: unknown) =>
    this.sources().onMentionError?.(hostSentence(error, failure));

  private onTransaction = ({
    transaction,
    appendedTransactions,
  }: {
    transaction: Transaction;
    appendedTransactions: Transaction[];
  }): void => {
    for (const step of [transaction, ...appendedTransactions]) {
      this.dismissedFrom = mapDismissedMentionFrom(this.dismissedFrom, step);
      if (!this.replaced) continue;
      this.replaced.from = step.mapping.map(this.replaced.from, 1);
      this.replaced.to = step.mapping.map(this.replaced.to, -1);
    }
    // Tiptap also dispatches a transaction for focus and blur. These must not open the menu at an older "@".
    if (!transaction.getMeta('focus') && !transaction.getMeta('blur')) this.refresh();
  };

  private onKey = (event: KeyboardEvent): void => {
    const { menu, activeIndex } = this.store.getState();
    const { items } = this.sources();
    const hasModifier = event.shiftKey || event.ctrlKey || event.altKey || event.metaKey;
    if (!menu || event.isComposing || hasModifier) return;
    const active = items[activeIndex];
    // After "I met @bo yesterday.", Enter begins a paragraph: what is typed next would go into the dialog of a new record.
    const endsSentence = activeIndex === 0 && active?.isCreate && menu.query.endsWith('.');
    if (event.key === 'Escape') {
      this.close();
    } else if (event.key === 'ArrowDown' && active) {
      this.setActiveIndex((activeIndex + 1) % items.length);
    } else if (event.key === 'ArrowUp' && active) {
      this.setActiveIndex((activeIndex + items.length - 1) % items.length);
    } else if (((event.key === 'Enter' && !endsSentence) || event.key === 'Tab') && active) {
      void this.apply(active);
    } else {
      return;
    }
    // Neither the editor nor a dialog around it may handle the key as well.
    event.preventDefault();
    event.stopPropagation();
  };

  private onPress = ({ target }: PointerEvent): void => {
    const { menu } = this.store.getState();
    if (!menu || !(target instanceof Node) || this.scope.editor.view.dom.contains(target)) return;
    const element = target instanceof Element ? target : target.parentElement;
    if (!element?.closest('[data-entity-mention-menu]')) this.close();
  };

  /** Moves the menu with the text, after a scroll or a resize of the window. */
  private reposition = (): void => {
    const { menu } = this.store.getState();
    const moved = menu && readMentionState(this.scope.editor);
    if (moved && (moved.top !== menu.top || moved.left !== menu.left)) this.store.setState({ menu: moved });
  };
}
