import { describe, expect } from 'vitest';
import { getDefaultEnabledPluginIds } from '../../shared/features/rules';
import { openAgain, tamper, test } from './testWorkspace';

describe('Enabled features', () => {
  test('stay off when the author has switched them all off, also after a restart', async ({ ws }) => {
    await ws.setEnabledPluginIds([]);
    expect((await openAgain(ws)).getEnabledPluginIds()).toEqual([]);
    await ws.setPluginEnabled({ pluginId: 'feature:characters', enabled: true });
    expect((await openAgain(ws)).getEnabledPluginIds()).toEqual(['feature:characters']);
  });

  test('of an earlier version become those of today', async ({ ws }) => {
    await tamper(
      ws,
      `DELETE FROM enabled_plugins;
       INSERT INTO enabled_plugins VALUES ('notes', 1, ''), ('characters', 1, ''), ('tags', 0, '');
       INSERT INTO workspace_settings VALUES ('plugins_configured', 'true', '')`,
    );
    const expected = ['author-worldbuilder', 'feature:characters', 'feature:notes'];
    expect((await openAgain(ws)).getEnabledPluginIds()).toEqual(expected);
  });

  test('of an earlier version leave off what was switched off', async ({ ws }) => {
    await tamper(
      ws,
      `DELETE FROM enabled_plugins;
       INSERT INTO enabled_plugins VALUES ('author-worldbuilder:manuscripts', 1, ''), ('grammar-check', 0, '')`,
    );
    const enabled = (await openAgain(ws)).getEnabledPluginIds();
    expect(enabled).toContain('author-worldbuilder');
    expect(enabled).not.toContain('grammar-check');
  });

  test('are switched one by one, by their old names too', async ({ ws }) => {
    await ws.setEnabledPluginIds(['author-worldbuilder:notes', 'nonsense', 'author-worldbuilder']);
    expect(ws.getEnabledPluginIds()).toEqual(['author-worldbuilder', 'feature:notes']);
    await ws.setPluginEnabled({ pluginId: 'blog:notes', enabled: false });
    await ws.setPluginEnabled({ pluginId: 'blog', enabled: true });
    const withBlog = ['author-worldbuilder', 'blog', 'feature:blog-posts', 'feature:notes'];
    expect(ws.getEnabledPluginIds()).toEqual(withBlog);
    await ws.setPluginEnabled({ pluginId: 'blog', enabled: false });
    expect(ws.getEnabledPluginIds()).toEqual(withBlog.filter((id) => id !== 'blog'));
  });

  test.for<[string, string]>([
    ['feature:flying', 'Unknown workspace feature: feature:flying'],
    ['blog:flying', 'Unknown plugin sub-feature: blog:flying'],
    ['flying', 'Unknown plugin: flying'],
  ])('refuse %s, though the author has chosen from then on', async ([pluginId, message], { ws }) => {
    await expect(ws.setPluginEnabled({ pluginId, enabled: true })).rejects.toThrow(message);
    const reopened = await openAgain(ws);
    expect(reopened.isPluginsConfigured()).toBe(true);
    expect(new Set(reopened.getEnabledPluginIds())).toEqual(new Set(getDefaultEnabledPluginIds()));
  });
});
