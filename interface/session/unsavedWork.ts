/** The one list of everything that an author would lose. Whoever moves, closes or copies asks it. */
import { useLayoutEffect, useRef } from 'react';
import type { DeletionGuard } from './pageHooks';

/** A text that isn't stored yet: what a message calls it, and where it leads. */
export interface UnsavedText {
  type: 'document' | 'timeline_event' | 'organization' | 'secret';
  id: string;
  label: string;
}

/** A form, a text or a dialog while it is open, and longer when it couldn't be saved. */
export interface UnsavedWork {
  isUnsaved(): boolean;

  // What saves itself has these.
  /** Ends when everything unsaved has been tried. */
  save?(): Promise<unknown>;
  /** What is unsaved of it, by name. */
  texts?(): readonly UnsavedText[];
  /** It saves in every pause of the author. The others are saved here, every ten seconds. */
  hasOwnPace?: true;
  /** The page goes: requests leave within this call, because nothing runs after it. `save` does so unless given. */
  saveAtOnce?(): void;
  /** The text of the document being written. */
  html?(): string | null;
  /** Holds back every save of a document until its deletion is decided. */
  prepareDelete?(documentId: string): Promise<DeletionGuard>;
}

const SAVED_AT_THE_LATEST_MS = 10_000;

const entered = new Set<{ readonly current: UnsavedWork }>();
const works = (): UnsavedWork[] => [...entered].map(({ current }) => current);
const saving = (): UnsavedWork[] => works().filter(({ save }) => save);
const unsavedTexts = (): UnsavedText[] =>
  saving().flatMap((work) => (work.isUnsaved() && work.texts?.()) || []);

/** Whether something that saves itself isn't stored yet, of one document or of all. */
export const hasUnsavedText = (documentId?: string): boolean =>
  documentId === undefined
    ? saving().some((work) => work.isUnsaved())
    : unsavedTexts().some(({ type, id }) => type === 'document' && id === documentId);

/** Ends when everything unsaved has been tried; never rejects. */
export async function saveTexts(): Promise<void> {
  await Promise.allSettled(saving().map((work) => work.save?.()));
}

let tellNotSaved: (texts: readonly UnsavedText[]) => void = () => {};
/** `tell` hears what could not be saved whenever everything should have been. */
export function onNotSaved(tell: typeof tellNotSaved): void {
  tellNotSaved = tell;
}

/** Before what needs everything saved. Answers whether it is; else the author reads what isn't. */
export async function saveEverything(): Promise<boolean> {
  await saveTexts();
  const left = unsavedTexts();
  if (left.length > 0) tellNotSaved(left);
  return !hasUnsavedText();
}

/** They are on the window while there is anybody to ask. */
const hooks = {
  async __lorewickFlushPendingSave() {
    await saveEverything();
  },
  __lorewickHasPendingSave: () => hasUnsavedText(),
  __lorewickSerializeEditorHtml() {
    for (const work of works()) {
      const html = work.html?.();
      if (typeof html === 'string') return html;
    }
    return null;
  },
  async __lorewickPrepareDocumentDelete(documentId: string): Promise<DeletionGuard> {
    const guards = await Promise.all(works().map((work) => work.prepareDelete?.(documentId)));
    const decide = (decision: keyof DeletionGuard) => () => {
      for (const guard of guards) guard?.[decision]();
    };
    return { commit: decide('commit'), rollback: decide('rollback') };
  },
} satisfies Partial<Window>;

function saveBeforeUnload(): void {
  void saveTexts();
}

function saveAtOnce(): void {
  for (const work of saving())
    if (work.saveAtOnce) work.saveAtOnce();
    else if (work.isUnsaved()) work.save?.().catch(() => {});
}

let clock: ReturnType<typeof setInterval> | undefined;
function saveInTime(): void {
  for (const work of saving()) if (!work.hasOwnPace && work.isUnsaved()) work.save?.().catch(() => {});
}

function enter(work: { readonly current: UnsavedWork }): () => void {
  if (entered.size === 0) {
    addEventListener('beforeunload', saveBeforeUnload);
    addEventListener('pagehide', saveAtOnce);
    clock = setInterval(saveInTime, SAVED_AT_THE_LATEST_MS);
  }
  entered.add(work);
  Object.assign(window, hooks);
  return () => {
    entered.delete(work);
    if (entered.size > 0) return;
    removeEventListener('beforeunload', saveBeforeUnload);
    removeEventListener('pagehide', saveAtOnce);
    clearInterval(clock);
    for (const name of Object.keys(hooks) as (keyof typeof hooks)[]) delete window[name];
  };
}

/** For what outlives its view. Answers how to leave the list: what is unsaved then is lost. */
export const enterUnsavedWork = (work: UnsavedWork): (() => void) => enter({ current: work });

/** For everything else: a view's work is in the list while it is shown. What saves itself is saved when it goes. */
export function useUnsavedWork(work: UnsavedWork): void {
  const latest = useRef(work);
  useLayoutEffect(() => {
    latest.current = work;
  });
  useLayoutEffect(() => {
    const leave = enter(latest);
    return () => {
      leave();
      const { current } = latest;
      if (current.isUnsaved()) current.save?.().catch(() => {});
    };
  }, []);
}
