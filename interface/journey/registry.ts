/** Passes saved word counts and writing minutes from the editor to the journey of their workspace. */
import { authorJourney } from '../editor/saving/authorJourney';
import { createWritingSession } from './history';
import { LiveJourney, unlessStorageIsFull } from './liveJourney';

let open: LiveJourney | null = null;

/** A save can finish after another workspace was opened. Its words are still credited to the previous workspace. */
authorJourney.notifyDocumentWordsSaved = (documentId, wordCount, databasePath) => {
  const journey = open?.databasePath === databasePath ? open : new LiveJourney(databasePath);
  journey?.creditSave(documentId, wordCount);
};

authorJourney.recordWritingMinutes = (databasePath, minutes) => {
  unlessStorageIsFull(() => createWritingSession(databasePath).recordWritingMinutes(minutes));
};

/** Sets the journey of the open workspace, and returns a function that unsets it. */
export function registerJourney(journey: LiveJourney): () => void {
  open = journey;
  return () => {
    if (open === journey) open = null;
  };
}
