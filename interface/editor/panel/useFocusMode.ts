import type { Editor } from '@tiptap/core';
import { useEffect, useRef, useState } from 'react';
import { pressedLetter } from '../../shell/shortcuts';
import { useEscape } from '../../ui';

const isFocusShortcut = (event: KeyboardEvent): boolean =>
  (event.ctrlKey || event.metaKey) && event.shiftKey && !event.altKey && pressedLetter(event) === 'f';

/** Writing and nothing else. `onChange` hears of it, and that it is over when the editor goes. */
export function useFocusMode(
  editor: Editor | null,
  hasDocument: boolean,
  onChange: (isOn: boolean) => void,
): [isOn: boolean, toggle: () => void] {
  const [isWanted, setIsWanted] = useState(false);
  // Without a document there would be nothing on the screen that leads anywhere.
  const isOn = isWanted && hasDocument;
  const toggle = () => {
    setIsWanted(!isOn);
    if (document.activeElement === document.body) editor?.view.focus();
  };
  const latest = useRef({ editor, isOn, toggle, onChange });
  latest.current = { editor, isOn, toggle, onChange };

  useEffect(() => latest.current.onChange(isOn), [isOn]);
  useEffect(() => () => latest.current.onChange(false), []);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isFocusShortcut(event)) return;
      event.preventDefault();
      const { isOn: wasOn, toggle: change } = latest.current;
      change();
      if (wasOn) return;
      requestAnimationFrame(() => {
        const { editor: text } = latest.current;
        // Whoever is writing goes on where he is.
        if (!text?.isFocused) text?.commands.focus('end');
      });
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
  useEscape(() => {
    // Some layers take Escape only while they have the focus.
    if (!document.querySelector('[role="dialog"], [role="menu"], [role="listbox"]')) setIsWanted(false);
  }, isOn);
  return [isOn, toggle];
}
