/** What the statistics page and the home page show of the author's journey. */
export { AuthorJourneyPanel, type AuthorJourneyPanelProperties } from './AuthorJourneyPanel';
export { JourneyMapPanel } from './JourneyMapPanel';
export { LivingBookshelfPanel } from './LivingBookshelfPanel';
