/** Hears what the editor saved and how long it was written. */
import { authorJourney } from '../editor/saving/authorJourney';
import { createWritingSession } from './history';
import { LiveJourney, unlessStorageIsFull } from './liveJourney';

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
