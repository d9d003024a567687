import type { ContentView } from '../../ui/ContentViewToggle';

const RESEARCH_VIEW_KEY = 'lorewick.research.view-mode';

export function initialResearchView(): ContentView {
  try {
    return localStorage.getItem(RESEARCH_VIEW_KEY) === 'grid' ? 'grid' : 'list';
  } catch {
    return 'list';
  }
}

export function storeResearchView(view: ContentView): void {
  try {
    localStorage.setItem(RESEARCH_VIEW_KEY, view);
  } catch {
    // The view holds until the page is left.
  }
}
