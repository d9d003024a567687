import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { isEditorPopupTarget } from '../popup/popupOwners';

/**
 * Tracks whether the focus is in a field or in one of its popups. `onLeave` is called when the author focuses or clicks
 * something else: forms with autosave then save.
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
      // A click elsewhere also closes an open menu, which then returns the focus to the field. That doesn't count.
      onFocus: () => isPressedElsewhere.current || change(true),
      // After a click on something that can't be focused, such as a splitter, the author may go on typing in the field.
      onKeyDown: () => change(true),
      onBlur: ({ relatedTarget }: FocusEvent) => belongsHere(relatedTarget) || leave(),
    },
  };
}
