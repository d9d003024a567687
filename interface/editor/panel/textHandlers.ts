import type { EditorProps } from '@tiptap/pm/view';
import { followMention } from '../mentions/activation';
import { openEditorLink } from '../openEditorLink';

export interface TextLinks {
  /** Null while entity links are switched off: mentions are then ordinary words. */
  openEntity(): ((entityType: string, entityId: string) => void) | null;
  onLinkFailed(): void;
}

/** ProseMirror's handlers for the keys and clicks that open a mention or a link. */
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

/** Opens a link that was clicked with Ctrl or Cmd. A click without them only places the caret. */
export function followLink(event: MouseEvent, onFailed: () => void): boolean {
  const target = event.target instanceof Text ? event.target.parentElement : event.target;
  const link = target instanceof Element ? target.closest('a[href]') : null;
  if (!link || !(event.ctrlKey || event.metaKey)) return false;
  event.preventDefault();
  void openEditorLink(link.getAttribute('href') ?? '').then((isOpened) => isOpened || onFailed());
  return true;
}
