import { exportFormats } from '../../../shared/publication/exportFormats';
import type { AnalyticsEvent } from '../../../shared/records';
import { isVersionText } from '../preferences';

const ANALYTICS_FEATURES = [
  'editor',
  'characters',
  'locations',
  'events',
  'organizations',
  'notes',
  'research',
  'graph',
  'preview',
  'review',
  'stats',
  'journey',
  'settings',
];
const ANALYTICS_EXPORT_ERROR_CODES = ['invalid_book', 'operation_failed'];

const oneOf = (values: readonly string[]) => (value: unknown) => values.includes(value as string);

type Check = (value: unknown) => boolean;

/** All that the analytics service may receive: the events, and the values that each may carry. */
const EVENTS: Record<AnalyticsEvent['name'], Record<string, Check>> = {
  app_started: {},
  onboarding_completed: {},
  feature_opened: { feature: oneOf(ANALYTICS_FEATURES) },
  export_completed: { format: oneOf(exportFormats) },
  export_failed: { format: oneOf(exportFormats), code: oneOf(ANALYTICS_EXPORT_ERROR_CODES) },
  ai_used: { mode: oneOf(['local', 'cloud']) },
  update_completed: { version: isVersionText },
};

/** Returns the event if it has exactly the listed properties with allowed values, otherwise null. */
function validateAnalyticsEvent(value: unknown): AnalyticsEvent | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null;
  const { name, ...properties } = value as Record<string, unknown>;
  if (typeof name !== 'string' || !Object.hasOwn(EVENTS, name)) return null;
  const checks = EVENTS[name as AnalyticsEvent['name']];
  const isExact =
    Object.keys(properties).length === Object.keys(checks).length &&
    Object.entries(checks).every(([key, check]) => Object.hasOwn(properties, key) && check(properties[key]));
  return isExact ? ({ name, ...properties } as AnalyticsEvent) : null;
}

export type AnalyticsProperties = Record<string, string>;

function analyticsProperties({ name, ...properties }: AnalyticsEvent): AnalyticsProperties | undefined {
  return Object.keys(properties).length > 0 ? properties : undefined;
}

/** Filters all events: nothing is sent without consent, and each feature or AI mode only once per run of the host. */
export class AnonymousAnalyticsGate {
  #enabled = false;
  #ready = false;
  readonly #seen = new Set<string>();

  constructor(readonly send: (name: string, properties?: AnalyticsProperties) => void) {}

  setEnabled(enabled: boolean): void {
    this.#enabled = enabled;
  }

  setReady(ready: boolean): void {
    this.#ready = ready;
  }

  isReady(): boolean {
    return this.#ready;
  }

  /** Returns whether the event was passed to the client. */
  track(value: unknown): boolean {
    const event = this.#enabled && this.#ready ? validateAnalyticsEvent(value) : null;
    if (!event) return false;
    const isSentOnce = event.name === 'feature_opened' || event.name === 'ai_used';
    const key = JSON.stringify(event);
    if (isSentOnce && this.#seen.has(key)) return false;
    try {
      this.send(event.name, analyticsProperties(event));
    } catch {
      return false;
    }
    if (isSentOnce) this.#seen.add(key);
    return true;
  }
}
