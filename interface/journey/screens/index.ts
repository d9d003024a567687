/** What the statistics page and the home page show of the author's journey. */
export { AuthorJourneyPanel } from './AuthorJourneyPanel';
export { JourneyMapAssistantPanel } from './JourneyMapAssistantPanel';
export { JourneyMapPanel } from './JourneyMapPanel';
export { LivingBookshelfPanel } from './LivingBookshelfPanel';
