import { expect } from 'vitest';
import { test } from './testWorkspace';

test('A view preference that is left out stays, null clears it, a wrong one changes nothing', async ({
  ws,
}) => {
  const navLayout = [{ key: 'notes', children: [] }];
  await ws.saveWorkspacePreferences({ navLayout, navOrderMode: 'custom', navExpandedKeys: ['notes'] });
  await ws.saveWorkspacePreferences({ navOrderMode: null, theme: 'dark', locale: 'el' });
  const saved = { navLayout, navOrderMode: null, navExpandedKeys: ['notes'], theme: 'dark', locale: 'el' };
  expect(ws.getWorkspacePreferences()).toEqual(saved);

  const wrong = { navLayout: null, navOrderMode: 'random' as 'custom' };
  await expect(ws.saveWorkspacePreferences(wrong)).rejects.toThrow('Invalid navigation order mode.');
  expect(await ws.saveWorkspacePreferences({})).toEqual(saved);
});

test('Custom fields are kept for each project', async ({ ws }) => {
  const field = { id: 'a', label: 'Boat', appliesTo: 'both' } as const;
  await ws.saveWorkspacePreferences({ customFields: { one: [field], other: [field] } });
  await ws.saveWorkspacePreferences({ customFields: { one: [] } });
  expect(ws.getWorkspacePreferences().customFields).toEqual({ one: [], other: [field] });
});

test('Unreadable view preferences read as none', async ({ ws }) => {
  await ws.setWorkspaceSetting('nav_layout', '{"key":"notes"}');
  await ws.setWorkspaceSetting('nav_order_mode', 'random');
  await ws.setWorkspaceSetting('nav_expanded_keys', '["notes",1,null,"tags"]');
  await ws.setWorkspaceSetting('ui_theme', 'plaid');
  expect(ws.getWorkspacePreferences()).toEqual({
    navLayout: null,
    navOrderMode: null,
    navExpandedKeys: ['notes', 'tags'],
    theme: null,
    locale: null,
  });
});
