/*
 * Tests the stores that belong to the installation rather than to a workspace: preferences, tool
 * plugins and the AI provider, each a JSON file in one folder. Every test gets a new folder, and
 * many write a file by hand or read it back directly, to tell what is on disk from what a store
 * reports. The last group puts these stores over a fake workspace and checks which side each
 * change ends up on and which value is shown when both have one.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { getDefaultAppToolPluginIds, getDefaultEnabledPluginIds } from '../../shared/features/rules';
import type { WorkspacePreferences, WorkspaceSnapshot } from '../../shared/records';
import {
  getAIProviderWithoutKey,
  getAppAIProvider,
  initAIProviderStore,
  type KeyProtection,
  saveAppAIProvider,
} from '../ai/providerStore';
import {
  requireAiGenerationPlugin,
  requireExportFormatEntitled,
  requireExtensionPlugin,
  requireStandalonePlugin,
} from './gates';
import {
  completeOnboardingWithAppLevel,
  savePreferencesWithAppLevel,
  setEnabledPluginIdsWithAppLevel,
  setPluginEnabledWithAppLevel,
  withAppLevelState,
} from './overlay';
import {
  getAppToolPluginIds,
  initPluginToolsStore,
  mergeWorkspaceAndAppPluginIds,
  setAppToolPluginEnabled,
  setAppToolPluginIds,
} from './pluginTools';
import { getAppPreferences, initAppPreferencesStore, setAppPreferences } from './preferences';

let folder: string;
/**
 * Reads the file itself, past the store, so a test sees what a later start would find.
 */
const stored = (name: string) => JSON.parse(readFileSync(join(folder, name), 'utf8'));

/** A fake keyring. It "encrypts" by reversing the text, after a delay. */
const keyring = (isThere = true): KeyProtection => ({
  available: async () => isThere,
  encrypt: async (text) => {
    // The delay makes a save with a key slower than one without, which the test of two overlapping
    // saves needs.
    await new Promise((done) => setTimeout(done, 20));
    // Reversal makes the stored form predictable: "secret" becomes "terces".
    return Buffer.from([...text].reverse().join(''));
  },
  decrypt: async (bytes) => [...bytes.toString()].reverse().join(''),
});

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lorewick-app-'));
  // The stores are module-wide, so each test must point them at its own folder; otherwise they
  // would go on using one that was deleted.
  initAppPreferencesStore(folder);
  initPluginToolsStore(folder);
  initAIProviderStore(folder, keyring());
});
afterEach(() => rmSync(folder, { recursive: true }));

describe('preferences.json', () => {
  const DEFAULTS = {
    theme: null,
    locale: null,
    anonymousAnalyticsEnabled: false,
    analyticsChoiceShown: false,
    lastAnalyticsAppVersion: null,
    pendingOnboardingAnalyticsEvent: false,
  };

  // The third value holds what should survive besides the defaults; null means that the whole
  // content is valid and kept. One bad field costs only that field, and unknown fields are
  // dropped.
  test.each([
    ['nothing but a list', [], {}],
    ['null', null, {}],
    ['a consent that is a text', { anonymousAnalyticsEnabled: 'true' }, {}],
    ['values nobody knows', { theme: 'neon', locale: 'de', lastAnalyticsAppVersion: '1.2', more: 1 }, {}],
    [
      'an earned theme and a pre-release',
      { theme: 'goldleaf', lastAnalyticsAppVersion: '1.2.3-beta.1' },
      null,
    ],
  ])('holding %s', (_, content, expected) => {
    writeFileSync(join(folder, 'preferences.json'), JSON.stringify(content));
    expect(getAppPreferences()).toEqual({ ...DEFAULTS, ...(expected ?? content) });
  });

  test('is damaged: the defaults hold, and the next change makes it whole again', () => {
    // Cut off in the middle of a value, so it can't be parsed at all.
    writeFileSync(join(folder, 'preferences.json'), '{"theme": "da');
    expect(getAppPreferences()).toEqual(DEFAULTS);
    setAppPreferences({ theme: 'dark' });
    // Compared as text, so the complete set of fields, the indentation and the final line break
    // all count.
    expect(readFileSync(join(folder, 'preferences.json'), 'utf8')).toBe(
      `${JSON.stringify({ ...DEFAULTS, theme: 'dark' }, null, 2)}\n`,
    );
    // No temporary file may be left beside it.
    expect(readdirSync(folder)).toEqual(['preferences.json']);
  });

  test('cannot be written: the change fails and is not remembered', () => {
    // A file stands where the folder should be, so writing fails whatever permissions the user
    // has.
    const noFolder = join(folder, 'a file');
    writeFileSync(noFolder, '');
    initAppPreferencesStore(noFolder);
    expect(() => setAppPreferences({ theme: 'dark' })).toThrow();
    // The store must not report a theme that the next start wouldn't find.
    expect(getAppPreferences().theme).toBeNull();
  });
});

