import { useTranslation } from '../../i18n';
import type { Loaded } from '../../session/useLoaded';
import { Button, StatusCallout } from '../../ui';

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
