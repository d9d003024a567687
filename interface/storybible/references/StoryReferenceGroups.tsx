/*
 * Renders the scan's result as a list of records that open to show their occurrences. Three paths
 * keep long lists fast: the groups come as properties, the selection comes through a context that
 * is read only inside an open group, and clicks go out through a ref. Rows hold no selection of
 * their own, so closing a group loses none of it. Both the list of groups and each list of
 * occurrences grow in steps.
 */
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

/** A ref, so that new callbacks don't re-render the rows. */
type Actions = RefObject<OccurrenceActions>;

/**
 * `onSelect` is called for ticking and for unticking alike, so the receiver has to toggle the id.
 */
export interface OccurrenceActions {
  onSelect(id: string): void;
  onLink(occurrence: StoryReferenceOccurrence): void;
  onOpenDocument(documentId: string): void;
}

/**
 * Typed as a full `Record`, so a new entity type without an icon fails to compile.
 */
const entityIcons: Record<ScannedEntityType, LucideIcon> = {
  character: Users,
  location: MapPin,
  timeline_event: Clock,
  organization: Building2,
  secret: Key,
};

/** A context instead of properties, so that a changed selection re-renders only the groups that are open. */
export const OccurrenceSelection = createContext({
  selectedIds: new Set() as ReadonlySet<string>,
  isBusy: false,
});

/**
 * Both the number of rows rendered first and the number added each time.
 */
const STEP = 60;

/** Returns how many rows of a long list to render: 60 at once, then more in transitions, so that input stays fast. */
function useGrowingCount(total: number): number {
  // For 150 rows the count goes 60, 120, 180 and stops there. It may exceed the total, which
  // `slice` allows.
  const [count, setCount] = useState(STEP);
  // Each raised count runs the effect again until the total is reached. A total that grows later
  // continues from the current count; one that shrinks leaves the count as it is.
  useEffect(() => {
    if (count < total) startTransition(() => setCount(count + STEP));
  }, [count, total]);
  return count;
}

/** The records that the book names, each with its occurrences in the text. */
export const StoryReferenceGroups = memo(function StoryReferenceGroups({
  groups,
  actions,
}: {
  groups: readonly StoryReferenceGroup[];
  actions: Actions;
}) {
  // The groups are counted separately from the occurrences in them, so an open group can still be
  // growing when this list is complete.
  const count = useGrowingCount(groups.length);
  return (
    <ul className={styles.groups}>
      {groups.slice(0, count).map((group) => (
        <Group key={`${group.entityType} ${group.entityId}`} {...{ group, actions }} />
      ))}
    </ul>
  );
});

/**
 * The parent's key is made of type and id, so a group stays open through a new scan as long as its
 * record is still found.
 */
const Group = memo(function Group({ group, actions }: { group: StoryReferenceGroup; actions: Actions }) {
  const t = useTranslation();
  const id = useId();
  // While closed, the occurrences aren't rendered at all. Opening the group again mounts them
  // anew, starting with the first 60.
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
      {isOpen && <Occurrences occurrences={occurrences} {...{ id, actions }} />}
    </li>
  );
});

function Occurrences({
  id,
  occurrences,
  actions,
}: {
  id: string;
  occurrences: readonly StoryReferenceOccurrence[];
  actions: Actions;
}) {
  // Read here and not in `Group`, because whatever reads the context re-renders with each change
  // of the selection.
  const { selectedIds, isBusy } = useContext(OccurrenceSelection);
  const count = useGrowingCount(occurrences.length);
  return (
    <ul id={id} className={styles.occurrences}>
      {occurrences.slice(0, count).map((occurrence) => (
        <OccurrenceRow
          key={occurrence.id}
          isSelected={selectedIds.has(occurrence.id)}
          {...{ occurrence, isBusy, actions }}
        />
      ))}
    </ul>
  );
}

/**
 * Gets a boolean instead of the set of ids, so ticking one box re-renders that row and not its
 * neighbours. A change of `isBusy` does re-render all rows shown.
 */
const OccurrenceRow = memo(function OccurrenceRow({
  occurrence,
  isSelected,
  isBusy,
  actions,
}: {
  occurrence: StoryReferenceOccurrence;
  isSelected: boolean;
  isBusy: boolean;
  actions: Actions;
}) {
  const t = useTranslation();
  const {
    id,
    documentId,
    documentTitle,
    entityLabel,
    excerpt,
    matchedByAlias,
    matchedText: match,
  } = occurrence;
  // Fills in the same three values for each key, so every label can name the match, the document
  // and the record.
  const text = (key: string) =>
    t(`book.missingConnections.${key}`, { match, document: documentTitle, entity: entityLabel });
  // `actions.current` is read at the click, not while rendering: a row that was skipped by `memo`
  // still calls the newest callbacks.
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
        onClick={() => actions.current.onLink(occurrence)}
      >
        {text('link')}
      </Button>
    </li>
  );
});
