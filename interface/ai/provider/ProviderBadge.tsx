import { RadioTower, ShieldCheck, Wifi } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { AIProviderRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { classes } from '../../ui';
import styles from './ProviderBadge.module.css';

const ICONS = { unknown: RadioTower, api: Wifi, local: ShieldCheck };

export function ProviderBadge() {
  const t = useTranslation();
  const [provider, setProvider] = useState<AIProviderRecord | null>(null);
  useEffect(() => {
    window.lorewick.ai.getProvider().then(setProvider, () => {});
  }, []);
  const kind = provider?.providerType ?? 'unknown';
  const Icon = ICONS[kind];
  const text = (kind === 'api' && provider?.model) || t(`misc.providerBadge.${kind}`);
  return (
    <span className={classes(styles.badge, styles[kind])}>
      <Icon />
      <span>{text}</span>
    </span>
  );
}
