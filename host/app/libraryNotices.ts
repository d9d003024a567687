import type { LibraryNotice } from '../../shared/records';
import { firstWindow } from './session';

/** The page may not be there yet, or show another workspace: it comes for them when it can tell the author. */
let waiting: LibraryNotice[] = [];
const told = new Set<string>();

/** Two computers that write in turn would bring the same notice with every save. */
export function tellAuthor(notice: LibraryNotice): void {
  const text = JSON.stringify(notice);
  if (told.has(text)) return;
  told.add(text);
  waiting.push(notice);
  firstWindow()?.send('lorewick:workspace:notice', null);
}

export function takeLibraryNotices(): LibraryNotice[] {
  const notices = waiting;
  waiting = [];
  return notices;
}
