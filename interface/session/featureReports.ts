import type { Lorewick } from '../../shared/bridge';
import type { AnalyticsEvent } from '../../shared/records';
import type { SectionId } from './store';

type Feature = Extract<AnalyticsEvent, { name: 'feature_opened' }>['feature'];

const featureForSection: Partial<Record<SectionId, Feature>> = {
  editor: 'editor',
  characters: 'characters',
  timeline: 'events',
  notes: 'notes',
  research: 'research',
  graph: 'graph',
  'writing-stats': 'stats',
  settings: 'settings',
};

/** Usage statistics. The host sends them only with the author's consent; failures are ignored. */
export const trackFeatureOpened = (bridge: Lorewick, feature: Feature): void =>
  void bridge.analytics.track({ name: 'feature_opened', feature }).catch(() => {});

export function reportOpenedFeature(bridge: Lorewick, section: SectionId): void {
  const feature = featureForSection[section];
  if (feature) trackFeatureOpened(bridge, feature);
}
