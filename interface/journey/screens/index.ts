/** The views of the author's journey that the statistics page and the assistant panel show. */
export { AuthorJourneyPanel } from './AuthorJourneyPanel';
export { JourneyMapAssistantPanel } from './JourneyMapAssistantPanel';
export { JourneyMapPanel } from './JourneyMapPanel';
export { LivingBookshelfPanel } from './LivingBookshelfPanel';
