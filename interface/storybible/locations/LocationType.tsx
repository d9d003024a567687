import {
  Building2,
  CircleDot,
  Globe2,
  Landmark,
  type LucideIcon,
  Map as MapIcon,
  MapPin,
  Orbit,
} from 'lucide-react';
import { LOCATION_TYPES, type LocationRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { customTypeLabel } from './locationForm';

const ICONS = new Map<string, LucideIcon>(
  (
    [
      [Orbit, ['galaxy', 'star_system']],
      [Globe2, ['planet', 'moon']],
      [MapIcon, ['continent', 'country', 'region', 'state_province']],
      [Building2, ['city', 'town', 'village', 'district', 'neighborhood']],
      [Landmark, ['building', 'room']],
      [MapPin, ['landmark']],
    ] as const
  ).flatMap(([icon, types]) => types.map((type) => [type, icon] as const)),
);

/** Similar types share an icon. */
export const locationTypeIcon = (type: string): LucideIcon => ICONS.get(type) ?? CircleDot;

export function LocationTypeIcon({ type, size = 15 }: { type: string; size?: number }) {
  const Icon = locationTypeIcon(type);
  return <Icon style={{ width: size, height: size }} />;
}

const typeText = (t: Translator, type: string) => t(`storyBible.locationTypes.${type}`);

/** The translated name of the type; for a custom type the author's own name. */
export const locationTypeLabel = (t: Translator, location: LocationRecord): string =>
  (location.locationType === 'custom' && customTypeLabel(location)) || typeText(t, location.locationType);

export const locationTypeOptions = (t: Translator) =>
  LOCATION_TYPES.map((value) => ({ value, label: typeText(t, value) }));
