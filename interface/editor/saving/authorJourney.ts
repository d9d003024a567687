/** The author journey puts itself here to hear what was written; without it nothing is credited. */
export const authorJourney: {
  notifyDocumentWordsSaved?(documentId: string, wordCount: number, databasePath: string | null): void;
  recordWritingMinutes?(databasePath: string, minutes: number): void;
} = {};
