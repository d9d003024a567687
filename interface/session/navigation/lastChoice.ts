import type { DocumentRecord } from '../../../shared/records';
import { keepNewer } from '../documentList';
import { withdrawQuestion } from '../questions';
import type { SessionState, SessionStore } from '../store';
import { openForms } from '../unsavedWork';
import { getCurrentNavFrame } from './frames';

/** An action of the author, e.g. opening a page, whose response may take seconds or minutes. */
export interface Choice {
  /** Whether the project is still open: otherwise the response's records and messages must not be shown. */
  isHere(): boolean;
  /**
   * Whether the response may navigate or take the focus: since the action the author has neither navigated, nor started
   * another action, nor typed, nor opened or changed a form.
   */
  isLast(): boolean;
}

let choices = 0;
/** The number of the action that opened the current page. */
let arrival: number | null = null;
let openProject = '';

/** Registers an action of the author: the earlier ones are no longer the last. */
export function choose(): Choice {
  choices += 1;
  const choice = choices;
  const project = openProject;
  const givenUp = new Set(openForms()); // only forms that open later count as a newer action
  return {
    isHere: () => openProject === project,
    isLast: () => choices === choice && openForms().every((form) => givenUp.has(form)),
  };
}

/** Stores the documents of a response, even if the author has moved on within the project. */
export function takeDocuments(
  { store }: { store: SessionStore },
  choice: Choice,
  documents: DocumentRecord[] = [],
): void {
  if (documents.length > 0 && choice.isHere())
    store.setState((state) => ({ documents: keepNewer(state.documents, documents) }));
}

const projectOf = ({ databasePath, project }: SessionState): string =>
  JSON.stringify([databasePath, project?.id]);

/** Counts navigation as an action. It also cancels a confirmation dialog, and hides the notice about a failed link. */
export function followMoves(store: SessionStore): void {
  const placeNow = () => JSON.stringify([openProject, getCurrentNavFrame(store.getState())]);
  let last = placeNow();
  store.subscribe(() => {
    openProject = projectOf(store.getState());
    const place = placeNow();
    if (place === last) return;
    last = place;
    choose();
    arrival = choices;
    withdrawQuestion();
    store.setState({ navigationNotice: null });
  });
}

/** The selector of everything that an author can type in. */
export const FIELDS = 'input, textarea, [contenteditable="true"]';

/**
 * Whether the author is in a field, so that a view that loads late must not take the focus. A field that he was in
 * before he opened this page, such as the search, doesn't count.
 */
export const isInField = (): boolean =>
  choices !== arrival && document.activeElement?.matches(FIELDS) === true;

/**
 * Counts typing, and clicking or tabbing into a field, as an action. It listens on `body`, since the host's dialogs lie
 * outside of it and don't count. Returns how to stop.
 */
export function followWriting(): () => void {
  const listening = new AbortController();
  const follow = (event: Event) => {
    const isWriting = ['input', 'paste', 'drop'].includes(event.type);
    const isGoing = event.type === 'pointerdown' || (event instanceof KeyboardEvent && event.key === 'Tab');
    if (isWriting || (isGoing && event.target instanceof Element && event.target.closest(FIELDS))) choose();
  };
  // `keyup`, because after the Tab key its target is the field that got the focus.
  for (const event of ['pointerdown', 'keyup', 'input', 'paste', 'drop'])
    document.body.addEventListener(event, follow, { capture: true, signal: listening.signal });
  return () => listening.abort();
}