describe('the tools of the installation', () => {
  // The defaults apply until a list has been chosen. A chosen list is filtered, and if nothing
  // remains it stays empty: "tags" is no tool of the installation, so that case gives no tools
  // instead of the defaults.
  test.each([
    ['no file', null, getDefaultAppToolPluginIds()],
    [
      'a list that was never chosen',
      { configured: false, enabledToolIds: ['tags'] },
      getDefaultAppToolPluginIds(),
    ],
    ['a chosen list without tools', { configured: true, enabledToolIds: ['tags'] }, []],
    ['no list', { configured: true }, getDefaultAppToolPluginIds()],
    ['one tool', { configured: true, enabledToolIds: ['graph-view', 7] }, ['graph-view']],
  ])('%s', (_, content, tools) => {
    if (content) writeFileSync(join(folder, 'plugins.json'), JSON.stringify(content));
    expect(getAppToolPluginIds()).toEqual(tools);
  });

  test('stay off once the last one is switched off', () => {
    // Ids that aren't tools of the installation and repeated ones are dropped without an error,
    // whereas switching on a single wrong id throws, as at the end of this test.
    setAppToolPluginIds(['feature:notes', 'graph-view', 'graph-view']);
    expect(getAppToolPluginIds()).toEqual(['graph-view']);
    setAppToolPluginEnabled('graph-view', false);
    // Starting the store again shows that the empty choice was saved and isn't mistaken for a
    // missing one.
    initPluginToolsStore(folder);
    // "style-analyzer" is a tool of the installation, so the workspace's list can't switch it on.
    expect(mergeWorkspaceAndAppPluginIds(['blog', 'style-analyzer'])).toEqual(['blog']);
    expect(() => setAppToolPluginEnabled('tags', true)).toThrow('Not an app-level tool plugin: tags');
  });

  test('open and close the gates', () => {
    // The workspace lists "export-pdf", yet PDF export is refused below, because the
    // installation's list decides about tools.
    const workspace = { getEnabledPluginIds: () => ['author-worldbuilder', 'export-pdf'] };
    setAppToolPluginIds(['grammar-check']);
    const refusal = (name: string) => `Enable ${name} in Plugins to use this feature.`;
    expect(() => requireExtensionPlugin(workspace, 'style-analyzer')).toThrow(refusal('Style Analyzer'));
    // A plugin without a known name is called by its id in the message.
    expect(() => requireExtensionPlugin(workspace, 'unheard-of')).toThrow(refusal('unheard-of'));
    expect(() => requireStandalonePlugin(workspace, 'graph-view', 'Graph View')).toThrow(
      refusal('Graph View'),
    );
    expect(() => requireExportFormatEntitled(workspace, 'pdf')).toThrow(refusal('PDF Export'));
    // Format names are matched with their case.
    expect(() => requireExportFormatEntitled(workspace, 'HTML')).toThrow('Unsupported export format.');
    expect(() => requireExportFormatEntitled(workspace, 'docx')).not.toThrow();
    // Grammar checking alone doesn't open AI generation; manuscript analysis does.
    expect(() => requireAiGenerationPlugin(workspace)).toThrow('Enable Local AI or AI Manuscript Analysis');
    setAppToolPluginIds(['manuscript-analysis']);
    expect(() => requireAiGenerationPlugin(workspace)).not.toThrow();
  });
});

