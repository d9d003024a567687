import type { ComponentType } from 'react';

export interface WritingFigures {
  getWordsWrittenToday(): number;
  /** Days in a row with words, today included. */
  getWritingStreakFromSession(): number;
  /** The last seven days, today last. */
  getSevenDayWordMomentum(dateLocale: string): { dayKey: string; label: string; count: number }[];
}

/** The author journey puts itself here; what needs it on the home page is left out until then. */
export const journeyWidgets: {
  createWritingSession?(databasePath: string | null): WritingFigures;
  RankCard?: ComponentType<{ onOpenMap(): void; onViewJourney(): void }>;
  openStatsJourneyTab?(tab: 'stats' | 'journey' | 'map'): void;
} = {};
