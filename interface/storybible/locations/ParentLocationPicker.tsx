import { ChevronDown, Search } from 'lucide-react';
import { useRef, useState } from 'react';
import type { DocumentRecord, LocationRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Field, type PlacePopup, Popup, TextField, walkResults } from '../../ui';
import { isCompatibleParent } from './hierarchyNotice';
import { bookText } from './LocationHierarchyNotice';
import { PAGE_SIZE } from './locationsScreen';
import styles from './ParentLocationPicker.module.css';
import { getLocationBreadcrumb, getLocationDescendantIds, locationIndex, searchLocations } from './tree';

interface ParentLocationPickerProps {
  /** The id of the chosen parent; "" for the top level. */
  value: string;
  /** The location whose parent is chosen; null for a new one. */
  locationId: string | null;
  /** The location's book, as chosen in the form; null for none. */
  manuscriptId: string | null;
  projectId: string;
  books: readonly Pick<DocumentRecord, 'id' | 'title'>[];
  /** All locations of the project. */
  locations: readonly LocationRecord[];
  onChange(parentId: string): void;
}

/** The button of this location's parent picker; null stands for a new location. */
const triggerOf = (locationId: string | null): HTMLButtonElement | null =>
  document.querySelector(`[data-parent-picker="${CSS.escape(locationId ?? 'new')}"]`);

export const openParentPicker = (locationId: string | null): void => triggerOf(locationId)?.click();

/** Scrolls to a location's parent picker, and opens it two frames later. Returns a function that cancels this. */
export function revealParentPicker(locationId: string, onOpened: () => void): () => void {
  triggerOf(locationId)?.scrollIntoView({ block: 'center' });
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(() => {
      openParentPicker(locationId);
      onOpened();
    });
  });
  return () => cancelAnimationFrame(frame);
}

export function ParentLocationPicker(view: ParentLocationPickerProps) {
  const { value, locationId, locations, onChange } = view;
  const t = useTranslation();
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const parent = locationIndex(locations).get(value);
  const choose = (id: string) => {
    setOpen(false);
    onChange(id);
  };
  return (
    <Field label={t('storyBible.shared.parentLocation')} hint={t('storyBible.locations.parentScopeHint')}>
      {(names) => (
        <>
          <button
            {...names}
            ref={trigger}
            type="button"
            aria-haspopup="dialog"
            aria-expanded={isOpen}
            data-parent-picker={locationId ?? 'new'}
            onClick={() => setOpen(!isOpen)}
            className={styles.trigger}
          >
            <span>
              {parent ? getLocationBreadcrumb(parent, locations) : t('storyBible.shared.noneTopLevel')}
            </span>
            <ChevronDown />
          </button>
          {isOpen && trigger.current && (
            <Popup
              anchor={trigger.current}
              label={t('storyBible.shared.parentLocation')}
              width={trigger.current.offsetWidth}
              place={placeMenu}
              onClose={() => setOpen(false)}
              onKeyDown={walkResults}
              className={styles.menu}
            >
              <Choices {...view} onChange={choose} />
            </Popup>
          )}
        </>
      )}
    </Field>
  );
}

const MENU_HEIGHT = 288;

/** Above the field, the menu is anchored at its lower edge, so that it doesn't jump when a search shortens it. */
const placeMenu: PlacePopup = (anchor) => {
  const { left, top, bottom } = anchor.getBoundingClientRect();
  return window.innerHeight - bottom >= MENU_HEIGHT + 2
    ? { left, top: bottom + 4 }
    : { left, bottom: Math.min(window.innerHeight - top, window.innerHeight - 8 - MENU_HEIGHT) };
};

function Choices({
  value,
  locationId,
  manuscriptId,
  projectId,
  books,
  locations,
  onChange,
}: ParentLocationPickerProps) {
  const t = useTranslation();
  const guard = (key: string, name?: string) => t(`storyBible.locations.hierarchyGuard.${key}`, { name });
  const [query, setQuery] = useState('');
  const excluded = new Set(locationId && [locationId, ...getLocationDescendantIds(locationId, locations)]);
  const possible = locations.filter((place) => place.projectId === projectId && !excluded.has(place.id));
  const isCompatible = (place: LocationRecord) => isCompatibleParent(place, manuscriptId, locations);
  const hasCompatible = possible.some(isCompatible);
  const candidates = searchLocations(possible, query).slice(0, PAGE_SIZE);
  const name = locationIndex(locations).get(locationId ?? '')?.name ?? t('storyBible.locations.untitled');
  return (
    <>
      <TextField
        hideLabel
        label={t('storyBible.locations.parentSearchPlaceholder')}
        placeholder={t('storyBible.locations.parentSearchPlaceholder')}
        icon={Search}
        value={query}
        onChange={setQuery}
      />
      <ul className={styles.choices}>
        <li>
          <button type="button" aria-current={value === ''} onClick={() => onChange('')}>
            {locationId && !hasCompatible ? guard('keepTopLevel', name) : t('storyBible.shared.noneTopLevel')}
          </button>
        </li>
        {!hasCompatible && <li className={styles.note}>{guard('noCompatibleParents', name)}</li>}
        {candidates.map((place) => (
          <li key={place.id}>
            <button type="button" aria-current={place.id === value} onClick={() => onChange(place.id)}>
              {place.name}
              <small>
                {bookText(t, books, place.manuscriptId)}
                {!isCompatible(place) && ` · ${guard('incompatibleParent')}`}
              </small>
            </button>
          </li>
        ))}
        {hasCompatible && candidates.length === 0 && (
          <li className={styles.note}>{t('storyBible.shared.noMatches')}</li>
        )}
      </ul>
    </>
  );
}
