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

/** null when nothing is being written. */
export const readDraft = (id: string): string | null => drafts.getState()[id] ?? null;

export function writeDraft(id: string, text: string | null): void {
  drafts.setState({ [id]: text });
  remember(
    KEY,
    JSON.stringify(drafts.getState(), (_, value) => value ?? undefined),
  );
}

/**
 * Words for something that isn't made or changed yet. They wait for their author while another page or tab is shown,
 * and for the next start.
 */
export const useDraft = (id: string) =>
  [useStore(drafts, () => readDraft(id)), (text: string | null): void => writeDraft(id, text)] as const;
