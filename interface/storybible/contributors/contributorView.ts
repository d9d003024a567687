type ContributorView = 'grid' | 'list';

const KEY = 'lorewick.authors.view-mode';

export function loadView(): ContributorView {
  try {
    return localStorage.getItem(KEY) === 'list' ? 'list' : 'grid';
  } catch {
    return 'grid';
  }
}

export function storeView(view: ContributorView): void {
  try {
    localStorage.setItem(KEY, view);
  } catch {
    // The view holds until the page is left.
  }
}
