import type { DocumentRecord } from '../../../shared/records';
import { keepNewer } from '../documentList';
import { withdrawQuestion } from '../questions';
import type { SessionState, SessionStore } from '../store';
import { heldForms } from '../unsavedWork';
import { getCurrentNavFrame } from './frames';

/** What the author has asked for. The answer may come seconds or minutes later. */
export interface Choice {
  /** The project that it was made in is the open one: only there do the answer's records and messages belong. */
  isHere(): boolean;
  /**
   * Since then the author has neither gone elsewhere, nor asked for something else, nor written, nor opened or changed
   * a form: whoever has stays where he is.
   */
  isLast(): boolean;
}

let choices = 0;
/** Which of them led to the page that is open. */
let arrival: number | null = null;
let openProject = '';

export function choose(): Choice {
  choices += 1;
  const choice = choices;
  const project = openProject;
  const givenUp = new Set(heldForms()); // by who leaves them: he was asked
  return {
    isHere: () => openProject === project,
    isLast: () => choices === choice && heldForms().every((form) => givenUp.has(form)),
  };
}

/** The whole list that an answer brought, also to whoever has moved on. */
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

/** Every move counts, however it was made. It also takes away the notice about a move that was not possible. */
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

/** What an author writes in. */
export const FIELDS = 'input, textarea, [contenteditable="true"]';

/**
 * For a view that comes late: whoever is in a field keeps the focus there. One that he was in before he went to this
 * page, such as the search, he has left.
 */
export const isInField = (): boolean =>
  choices !== arrival && document.activeElement?.matches(FIELDS) === true;

/**
 * Whoever writes, or goes into a text to do so, has chosen to stay there. In the page: what the host asks stands beside
 * its body. Answers how to stop.
 */
export function followWriting(): () => void {
  const listening = new AbortController();
  const follow = (event: Event) => {
    const isWriting = ['input', 'paste', 'drop'].includes(event.type);
    const isGoing = event.type === 'pointerdown' || (event instanceof KeyboardEvent && event.key === 'Tab');
    if (isWriting || (isGoing && event.target instanceof Element && event.target.closest(FIELDS))) choose();
  };
  // The key is let go in the field that it led to.
  for (const event of ['pointerdown', 'keyup', 'input', 'paste', 'drop'])
    document.body.addEventListener(event, follow, { capture: true, signal: listening.signal });
  return () => listening.abort();
}
