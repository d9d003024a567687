import { useEffect, useRef, useState } from 'react';

export interface Loaded<Value> {
  /** undefined until the first answer for the present key. */
  value: Value | undefined;
  isLoading: boolean;
  hasFailed: boolean;
  /** Asks again, and keeps the present value until the answer is there. Never rejects. */
  reload(): Promise<void>;
  /** Takes the list that a save answered with. */
  replace(value: Value): void;
}

interface Held<Value> {
  key: string | null;
  value?: Value;
  hasFailed?: boolean;
}

/**
 * Loads what `key` names (the project, the record ...) whenever the key changes, and nothing while it is null. An
 * answer that comes after the key changed, or after a newer request, is dropped: one record's links would otherwise
 * stand under another. A change of `occasion` asks again too, and keeps the present value meanwhile.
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
      // The answer under way would bring back the older value, yet may hold what others have changed.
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
