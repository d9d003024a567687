/** Callbacks for saved words and writing time. `interface/journey` sets them, because the editor may not import it. */
export const authorJourney: {
  notifyDocumentWordsSaved?(documentId: string, wordCount: number, databasePath: string | null): void;
  recordWritingMinutes?(databasePath: string, minutes: number): void;
} = {};
