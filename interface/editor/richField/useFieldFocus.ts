import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { isEditorPopupTarget } from '../popup/popupOwners';

/**
 * Whether the author is in a field or in one of its popups. `onLeave` is called once, when focus or pointer go
 * elsewhere: that is when forms save themselves.
 */
export function useFieldFocus(onLeave: () => void) {
  const root = useRef<HTMLDivElement>(null);
  const isInside = useRef(false);
  const isPressedElsewhere = useRef(false);
  const [isFocused, setIsFocused] = useState(false);

  const change = (now: boolean) => {
    isInside.current = now;
    setIsFocused(now);
  };
  const belongsHere = (target: EventTarget | null) =>
    root.current !== null && isEditorPopupTarget(root.current, target);
  const leave = () => {
    if (!isInside.current) return;
    change(false);
    onLeave();
  };
  useEffect(() => {
    const onPress = ({ target }: PointerEvent) => {
      if (belongsHere(target)) return;
      isPressedElsewhere.current = true;
      setTimeout(() => {
        isPressedElsewhere.current = false;
      });
      leave();
    };
    document.addEventListener('pointerdown', onPress, true);
    return () => document.removeEventListener('pointerdown', onPress, true);
  });

  return {
    isFocused,
    root: {
      ref: root,
      // A menu that closes with a press elsewhere gives the focus back here on its way out.
      onFocus: () => isPressedElsewhere.current || change(true),
      // A press on what takes no focus, such as a splitter, leaves the caret here: the author may go on typing.
      onKeyDown: () => change(true),
      onBlur: ({ relatedTarget }: FocusEvent) => belongsHere(relatedTarget) || leave(),
    },
  };
}
