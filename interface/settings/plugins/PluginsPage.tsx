/*
 * Draws the settings page on which workspace features and tools are switched on and off. The list
 * of enabled ids belongs to the caller: a switch asks the host through `save`, the host answers
 * with the complete new list, and `onPluginsChanged` passes it up to come back as a property. A
 * switch therefore moves only after the host has confirmed the change. All requests go through one
 * queue, and `savingId` marks the row, chip or button that is waiting.
 */
import { Plug } from 'lucide-react';
import { type ReactNode, useId, useRef, useState } from 'react';
import { normalizeEnabledPluginIds } from '../../../shared/features/rules';
import { isStandaloneSubFeatureEnabled, isWorkspaceFeatureEnabled } from '../../../shared/features/sections';
import {
  AI_EXTENSION_PLUGIN_IDS,
  extensionPlugins,
  getStandaloneById,
  standalonePlugins,
  subFeatureKey,
  workspaceFeatures,
} from '../../../shared/features/tables';
import { APP_NAME } from '../../../shared/identity';
import {
  hostSentence,
  type Translator,
  translateExtensionCategory,
  translateExtensionPlugin,
  translateStandalonePlugin,
  translateStandaloneSubFeatureDescription,
  translateStandaloneSubFeatureName,
  translateWorkspaceFeatureDescription,
  translateWorkspaceFeatureName,
  useTranslation,
} from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import type { SessionState } from '../../session/store';
import { Button, Chip, PageHead, StatusCallout, tooltip } from '../../ui';
import page from '../../ui/pages.module.css';
import { OnOffSwitch, SettingsSection } from '../general/settingsParts';
import styles from './PluginsPage.module.css';

interface PluginsPageProperties extends Gets<'onPluginsChanged'> {
  pluginStatus: SessionState['pluginStatus'];
  enabledPluginIds: string[];
}

/**
 * The order of the groups on the page. A feature whose category isn't listed here gets no row.
 */
const FEATURE_CATEGORIES = ['writing', 'story', 'workspace', 'insights'] as const;
/**
 * Takes the place of a plugin id in `savingId` while all AI plugins are changed, so it must differ
 * from every real id.
 */
const AI_BULK = 'ai-bulk';

