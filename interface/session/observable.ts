import { useEffect, useLayoutEffect, useReducer, useRef, useSyncExternalStore } from 'react';

/** State outside React: after an `await`, an operation reads the current value, not that of the last render. */
export interface Store<State> {
  getState(): State;
  setState(change: Partial<State> | ((state: State) => Partial<State>)): void;
  subscribe(listener: () => void): () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    getState: () => state,
    setState(change) {
      const changed = typeof change === 'function' ? change(state) : change;
      const keys = Object.keys(changed) as (keyof State)[];
      if (keys.every((key) => Object.is(state[key], changed[key]))) return;
      state = { ...state, ...changed };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** A selection of the store's state. Rerenders when it changes; plain objects are compared field by field. */
export function useStore<State, Selected>(store: Store<State>, select: (state: State) => Selected): Selected {
  useEarlyChanges(store);
  const last = useRef<{ value: Selected } | null>(null);
  return useSyncExternalStore(store.subscribe, () => {
    const value = select(store.getState());
    if (last.current && sameFields(last.current.value, value)) return last.current.value;
    last.current = { value };
    return value;
  });
}

/**
 * `useSyncExternalStore` subscribes in a passive effect, on a busy machine half a second after the view is shown, and
 * letters typed into a controlled field until then would be reset. This subscribes earlier, in a layout effect.
 */
function useEarlyChanges<State>(store: Store<State>): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const stop = useRef(() => {});
  useLayoutEffect(() => {
    stop.current = store.subscribe(redraw);
    return stop.current;
  }, [store]);
  useEffect(() => void stop.current(), [store]);
}

function sameFields(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true;
  if (!isPlainObject(left) || !isPlainObject(right)) return false;
  const keys = Object.keys(left);
  return keys.length === Object.keys(right).length && keys.every((key) => Object.is(left[key], right[key]));
}

function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}
