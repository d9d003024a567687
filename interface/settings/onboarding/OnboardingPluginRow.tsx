/*
 * Draws one plugin of the onboarding list as a labelled switch, and finds its texts. The two
 * resolvers choose the lookup by the item's kind and end with the item's own text; the row
 * translates nothing and takes finished strings. It keeps no state: a change is reported with the
 * item's id, and the switch moves when the caller passes a new `enabled`.
 */
import type { OnboardingPluginItem } from '../../../shared/features/sections';
import {
  type Translator,
  translateExtensionPlugin,
  translatePluginPackDescription,
  translatePluginPackName,
  translateStandalonePlugin,
} from '../../i18n';
import { Switch } from '../../ui';

/** The translated name, or the item's own if there is no translation. */
export const resolveOnboardingPluginName = (item: OnboardingPluginItem, t: Translator): string =>
  item.kind === 'pack'
    ? translatePluginPackName(item.id, t, item.name)
    : translateStandalonePlugin(item.id, 'name', t, '') ||
      translateExtensionPlugin(item.id, 'name', t, item.name);

/**
 * An item that isn't a pack is looked up as a standalone plugin first. If that gives nothing, `||`
 * goes on to the extension lookup, whose fallback is the item's own description.
 */
export const resolveOnboardingPluginDescription = (item: OnboardingPluginItem, t: Translator): string =>
  item.kind === 'pack'
    ? translatePluginPackDescription(item.id, t, item.description)
    : translateStandalonePlugin(item.id, 'description', t, '') ||
      translateExtensionPlugin(item.id, 'description', t, item.description);

export const OnboardingPluginRow = ({
  item,
  name,
  description,
  enabled,
  disabled,
  onToggle,
}: {
  item: OnboardingPluginItem;
  name: string;
  description: string;
  enabled: boolean;
  disabled: boolean;
  onToggle(id: string, enabled: boolean): void;
}) => (
  <li>
    <Switch
      label={name}
      hint={description}
      checked={enabled}
      disabled={disabled}
      onChange={(chosen) => onToggle(item.id, chosen)}
    />
  </li>
);
