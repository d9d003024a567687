import { createStore, useStore } from './observable';

const store = createStore({ changes: 0 });

/** Sends a change of the contributors or their credits. Whoever shows their names learns of it, wherever it was made. */
export async function changeCredits<Answer>(change: Promise<Answer>): Promise<Answer> {
  try {
    return await change;
  } finally {
    store.setState(({ changes }) => ({ changes: changes + 1 }));
  }
}

/** Another number after every change. */
export const useCreditChanges = (): number => useStore(store, ({ changes }) => changes);
