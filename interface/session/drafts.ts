import { createStore, useStore } from './observable';
import { readRemembered, remember } from './remembered';

const KEY = 'lorewick-drafts';

function readStored(): Record<string, string | null> {
  try {
    return { ...JSON.parse(readRemembered(KEY) ?? '{}') };
  } catch {
    return {};
  }
}

const drafts = createStore(readStored());

/** The draft's text; null if there is no draft. */
export const readDraft = (id: string): string | null => drafts.getState()[id] ?? null;

export function writeDraft(id: string, text: string | null): void {
  drafts.setState({ [id]: text });
  remember(
    KEY,
    JSON.stringify(drafts.getState(), (_, value) => value ?? undefined),
  );
}

/**
 * A draft of a comment, note or other text that isn't submitted yet. It is kept in local storage while another page is
 * shown, and across restarts.
 */
export const useDraft = (id: string) =>
  [useStore(drafts, () => readDraft(id)), (text: string | null): void => writeDraft(id, text)] as const;
