/*
 * Renders one record as a list item that opens to show the places naming it. The selection and the
 * busy state come down as properties from the caller through `Places` to each `Place`, while
 * clicks go back through a ref. Only the open state and the number of rendered rows are kept here.
 * The memoized rows limit what a changed selection draws anew.
 */
import { Building2, ChevronRight, Clock, Key, type LucideIcon, MapPin, Users } from 'lucide-react';
import { memo, type RefObject, startTransition, useEffect, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import { Button, Checkbox } from '../../ui';
import styles from './references.module.css';
import type { ScannedEntityType } from './searchTerms';
import type { StoryReferenceGroup, StoryReferenceOccurrence } from './storyReferences';

/**
 * `onSelect` reports the id alone and not the new state, so the receiver decides whether it is
 * added or removed.
 */
export interface PlaceActions {
  onSelect(id: string): void;
  onLink(place: StoryReferenceOccurrence): void;
  onOpenDocument(documentId: string): void;
}

/**
 * The `Record` type makes the compiler ask for an icon as soon as an entity type is added.
 */
const entityIcons: Record<ScannedEntityType, LucideIcon> = {
  character: Users,
  location: MapPin,
  timeline_event: Clock,
  organization: Building2,
  secret: Key,
};

/**
 * `selectedIds` must be a new set after each change, because React can't notice one that was
 * changed in place.
 */
interface PlacesProps {
  group: StoryReferenceGroup;
  selectedIds: ReadonlySet<string>;
  isBusy: boolean;
  /** A reference, so that rows are not drawn anew because of it. */
  actions: RefObject<PlaceActions>;
}

/** One record, and under it the places that name it. */
export function StoryReferencePlaces({ group, ...places }: PlacesProps) {
  const t = useTranslation();
  const id = useId();
  // Closing unmounts the places, so their row count starts from the first step again. The
  // selection belongs to the caller and survives.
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
      {isOpen && <Places id={id} occurrences={occurrences} {...places} />}
    </li>
  );
}

const STEP = 60;

/**
 * The set stops here: `row` holds only `isBusy` and `actions`, and each place gets its own
 * `isSelected`.
 */
function Places({
  id,
  occurrences,
  selectedIds,
  ...row
}: Omit<PlacesProps, 'group'> & { id: string; occurrences: readonly StoryReferenceOccurrence[] }) {
  // A hero is named thousands of times: the page opens with the first places, and the rest follow in its own time.
  const [count, setCount] = useState(STEP);
  // With 130 places the count goes 60, 120, 180 and then stays. As a transition, each step gives
  // way to typing and clicks.
  useEffect(() => {
    if (count < occurrences.length) startTransition(() => setCount(count + STEP));
  }, [count, occurrences.length]);
  return (
    <ul id={id} className={styles.places}>
      {occurrences.slice(0, count).map((place) => (
        <Place key={place.id} place={place} isSelected={selectedIds.has(place.id)} {...row} />
      ))}
    </ul>
  );
}

/**
 * With the set itself as a property, every row would be drawn anew for each tick. With the
 * boolean, only rows whose own state changed are.
 */
const Place = memo(function Place({
  place,
  isSelected,
  isBusy,
  actions,
}: Omit<PlacesProps, 'group' | 'selectedIds'> & {
  place: StoryReferenceOccurrence;
  isSelected: boolean;
}) {
  const t = useTranslation();
  const { id, documentId, documentTitle, entityLabel, excerpt, matchedByAlias, matchedText: match } = place;
  const text = (key: string) =>
    t(`book.missingConnections.${key}`, { match, document: documentTitle, entity: entityLabel });
  // The callbacks are looked up in the ref at the click, so a row that `memo` skipped doesn't call
  // outdated ones.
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
        <p>“{excerpt}”</p>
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
