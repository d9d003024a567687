import { BookCardCoverCache } from '../database/media/cardCoverCache';
import { onWorkspaceChange } from './session';

/** The small covers on the cards of the open workspace's books. */
export const coverCache = new BookCardCoverCache();
onWorkspaceChange(() => coverCache.clear());
