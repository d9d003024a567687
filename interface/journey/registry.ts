/** Where the rest of the application finds the journey. */
import { journeyWidgets } from '../books/home/journeyWidgets';
import { authorJourney } from '../editor/saving/authorJourney';
import { createWritingSession } from './history';
import { LiveJourney, unlessStorageIsFull } from './liveJourney';
import { HomeRankCard } from './screens/JourneyRankCard';
import { openStatsJourneyTab } from './statsTab';

journeyWidgets.createWritingSession = createWritingSession;
journeyWidgets.openStatsJourneyTab = openStatsJourneyTab;
journeyWidgets.RankCard = HomeRankCard;

let open: LiveJourney | null = null;

/** A save can end after its workspace was left: its words still belong to that one. */
authorJourney.notifyDocumentWordsSaved = (documentId, wordCount, workspaceKey) => {
  const journey = open?.workspaceKey === workspaceKey ? open : new LiveJourney(workspaceKey);
  journey?.creditSave(documentId, wordCount);
};

authorJourney.recordWritingMinutes = (workspaceKey, minutes) => {
  unlessStorageIsFull(() => createWritingSession(workspaceKey).recordWritingMinutes(minutes));
};

/** Answers how to leave. */
export function registerJourney(journey: LiveJourney): () => void {
  open = journey;
  return () => {
    if (open === journey) open = null;
  };
}