/** Switches features on and off for the open workspace, and tools for all workspaces. */
export function PluginsPage({ enabledPluginIds, onPluginsChanged }: PluginsPageProperties) {
  const t = useTranslation();
  const { plugins } = window.lorewick;
  // A plugin id, the key of a sub-feature or `AI_BULK`. There is only one slot: a second change
  // takes it over while the first may still be under way.
  const [savingId, setSavingId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);

  // Requests are queued: changing all AI plugins replaces the whole list, and must not undo a change under way.
  const lastSave = useRef(Promise.resolve());
  // Marks `id` as saving at once, but calls `request` only when all earlier requests have ended.
  // That is why it takes a function and not a promise, which would already be running.
  function save(id: string, request: () => Promise<{ enabledPluginIds: string[] } | null>) {
    setSavingId(id);
    setError(null);
    // Failures are caught inside the callback. If the chain itself were rejected, the callbacks of
    // all later requests would be skipped.
    lastSave.current = lastSave.current.then(async () => {
      try {
        const answer = await request();
        // An answer of null, or one without a list, is handled like a refused request, so the
        // caller's list stays as it was.
        if (!answer?.enabledPluginIds) throw new Error();
        onPluginsChanged(answer.enabledPluginIds);
      } catch (reason) {
        setError(hostSentence(reason, t('pages.plugins.toggleFailed')));
      }
      // Clears the mark only if it still belongs to this request. If Media and then Blog are
      // clicked, the mark is already on Blog when Media ends, and Blog must go on showing that it
      // is being saved.
      setSavingId((current) => (current === id ? null : current));
    });
  }
  // The id can also be the key of a sub-feature, since the chips of a tool use this function too.
  const handleToggle = (pluginId: string, enabled: boolean) =>
    save(pluginId, () => plugins.setEnabled({ pluginId, enabled }));

  const aiPlugins = extensionPlugins.filter(({ id }) => AI_EXTENSION_PLUGIN_IDS.includes(id));
  // With only some AI plugins on this is false, and the button offers to enable them all. The
  // check of the length is needed because `every` is true for an empty list.
  const isAllAiOn = aiPlugins.length > 0 && aiPlugins.every(({ id }) => enabledPluginIds.includes(id));
  const handleSetAllAi = (enabled: boolean) =>
    save(AI_BULK, async () => {
      // Asks the host when the request's turn comes, because `enabledPluginIds` is as old as the
      // render in which the button was clicked. If Items was switched off just before, that list
      // may still contain it, and sending it would switch Items on again.
      const inForce = (await plugins.getEnabled()).enabledPluginIds;
      const others = inForce.filter((id) => !AI_EXTENSION_PLUGIN_IDS.includes(id));
      // Plugins that aren't available yet are left out: their rows have no switch to turn them off
      // again.
      const available = aiPlugins.filter(({ status }) => status === 'available').map(({ id }) => id);
      // The host gets a complete list, so the ids that don't belong to AI have to be sent along in
      // both directions. If "media" and one of two available AI plugins are in force, enabling
      // sends "media" and both AI plugins, and disabling sends "media" alone.
      return plugins.setEnabledIds({ pluginIds: enabled ? [...others, ...available] : others });
    });

  // Features are looked up in the normalized list, so that one stored under a former name still
  // counts as on. The tools below get the list as it is.
  const featureIds = normalizeEnabledPluginIds(enabledPluginIds);
  const tools = toolGroups(t);
  return (
    <div className={page.content}>
      <PageHead
        icon={Plug}
        eyebrow={t('pages.plugins.title')}
        title={t('pages.plugins.customize', { appName: APP_NAME })}
        line={t('pages.plugins.description')}
      />
      {error && (
        <StatusCallout variant="error" className={styles.error}>
          {error}
        </StatusCallout>
      )}
      <div className={styles.sections}>
        <SettingsSection
          title={t('pages.plugins.workspaceFeatures')}
          line={t('pages.plugins.workspaceFeaturesHint')}
        >
          {FEATURE_CATEGORIES.map((category) => {
            // A category without features yields `false` below, which React doesn't draw, so no
            // empty heading appears.
            const features = workspaceFeatures.filter((feature) => feature.category === category);
            return (
              features.length > 0 && (
                <Group key={category} title={t(`pages.plugins.featureCategories.${category}`)}>
                  {features.map((feature) => (
                    <FeatureRow
                      isShort
                      key={feature.id}
                      name={translateWorkspaceFeatureName(feature, t, feature.name)}
                      description={translateWorkspaceFeatureDescription(feature, t, feature.description)}
                      enabled={isWorkspaceFeatureEnabled(feature.id, featureIds)}
                      isSaving={savingId === feature.id}
                      onToggle={(enabled) => handleToggle(feature.id, enabled)}
                    />
                  ))}
                </Group>
              )
            );
          })}
        </SettingsSection>
        <SettingsSection title={t('pages.plugins.addons')} line={t('pages.plugins.addonsHint')}>
          {tools.map(({ category, title, items }) => (
            <Group
              isWide
              key={category}
              title={title}
              action={
                category === 'AI' && (
                  <Button
                    size="small"
                    disabled={savingId === AI_BULK || aiPlugins.length === 0}
                    onClick={() => handleSetAllAi(!isAllAiOn)}
                  >
                    {savingId === AI_BULK
                      ? '…'
                      : t(isAllAiOn ? 'pages.plugins.disableAllAi' : 'pages.plugins.enableAllAi')}
                  </Button>
                )
              }
            >
              {items.map((item) => (
                <ToolRow
                  key={item.id}
                  item={item}
                  enabledPluginIds={enabledPluginIds}
                  savingId={savingId}
                  onToggle={handleToggle}
                />
              ))}
            </Group>
          ))}
        </SettingsSection>
      </div>
    </div>
  );
}

/**
 * The fields that standalone plugins and extensions have in common, so that one kind of row can
 * show both.
 */
interface ToolItem {
  id: string;
  name: string;
  description: string;
  status: string;
}

/** The standalone plugins first, then the extensions by their categories. */
function toolGroups(t: Translator): { category: string; title: string; items: ToolItem[] }[] {
  // Takes the translating function first and the plugin second, so that the result can be passed
  // to `map`. The plugin's own name and description are the fallbacks.
  const localized =
    (translate: typeof translateStandalonePlugin) =>
    ({ id, name, description, status }: ToolItem): ToolItem => ({
      id,
      name: translate(id, 'name', t, name),
      description: translate(id, 'description', t, description),
      status,
    });
  // A `Set` keeps the order of insertion, so the groups follow the first appearance of each
  // category: AI, Text, AI gives AI, Text.
  const categories = [...new Set(extensionPlugins.map(({ category }) => category))];
  return [
    {
      category: 'tools',
      title: t('pages.plugins.tools'),
      items: standalonePlugins.map(localized(translateStandalonePlugin)),
    },
    ...categories.map((category) => ({
      category,
      title: translateExtensionCategory(category, t),
      items: extensionPlugins
        .filter((plugin) => plugin.category === category)
        .map(localized(translateExtensionPlugin)),
    })),
  ];
}

