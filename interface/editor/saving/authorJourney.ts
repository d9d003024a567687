/** The author journey puts itself here to hear what was written; without it nothing is credited. */
export const authorJourney: {
  notifyDocumentWordsSaved?(documentId: string, wordCount: number, workspaceKey: string | null): void;
  recordWritingMinutes?(workspaceKey: string, minutes: number): void;
} = {};
