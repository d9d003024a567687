import { useCallback, useLayoutEffect, useRef } from 'react';
import { isInField } from '../../session/navigation/lastChoice';

/**
 * Restores a list's scroll position and focus when the author returns to it from one of its records. If that record was
 * deleted, its neighbour gets the focus.
 */
export function useScrollRestoration(selectedId: string | null) {
  const list = useRef<HTMLDivElement>(null);
  /** The scroll position, and the controls to focus: the first one that still exists gets the focus. */
  const saved = useRef({ top: 0, controls: [] as (HTMLElement | null | undefined)[] });
  const wasHidden = useRef(false);
  const page = () => list.current?.closest('main');

  useLayoutEffect(() => {
    const { top, controls } = saved.current;
    const isHidden = selectedId !== null;
    if (isHidden) page()?.scrollTo(0, 0);
    else if (wasHidden.current) {
      page()?.scrollTo(0, top);
      if (!isInField()) controls.find((control) => control?.isConnected)?.focus({ preventScroll: true });
    }
    wasHidden.current = isHidden;
  }, [selectedId]);

  return {
    list,
    /** Call it before a record replaces the list: saves scroll position and focus. */
    save: useCallback(() => {
      // If the author goes from one record to another, the list is hidden: keeps the position saved before.
      if (wasHidden.current) return;
      const focused = document.activeElement as HTMLElement;
      const all = [...(list.current?.querySelectorAll<HTMLElement>('button') ?? [])];
      const at = all.indexOf(focused);
      const others = at < 0 ? [] : [...all.slice(at + 1), ...all.slice(0, at).reverse()];
      saved.current = { top: page()?.scrollTop ?? 0, controls: [focused, ...others] };
    }, []),
    /** Makes the author return to the top of the list, with the focus on the control that matches `selector`. */
    returnTo: (selector: string) => {
      saved.current = { top: 0, controls: [list.current?.querySelector<HTMLElement>(selector)] };
    },
  };
}