describe('the AI provider', () => {
  const cloud = {
    providerType: 'api',
    baseUrl: ' https://ai.example ',
    model: 'big',
    apiKey: 'secret',
  } as const;

  test('keeps its key in the host, and protected on disk', async () => {
    const saved = await saveAppAIProvider(cloud);
    expect(saved).toMatchObject({ baseUrl: 'https://ai.example', apiKeyRef: null, hasApiKey: true });
    expect(stored('ai-provider.json').apiKeyRef).toBe(`enc:${Buffer.from('terces').toString('base64')}`);
    // Null means "keep the stored key", as the interface never receives the key and can't send it
    // back. A blank text removes it.
    await saveAppAIProvider({ ...cloud, apiKey: null });
    expect((await getAppAIProvider()).apiKeyRef).toBe('secret');
    expect(await saveAppAIProvider({ ...cloud, apiKey: '  ' })).toMatchObject({ hasApiKey: false });
  });

  // The key follows only to the same scheme, host and port; a path or a spelled-out default port
  // changes nothing. An address without a scheme may gain https. `new URL` takes "localhost:" for
  // a scheme and gives an origin of "null", as it does for "other:1234", so comparing bare origins
  // would wrongly treat those two as the same.
  test.each([
    ['https://ai.example', 'https://ai.example:443/v2/', true],
    ['https://ai.example', 'https://other.example', false],
    ['https://ai.example', 'http://ai.example', false],
    ['https://ai.example', '', false],
    ['ai.example', 'https://ai.example', true],
    ['localhost:1234', 'localhost:1234', true],
    ['localhost:1234', 'other:1234', false],
    ['https:/ai.example', 'https:/other.example', false],
  ])('takes its key along from the address "%s" to "%s": %s', async (given, baseUrl, isKept) => {
    await saveAppAIProvider({ ...cloud, baseUrl: given });
    expect(await saveAppAIProvider({ ...cloud, baseUrl, apiKey: null })).toMatchObject({ hasApiKey: isKept });
    expect((await getAppAIProvider()).apiKeyRef).toBe(isKept ? 'secret' : null);
  });

  test('that was saved last stays, however long a key takes', async () => {
    const local = { providerType: 'local', baseUrl: '', model: '', apiKey: null } as const;
    // The first save has to wait for the keyring and the second doesn't. If they weren't kept in
    // order, the cloud provider would be written last and win.
    await Promise.all([saveAppAIProvider(cloud), saveAppAIProvider(local)]);
    expect(stored('ai-provider.json')).toMatchObject({
      providerType: 'local',
      apiKeyRef: null,
      model: 'llama3',
    });
  });

  test('without a keyring keeps the key until the application ends', async () => {
    initAIProviderStore(folder, keyring(false));
    // The key is usable but marked as temporary, and the file holds none, so it is gone after a
    // restart.
    expect(await saveAppAIProvider(cloud)).toMatchObject({ hasApiKey: true, isApiKeyTemporary: true });
    expect(stored('ai-provider.json').apiKeyRef).toBeNull();
    expect((await getAppAIProvider()).apiKeyRef).toBe('secret');
    await saveAppAIProvider({ ...cloud, apiKey: '' });
    expect((await getAppAIProvider()).apiKeyRef).toBeNull();
  });

  test('of an earlier version has a readable key, which the next save protects', async () => {
    // A key without the "enc:" prefix is plain text and is used as it stands.
    const old = { providerType: 'api', baseUrl: ' ', model: '', apiKeyRef: 'secret', isDefault: false };
    writeFileSync(join(folder, 'ai-provider.json'), JSON.stringify(old));
    expect(getAIProviderWithoutKey()).toMatchObject({ apiKeyRef: null, hasApiKey: true, isDefault: true });
    expect((await getAppAIProvider()).apiKeyRef).toBe('secret');
    // A blank address before and after counts as the same one, so the key stays and is encrypted
    // by this save.
    await saveAppAIProvider({ ...cloud, baseUrl: ' ', apiKey: null });
    expect(stored('ai-provider.json').apiKeyRef).toMatch(/^enc:/);
    initAIProviderStore(folder, keyring(false));
    // An encrypted key can't be read without the keyring, and the call fails instead of returning
    // the encrypted text as a key. The description without the key still works, because it only
    // needs to know that there is one.
    await expect(getAppAIProvider()).rejects.toThrow('OS secure storage is unavailable.');
    expect(getAIProviderWithoutKey().hasApiKey).toBe(true);
  });
});

