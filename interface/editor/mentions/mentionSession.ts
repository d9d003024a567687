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

/** What a menu works on. With another document or book it begins anew. */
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

/** A record that the author chose to make; a dialog asks where it belongs. */
interface PendingCreation {
  item: StoryEntityMentionItem;
  range: MentionRange;
  documentId: string;
  /** What an earlier try left behind. */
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

/** The menu under a name that is being typed after "@", from the first letter until the mention stands in the text. */
export class MentionSession {
  readonly store = createStore(CLOSED);
  /** The "@" whose menu the author closed: it stays closed until another one is typed, or the caret was elsewhere. */
  private dismissedFrom: number | null = null;
  /** The text that will be replaced. It may move while the host is at work. */
  private replaced: MentionRange | null = null;
  private isFollowing = false;

  constructor(
    private readonly scope: MentionScope,
    private readonly sources: () => MentionSources,
  ) {}

  /** The answer stops it. */
  follow = (): (() => void) => {
    const { editor } = this.scope;
    const surface = editor.view.dom;
    this.isFollowing = true;
    editor.on('transaction', this.onTransaction);
    // Before the editor, which would otherwise begin a new paragraph with Enter.
    surface.addEventListener('keydown', this.onKey, true);
    document.addEventListener('pointerdown', this.onPress, true);
    window.addEventListener('scroll', this.onMove, true);
    window.addEventListener('resize', this.onMove);
    return () => {
      this.isFollowing = false;
      editor.off('transaction', this.onTransaction);
      surface.removeEventListener('keydown', this.onKey, true);
      document.removeEventListener('pointerdown', this.onPress, true);
      window.removeEventListener('scroll', this.onMove, true);
      window.removeEventListener('resize', this.onMove);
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
    const range = this.hold(menu);
    if (onPickExisting) {
      await this.attempt(ADD_FAILED, async () => {
        await onPickExisting(item, range);
        this.close();
      });
    } else if (projectId && documentId && item.isCreate) {
      this.store.setState({ pendingCreate: { item, range, documentId } });
      this.close();
    } else if (projectId && documentId) {
      // The author types on: the name stands at once, and only its link waits for the host.
      this.write(range, mentionOf(item));
      await this.link({ ...this.scope, projectId, documentId, item }).catch(this.tell(CREATE_FAILED));
    }
  };

  /** Whether the mention was written. After a failure the question stays, for another try. */
  createPending = async ({ manuscriptId, parentLocationId }: CreationScope): Promise<boolean> => {
    const { pendingCreate, busy } = this.store.getState();
    const { projectId, documentId } = this.scope;
    if (!pendingCreate || busy || !projectId || pendingCreate.documentId !== documentId) return false;
    const { item, range, created } = pendingCreate;
    if (!this.holds(range)) {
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
      this.write(range, mention);
      this.cancelCreate();
    });
  };

  cancelCreate = (): void => this.store.setState({ pendingCreate: null });

  private show(menu: MentionState | null): void {
    const { menu: shown } = this.store.getState();
    const isSame = menu?.from === shown?.from && menu?.to === shown?.to && menu?.query === shown?.query;
    if (!isSame) this.store.setState({ menu, activeIndex: 0 });
  }

  private hold({ query, from, to }: MentionRange): MentionRange {
    this.replaced = { query, from, to };
    return this.replaced;
  }

  private holds({ from, to, query }: MentionRange): boolean {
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

  private write(range: MentionRange, mention: MentionedEntity): void {
    // Another document may stand in the same editor by now.
    if (!this.isFollowing || !this.holds(range)) throw new Error(TEXT_CHANGED);
    const { editor } = this.scope;
    editor
      .chain()
      // Undo brings back the name as it was typed, not the text before the whole sentence.
      .command(({ tr }) => Boolean(closeHistory(tr)))
      .insertEntityMention(mention, range)
      .scrollIntoView()
      .run();
    // At once: the next letter would stand where the caret was before.
    editor.view.focus();
  }

  private async attempt(failure: string, work: () => Promise<void>): Promise<boolean> {
    this.store.setState({ busy: true });
    try {
      await work();
      return true;
    } catch (error) {
      this.tell(failure)(error);
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }

  private tell = (failure: string) => (error: unknown) =>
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
    // The framework tells of the focus in this way too: leaving the text behind an "@" is no wish to mention.
    if (!transaction.getMeta('focus') && !transaction.getMeta('blur')) this.refresh();
  };

  private onKey = (event: KeyboardEvent): void => {
    const { menu, activeIndex } = this.store.getState();
    const { items } = this.sources();
    const hasModifier = event.shiftKey || event.ctrlKey || event.altKey || event.metaKey;
    if (!menu || event.isComposing || hasModifier) return;
    const active = items[activeIndex];
    if (event.key === 'Escape') {
      this.close();
    } else if (event.key === 'ArrowDown' && active) {
      this.setActiveIndex((activeIndex + 1) % items.length);
    } else if (event.key === 'ArrowUp' && active) {
      this.setActiveIndex((activeIndex + items.length - 1) % items.length);
    } else if ((event.key === 'Enter' || event.key === 'Tab') && active) {
      void this.apply(active);
    } else {
      return;
    }
    // Neither the editor nor a layer around it takes the key as well.
    event.preventDefault();
    event.stopPropagation();
  };

  private onPress = ({ target }: PointerEvent): void => {
    const { menu } = this.store.getState();
    if (!menu || !(target instanceof Node) || this.scope.editor.view.dom.contains(target)) return;
    const element = target instanceof Element ? target : target.parentElement;
    if (!element?.closest('[data-entity-mention-menu]')) this.close();
  };

  /** The text moves under the menu. */
  private onMove = (): void => {
    const { menu } = this.store.getState();
    const place = menu && readMentionState(this.scope.editor);
    if (place && (place.top !== menu.top || place.left !== menu.left)) this.store.setState({ menu: place });
  };
}
