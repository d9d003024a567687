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
authorJourney.notifyDocumentWordsSaved = (documentId, wordCount, databasePath) => {
  const journey = open?.databasePath === databasePath ? open : new LiveJourney(databasePath);
  journey?.creditSave(documentId, wordCount);
};

authorJourney.recordWritingMinutes = (databasePath, minutes) => {
  unlessStorageIsFull(() => createWritingSession(databasePath).recordWritingMinutes(minutes));
};

/** Answers how to leave. */
export function registerJourney(journey: LiveJourney): () => void {
  open = journey;
  return () => {
    if (open === journey) open = null;
  };
}
