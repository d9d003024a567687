import { useEffect, useRef, useState } from 'react';

export interface Loaded<Value> {
  /** Undefined until the first response for the current key. */
  value: Value | undefined;
  isLoading: boolean;
  hasFailed: boolean;
  /** Loads again and keeps the current value meanwhile. Never rejects. */
  reload(): Promise<void>;
  /** Takes the new value that the host returned for a save. */
  replace(value: Value): void;
}

interface Held<Value> {
  key: string | null;
  value?: Value;
  hasFailed?: boolean;
}

/**
 * Loads data whenever `key`, e.g. a record's id, changes; nothing while it is null. Stale responses are ignored: one
 * record's links would otherwise appear under another. A change of `occasion` loads again too, and keeps the current
 * value meanwhile.
 */
export function useLoaded<Value>(
  key: string | null,
  load: () => Promise<Value>,
  occasion?: string,
): Loaded<Value> {
  const [held, setHeld] = useState<Held<Value>>({ key: null });
  const newest = useRef({ key, load, request: 0, answered: 0 });
  newest.current.key = key;
  newest.current.load = load;

  const actions = useRef({
    async reload() {
      const { key, load } = newest.current;
      if (key === null) return;
      const request = ++newest.current.request;
      const isWanted = () => newest.current.request === request && newest.current.key === key;
      try {
        const value = await load();
        if (isWanted()) setHeld({ key, value });
      } catch {
        if (isWanted())
          setHeld((held) => (held.key === key ? { ...held, hasFailed: true } : { key, hasFailed: true }));
      }
      newest.current.answered = request;
    },
    replace(value: Value) {
      setHeld({ key: newest.current.key, value });
      // A response that is still to come may lack this change, but contain others. So load again instead of using it.
      if (newest.current.answered < newest.current.request) void actions.reload();
    },
  }).current;

  useEffect(() => {
    void actions.reload();
    return () => {
      newest.current.request += 1;
    };
  }, [key, occasion, actions]);

  const isCurrent = key !== null && held.key === key;
  const hasFailed = isCurrent && held.hasFailed === true;
  return {
    value: isCurrent ? held.value : undefined,
    isLoading: key !== null && !hasFailed && (!isCurrent || held.value === undefined),
    hasFailed,
    ...actions,
  };
}
