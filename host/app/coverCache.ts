import { BookCardCoverCache } from '../database/media/cardCoverCache';
import { onWorkspaceChange } from './appState';

/** The reduced cover images for the book cards of the open workspace. */
export const coverCache = new BookCardCoverCache();
onWorkspaceChange(() => coverCache.clear());
