import { useCallback, useLayoutEffect, useRef } from 'react';
import { isInField } from '../../session/navigation/lastChoice';

/** Keeps where a list was scrolled to and what had the focus, while the page shows one of its records. */
export function useListPlace(selectedId: string | null) {
  const list = useRef<HTMLDivElement>(null);
  const left = useRef({ top: 0, focus: null as Element | null });
  const wasLeft = useRef(false);
  const page = () => list.current?.closest('main');

  useLayoutEffect(() => {
    const { top, focus } = left.current;
    const isLeft = selectedId !== null;
    if (isLeft) page()?.scrollTo(0, 0);
    else if (wasLeft.current) {
      page()?.scrollTo(0, top);
      if (focus instanceof HTMLElement && focus.isConnected && !isInField())
        focus.focus({ preventScroll: true });
    }
    wasLeft.current = isLeft;
  }, [selectedId]);

  return {
    list,
    /** Before the list gives way to a record. */
    leave: useCallback(() => {
      // From one record to the next it is hidden already.
      if (wasLeft.current) return;
      left.current = { top: page()?.scrollTop ?? 0, focus: document.activeElement };
    }, []),
    /** To another control than the one that the author came from, at the top of the list. */
    returnTo: (selector: string) => {
      left.current = { top: 0, focus: list.current?.querySelector(selector) ?? null };
    },
  };
}
