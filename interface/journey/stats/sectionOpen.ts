/** Which sections of the statistics the author has opened or closed, for all workspaces alike. */
const STORAGE_KEY = 'lorewick.stats-journey.section-open';

function readAll(): Record<string, boolean> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) || '{}');
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {};
    return Object.fromEntries(Object.entries(stored).filter(([, isOpen]) => typeof isOpen === 'boolean'));
  } catch {
    return {};
  }
}

export const readStatsSectionOpen = (sectionId: string, fallback = true): boolean =>
  readAll()[sectionId] ?? fallback;

export function writeStatsSectionOpen(sectionId: string, isOpen: boolean): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...readAll(), [sectionId]: isOpen }));
  } catch {
    // The storage is full. The section still opens or closes, but this isn't remembered.
  }
}