const Group = ({
  title,
  action,
  isWide,
  children,
}: {
  title: string;
  action?: ReactNode;
  /** Shows the plugins in fewer, wider columns. */
  isWide?: boolean;
  /**
   * Must be `li` elements, because they are placed directly in the `ul`.
   */
  children: ReactNode;
}) => (
  <div className={styles.group}>
    <header>
      <h3 className="caps">{title}</h3>
      {action}
    </header>
    <ul className={isWide ? styles.wide : undefined}>{children}</ul>
  </div>
);

/**
 * Draws the row of a feature or a tool. It doesn't remember a click: `onToggle` gets the opposite
 * of the `enabled` passed in, and the switch is locked while that change is being saved.
 */
function FeatureRow({
  name,
  description,
  enabled,
  isSaving,
  onToggle,
  isShort,
  hasNoSwitch,
  children,
}: {
  name: string;
  description: string;
  enabled: boolean;
  isSaving: boolean;
  /** Cuts the description off after one line, and shows all of it in a tooltip. */
  isShort?: boolean;
  /** For a plugin that isn't available yet. */
  hasNoSwitch?: boolean;
  onToggle(enabled: boolean): void;
  children?: ReactNode;
}) {
  // Unique for each row. It ties the switch to the visible name and description, which screen
  // readers then announce; the tests find a switch by it as well.
  const id = useId();
  // `undefined` leaves the attribute `data-off` out of an enabled row. React would write `false`
  // as text, and a selector for the attribute would still match.
  return (
    <li className={styles.feature} data-off={!enabled || undefined}>
      <div className={isShort ? styles.short : undefined} {...tooltip(isShort ? description : undefined)}>
        <b id={id}>{name}</b>
        <p id={`${id}-description`}>{description}</p>
      </div>
      {!hasNoSwitch && (
        <OnOffSwitch
          enabled={enabled}
          isSaving={isSaving}
          disabled={isSaving}
          aria-labelledby={id}
          aria-describedby={`${id}-description`}
          onToggle={() => onToggle(!enabled)}
        />
      )}
      {children}
    </li>
  );
}

/**
 * Draws a tool and, as long as it is on, a chip for each of its sub-features. A tool that isn't
 * available yet has no switch, and its chips are disabled.
 */
function ToolRow({
  item,
  enabledPluginIds,
  savingId,
  onToggle,
}: {
  item: ToolItem;
  enabledPluginIds: string[];
  savingId: string | null;
  onToggle(pluginId: string, enabled: boolean): void;
}) {
  const t = useTranslation();
  const isAvailable = item.status === 'available';
  const isEnabled = enabledPluginIds.includes(item.id);
  // The fallback turns both `false`, for a tool that is off, and a missing list into an empty one,
  // so that `parts.length` can be read below.
  const parts = (isEnabled && getStandaloneById(item.id)?.subFeatures) || [];
  return (
    <FeatureRow
      name={item.name}
      description={item.description}
      enabled={isEnabled}
      isSaving={savingId === item.id}
      hasNoSwitch={!isAvailable}
      onToggle={(enabled) => onToggle(item.id, enabled)}
    >
      {parts.length > 0 && (
        <div className={styles.parts}>
          {parts.map((part) => {
            // Sent as the id of the change, so that `savingId` marks this chip alone and leaves
            // the tool's own switch usable.
            const key = subFeatureKey(item.id, part.id);
            const isOn = isStandaloneSubFeatureEnabled(item.id, part.id, enabledPluginIds);
            return (
              <span
                key={key}
                {...tooltip(translateStandaloneSubFeatureDescription(item.id, part.id, t, part.description))}
              >
                <Chip
                  pressed={isOn}
                  disabled={!isAvailable || savingId === key}
                  onClick={() => onToggle(key, !isOn)}
                >
                  {savingId === key ? '…' : translateStandaloneSubFeatureName(item.id, part.id, t, part.name)}
                </Chip>
              </span>
            );
          })}
        </div>
      )}
    </FeatureRow>
  );
}
