import type { KeyboardEvent } from 'react';
import { createStore, useStore } from '../../session/observable';

/** By comment, and for a new one by its document: null when nothing is being written. */
const drafts = createStore<Record<string, string | null>>({});

/** Words that are not stored yet. They wait while another chapter or another tab is shown. */
export const useCommentDraft = (id: string) =>
  [
    useStore(drafts, (all) => all[id] ?? null),
    (body: string | null): void => drafts.setState({ [id]: body }),
  ] as const;

/** For the element around the words: Escape closes it only from inside, and only while no words would be lost. */
export const closeOnEscape = (close: () => void, isFilled: boolean) => (event: KeyboardEvent) => {
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
  event.preventDefault();
  if (!isFilled) close();
};
