import type { LinkEntityType, LinkRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { type Loaded, useLoaded } from '../links';

interface LinkedEntity {
  projectId: string;
  entityType: LinkEntityType;
  entityId: string;
  /** Rises when the links were changed by another view. */
  changes?: number;
}

/** Every link of a record, at either end. */
export function useEntityLinks({
  projectId,
  entityType,
  entityId,
  changes,
}: LinkedEntity): Loaded<LinkRecord[]> {
  return useLoaded(
    JSON.stringify([projectId, entityType, entityId]),
    () => window.lorewick.links.list({ projectId, entityType, entityId }),
    `${changes}`,
  );
}

export function LinksFailed({ loaded }: { loaded: Loaded<unknown> }) {
  const t = useTranslation();
  if (!loaded.hasFailed) return null;
  return (
    <StatusCallout variant="error" compact>
      {t('common.error')}{' '}
      <Button size="small" onClick={() => void loaded.reload()}>
        {t('nav.retryLoad')}
      </Button>
    </StatusCallout>
  );
}
