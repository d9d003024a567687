import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Scrolls back up to the record's heading when the author selects another record far down the page. */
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
