import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { isEditorPopupTarget } from '../popup/popupOwners';

/**
 * Whether the author is in a field or in one of its popups. `onLeave` is called once, when focus or pointer go
 * elsewhere: that is when forms save themselves.
 */
export function useFieldFocus(onLeave: () => void) {
  const root = useRef<HTMLDivElement>(null);
  const isInside = useRef(false);
  const [isFocused, setIsFocused] = useState(false);

  const enter = () => {
    isInside.current = true;
    setIsFocused(true);
  };
  const leaveFor = (target: EventTarget | null) => {
    if (!isInside.current || (root.current && isEditorPopupTarget(root.current, target))) return;
    isInside.current = false;
    setIsFocused(false);
    onLeave();
  };
  useEffect(() => {
    const onPress = (event: PointerEvent) => leaveFor(event.target);
    document.addEventListener('pointerdown', onPress, true);
    return () => document.removeEventListener('pointerdown', onPress, true);
  });

  return {
    isFocused,
    root: {
      ref: root,
      onFocus: enter,
      // A press on what takes no focus, such as a splitter, leaves the caret here: the author may go on typing.
      onKeyDown: enter,
      onBlur: (event: FocusEvent) => leaveFor(event.relatedTarget),
    },
  };
}
