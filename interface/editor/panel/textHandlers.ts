import type { EditorProps } from '@tiptap/pm/view';
import { followMention } from '../mentions/activation';
import { openEditorLink } from '../openEditorLink';

export interface TextLinks {
  /** Null while entity links are switched off: mentions are then ordinary words. */
  openEntity(): ((entityType: string, entityId: string) => void) | null;
  onLinkFailed(): void;
}

/** Where the keys and clicks in a text lead that are no writing. The tools around it add handlers of their own. */
export function createTextHandlers({ openEntity, onLinkFailed }: TextLinks): EditorProps {
  const follow = (event: MouseEvent | KeyboardEvent) => {
    const open = openEntity();
    return open !== null && followMention(event, open);
  };
  return {
    handleKeyDown: (_, event) => follow(event),
    handleClick: (_, __, event) => follow(event) || followLink(event, onLinkFailed),
  };
}

/** Without Ctrl or Cmd a click on a link only places the caret. */
export function followLink(event: MouseEvent, onFailed: () => void): boolean {
  const target = event.target instanceof Text ? event.target.parentElement : event.target;
  const link = target instanceof Element ? target.closest('a[href]') : null;
  if (!link || !(event.ctrlKey || event.metaKey)) return false;
  event.preventDefault();
  void openEditorLink(link.getAttribute('href') ?? '').then((isOpened) => isOpened || onFailed());
  return true;
}