describe('what the interface sees', () => {
  const preferences: WorkspacePreferences = {
    navLayout: null,
    navOrderMode: null,
    navExpandedKeys: [],
    theme: 'light',
    locale: 'el',
  };
  const workspace = {
    ids: getDefaultEnabledPluginIds(),
    getEnabledPluginIds: () => workspace.ids,
    // Only adds, which is enough here because the tests never switch a workspace plugin off this
    // way.
    setPluginEnabled: async ({ pluginId }: { pluginId: string }) => workspace.ids.push(pluginId),
    setEnabledPluginIds: async (ids: string[]) => {
      workspace.ids = ids;
    },
    saveWorkspacePreferences: async (changes: Partial<WorkspacePreferences>) => ({
      ...preferences,
      ...changes,
    }),
    // Always returns the workspace's own theme and locale and an old key, so the test can tell
    // which of them the application's state replaces.
    completeOnboarding: async ({ enabledPluginIds }: { enabledPluginIds: string[] }) =>
      ({
        enabledPluginIds,
        preferences,
        aiProvider: { apiKeyRef: 'old key' },
      }) as unknown as WorkspaceSnapshot,
  };

  test('is the application over the workspace, each change going to its owner', async () => {
    // "graph-view" goes to the installation and "blog" to the workspace. The unknown locale is not
    // taken over, so the workspace's "el" shows through, while the theme comes from the
    // application.
    const snapshot = await completeOnboardingWithAppLevel(workspace, {
      enabledPluginIds: ['blog', 'graph-view'],
      theme: 'dark',
      locale: 'klingon',
    });
    expect(snapshot).toMatchObject({
      enabledPluginIds: ['blog', 'graph-view'],
      preferences: { theme: 'dark', locale: 'el' },
      aiProvider: { apiKeyRef: null, hasApiKey: false },
    });
    // Null removes the application's theme, and the workspace's "light" appears again. The
    // navigation order belongs to the workspace.
    expect(await savePreferencesWithAppLevel(workspace, { theme: null, navOrderMode: 'custom' })).toEqual({
      ...preferences,
      navOrderMode: 'custom',
    });
    // The application has no theme any more, so the one already in the snapshot stands.
    expect(withAppLevelState(snapshot).preferences.theme).toBe('dark');

    // The list replaces both sides: "graph-view" is missing from it and is switched off.
    expect(await setEnabledPluginIdsWithAppLevel(workspace, ['blog'])).toEqual({
      enabledPluginIds: ['blog'],
    });
    await setPluginEnabledWithAppLevel(workspace, { pluginId: 'export-pdf', enabled: true });
    // The workspace's plugins come first and the tools after them, although "export-pdf" was
    // switched on earlier.
    expect(await setPluginEnabledWithAppLevel(workspace, { pluginId: 'tags', enabled: true })).toEqual({
      enabledPluginIds: ['blog', 'tags', 'export-pdf'],
    });
    expect(stored('plugins.json')).toEqual({ configured: true, enabledToolIds: ['export-pdf'] });
  });

  test('onboarding without tools keeps those that are on, unless the author refused them', async () => {
    // No tools have been chosen yet, so those that are on are the defaults, and they are now saved
    // as a choice.
    await completeOnboardingWithAppLevel(workspace, { enabledPluginIds: ['blog'] });
    expect(stored('plugins.json')).toEqual({
      configured: true,
      enabledToolIds: getDefaultAppToolPluginIds(),
    });
    // With `choosesTools`, the same list counts as a refusal of all tools.
    await completeOnboardingWithAppLevel(workspace, { enabledPluginIds: ['blog'], choosesTools: true });
    expect(stored('plugins.json')).toEqual({ configured: true, enabledToolIds: [] });
    // Neither call names a theme or a locale, so no preferences are written.
    expect(existsSync(join(folder, 'preferences.json'))).toBe(false);
  });
});
