import { expect } from 'vitest';
import { everyRow, test, underOldIds } from './testWorkspaces';

test('every row, text, picture, comment, tag and link comes back as it was', async ({ ws, portable }) => {
  const root = await portable.exportTo();
  const imported = await portable.importFrom(root);
  const [before, after] = [everyRow(ws), underOldIds(imported, root)];
  expect(Object.values(before).every((rows) => rows.length > 0)).toBe(true);
  for (const table of Object.keys(before)) expect.soft(after[table], table).toEqual(before[table]);
  const { enabledPluginIds } = imported.getPluginPreferences();
  expect(enabledPluginIds).toEqual(
    expect.arrayContaining(['feature:manuscripts', 'feature:newsletter-issues', 'media']),
  );
  expect(enabledPluginIds).not.toContain('feature:blog-posts');
});
