import type { AnalyticsProperties } from './gate';

interface AnalyticsService {
  /** Where events are posted. Nothing is ever sent while it is empty. */
  address: string;
  applicationKey: string;
}

/** A build for publication sets its own service here. */
export const ANALYTICS_SERVICE: AnalyticsService = { address: '', applicationKey: '' };

const TIMEOUT_MS = 10_000;

export class AnalyticsClient {
  constructor(readonly service: AnalyticsService) {}

  async initialise(): Promise<void> {
    if (!this.service.address) throw new Error('This build has no analytics service.');
  }

  /** One event, one request, no second try. Its failures are nobody's business. */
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
