import { type RefObject, useLayoutEffect, useRef } from 'react';

/** For the head of a record beside its list: who chooses another one far down the page begins at its name. */
export function useShownFromTop(recordId: string): RefObject<HTMLElement | null> {
  const head = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const page = head.current?.closest('main');
    if (!head.current || !page) return;
    const isAbove = head.current.getBoundingClientRect().top < page.getBoundingClientRect().top;
    if (isAbove) head.current.scrollIntoView();
  }, [recordId]);
  return head;
}
