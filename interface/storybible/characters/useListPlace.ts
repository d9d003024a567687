import { useCallback, useLayoutEffect, useRef } from 'react';
import { isInField } from '../../session/navigation/lastChoice';

/**
 * Keeps where a list was scrolled to and what had the focus, while the page shows one of its records. When that record is
 * deleted there, its neighbour gets the focus.
 */
export function useListPlace(selectedId: string | null) {
  const list = useRef<HTMLDivElement>(null);
  /** The nearest control first. */
  const left = useRef({ top: 0, controls: [] as (HTMLElement | null | undefined)[] });
  const wasLeft = useRef(false);
  const page = () => list.current?.closest('main');

  useLayoutEffect(() => {
    const { top, controls } = left.current;
    const isLeft = selectedId !== null;
    if (isLeft) page()?.scrollTo(0, 0);
    else if (wasLeft.current) {
      page()?.scrollTo(0, top);
      if (!isInField()) controls.find((control) => control?.isConnected)?.focus({ preventScroll: true });
    }
    wasLeft.current = isLeft;
  }, [selectedId]);

  return {
    list,
    /** Before the list gives way to a record. */
    leave: useCallback(() => {
      // From one record to the next it is hidden already.
      if (wasLeft.current) return;
      const focused = document.activeElement as HTMLElement;
      const all = [...(list.current?.querySelectorAll<HTMLElement>('button') ?? [])];
      const at = all.indexOf(focused);
      const others = at < 0 ? [] : [...all.slice(at + 1), ...all.slice(0, at).reverse()];
      left.current = { top: page()?.scrollTop ?? 0, controls: [focused, ...others] };
    }, []),
    /** To another control than the one that the author came from, at the top of the list. */
    returnTo: (selector: string) => {
      left.current = { top: 0, controls: [list.current?.querySelector<HTMLElement>(selector)] };
    },
  };
}
