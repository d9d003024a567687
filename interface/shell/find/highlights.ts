const FIND_ALL = 'lorewick-find-all';
const FIND_ACTIVE = 'lorewick-find-active';

export type FindHighlights = ReturnType<typeof createFindHighlights>;

/** Highlights matches with the browser's `Highlight` API, which doesn't change the editor's DOM. */
export function createFindHighlights() {
  if (typeof Highlight === 'undefined' || !CSS.highlights) throw new Error('Find highlights unavailable');
  let matches: readonly AbstractRange[] = [];
  const active = new Highlight();
  active.priority = 1;
  const activate = (index: number) => {
    active.clear();
    const match = matches[index];
    if (match) active.add(match);
  };
  return {
    replace(ranges: readonly AbstractRange[]) {
      matches = ranges;
      const all = new Highlight();
      // Not as arguments of `new Highlight`: a hundred thousand of them would overflow the stack.
      for (const range of ranges) all.add(range);
      CSS.highlights.set(FIND_ALL, all);
      CSS.highlights.set(FIND_ACTIVE, active);
      activate(0);
    },
    activate,
    clear() {
      matches = [];
      active.clear();
      CSS.highlights.delete(FIND_ALL);
      CSS.highlights.delete(FIND_ACTIVE);
    },
  };
}
