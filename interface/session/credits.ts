import { createStore, useStore } from './observable';

const store = createStore({ changes: 0 });

/** Pass it a request that changes contributors or their credits: views that show their names then reload. */
export async function changeCredits<Answer>(change: Promise<Answer>): Promise<Answer> {
  try {
    return await change;
  } finally {
    store.setState(({ changes }) => ({ changes: changes + 1 }));
  }
}

/** The number of changes so far: a dependency for effects that load contributors. */
export const useCreditChanges = (): number => useStore(store, ({ changes }) => changes);
