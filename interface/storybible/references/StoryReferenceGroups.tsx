import { Building2, ChevronRight, Clock, Key, type LucideIcon, MapPin, Users } from 'lucide-react';
import {
  createContext,
  memo,
  type RefObject,
  startTransition,
  useContext,
  useEffect,
  useId,
  useState,
} from 'react';
import { useTranslation } from '../../i18n';
import { Button, Checkbox } from '../../ui';
import styles from './references.module.css';
import type { ScannedEntityType } from './searchTerms';
import type { StoryReferenceGroup, StoryReferenceOccurrence } from './storyReferences';

/** A reference, so that nothing is drawn anew because of it. */
type Actions = RefObject<PlaceActions>;

export interface PlaceActions {
  onSelect(id: string): void;
  onLink(place: StoryReferenceOccurrence): void;
  onOpenDocument(documentId: string): void;
}

const entityIcons: Record<ScannedEntityType, LucideIcon> = {
  character: Users,
  location: MapPin,
  timeline_event: Clock,
  organization: Building2,
  secret: Key,
};

/** Apart from the properties, so that a change redraws only the places in view. */
export const ChosenPlaces = createContext({ selectedIds: new Set() as ReadonlySet<string>, isBusy: false });

const STEP = 60;

/** How many of a long list to draw: the first ones at once, and the rest in the page's own time. */
function useGrowingCount(total: number): number {
  const [count, setCount] = useState(STEP);
  useEffect(() => {
    if (count < total) startTransition(() => setCount(count + STEP));
  }, [count, total]);
  return count;
}

/** The records that the book names, and under each the places. */
export const StoryReferenceGroups = memo(function StoryReferenceGroups({
  groups,
  actions,
}: {
  groups: readonly StoryReferenceGroup[];
  actions: Actions;
}) {
  const count = useGrowingCount(groups.length);
  return (
    <ul className={styles.groups}>
      {groups.slice(0, count).map((group) => (
        <Group key={`${group.entityType} ${group.entityId}`} {...{ group, actions }} />
      ))}
    </ul>
  );
});

const Group = memo(function Group({ group, actions }: { group: StoryReferenceGroup; actions: Actions }) {
  const t = useTranslation();
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  const { entityType, entityLabel, entityColor, occurrences } = group;
  const Icon = entityIcons[entityType];
  return (
    <li>
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={id}
          onClick={() => setOpen(!isOpen)}
          className={styles.entity}
        >
          <ChevronRight />
          <Icon style={{ color: entityColor }} />
          <b>{entityLabel}</b>
          <span>{t(`book.missingConnections.entityTypes.${entityType}`)}</span>
          <span className="number">
            {t('book.missingConnections.referenceCount', { count: occurrences.length })}
          </span>
        </button>
      </h3>
      {isOpen && <Places places={occurrences} {...{ id, actions }} />}
    </li>
  );
});

function Places({
  id,
  places,
  actions,
}: {
  id: string;
  places: readonly StoryReferenceOccurrence[];
  actions: Actions;
}) {
  const { selectedIds, isBusy } = useContext(ChosenPlaces);
  const count = useGrowingCount(places.length);
  return (
    <ul id={id} className={styles.places}>
      {places.slice(0, count).map((place) => (
        <Place key={place.id} isSelected={selectedIds.has(place.id)} {...{ place, isBusy, actions }} />
      ))}
    </ul>
  );
}

const Place = memo(function Place({
  place,
  isSelected,
  isBusy,
  actions,
}: {
  place: StoryReferenceOccurrence;
  isSelected: boolean;
  isBusy: boolean;
  actions: Actions;
}) {
  const t = useTranslation();
  const { id, documentId, documentTitle, entityLabel, excerpt, matchedByAlias, matchedText: match } = place;
  const text = (key: string) =>
    t(`book.missingConnections.${key}`, { match, document: documentTitle, entity: entityLabel });
  return (
    <li>
      <Checkbox
        label=""
        aria-label={text('selectOccurrence')}
        checked={isSelected}
        onChange={() => actions.current.onSelect(id)}
      />
      <div>
        <button type="button" onClick={() => actions.current.onOpenDocument(documentId)}>
          {documentTitle}
        </button>
        <p>{t('common.quoted', { text: excerpt })}</p>
        <small>{text(matchedByAlias ? 'aliasMatch' : 'nameMatch')}</small>
      </div>
      <Button
        tone="plain"
        size="small"
        aria-label={text('linkOccurrence')}
        disabled={isBusy}
        onClick={() => actions.current.onLink(place)}
      >
        {text('link')}
      </Button>
    </li>
  );
});
