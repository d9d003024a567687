export const CHARACTER_VIEWS = ['list', 'grid', 'portrait'] as const;
export type CharacterView = (typeof CHARACTER_VIEWS)[number];

const KEY = 'lorewick.characters.view-mode';

export function loadCharacterView(): CharacterView {
  try {
    const stored = localStorage.getItem(KEY);
    return CHARACTER_VIEWS.find((view) => view === stored) ?? 'grid';
  } catch {
    return 'grid';
  }
}

export function storeCharacterView(view: CharacterView): void {
  try {
    localStorage.setItem(KEY, view);
  } catch {
    // The view holds until the page is left.
  }
}
