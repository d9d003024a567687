import type { AnalyticsProperties } from './gate';

interface AnalyticsService {
  /** The URL to which events are sent. While it is empty, nothing is sent. */
  address: string;
  applicationKey: string;
}

/** Whoever publishes the application enters an analytics service here. */
export const ANALYTICS_SERVICE: AnalyticsService = { address: '', applicationKey: '' };

const TIMEOUT_MS = 10_000;

export class AnalyticsClient {
  constructor(readonly service: AnalyticsService) {}

  async initialise(): Promise<void> {
    if (!this.service.address) throw new Error('This build has no analytics service.');
  }

  /** Sends an event. Failures are ignored, and nothing is sent again. */
  track(name: string, properties?: AnalyticsProperties): void {
    const { address, applicationKey } = this.service;
    fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ applicationKey, name, properties }),
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
      .then((response) => response.body?.cancel())
      .catch(() => {});
  }
}
