import { Pencil } from 'lucide-react';
import type { DocumentRecord, LocationRecord } from '../../../shared/records';
import type {
  LocationHierarchyIssue,
  LocationHierarchyProposal,
} from '../../../shared/storybible/locationHierarchy';
import { type Translator, useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { explainLocationHierarchy, type HierarchyNotice, plannedScope } from './hierarchyNotice';
import styles from './LocationHierarchyNotice.module.css';
import { locationIndex } from './tree';

type Books = readonly Pick<DocumentRecord, 'id' | 'title'>[];

interface LocationHierarchyNoticeProps {
  proposal: LocationHierarchyProposal;
  /** The name of the location whose parent and book are checked. */
  name: string;
  /** All locations of the project. */
  locations: readonly LocationRecord[];
  books: Books;
  /** The stored location already conflicts with its parent or sub-locations, and the notice says so. */
  legacy?: boolean;
  /** If given, only fixes that keep the location in this book (null: in none) are offered. */
  fixedScope?: string | null;
  /** Called with the corrected parent and book when the author chooses a fix. */
  onApply?(proposal: LocationHierarchyProposal): void;
  onCancel?(): void;
  onChooseParent?(): void;
  onEdit?(): void;
  /** Opens another location for editing; with `chooseParent`, its parent picker opens too. */
  onReview?(locationId: string, chooseParent: boolean): void;
}

const key = (name: string) => `storyBible.locations.hierarchyGuard.${name}`;

/** The title of a book, or the text for records that all books share. */
export function bookText(t: Translator, books: Books, manuscriptId: string | null): string {
  if (manuscriptId === null) return t('storyBible.shared.workspaceWide');
  return books.find(({ id }) => id === manuscriptId)?.title ?? t(key('bookUnavailable'));
}

const visibilityText = (t: Translator, books: Books, manuscriptId: string | null) =>
  manuscriptId === null
    ? t(key('workspaceVisibility'))
    : t(key('bookVisibility'), { book: bookText(t, books, manuscriptId) });

/** Explains why a location can't have the proposed parent and book, and offers fixes, which the callbacks apply. */
export function LocationHierarchyNotice(view: LocationHierarchyNoticeProps) {
  const notice = explainLocationHierarchy(view.proposal, view.locations, view.fixedScope);
  if (!notice) return null;
  const Form = notice.form === 'review' ? Review : Conflict;
  return (
    <div role="alert">
      <StatusCallout variant="warning" className={styles.notice}>
        <Form {...view} notice={notice} />
      </StatusCallout>
    </div>
  );
}

type FormProps = LocationHierarchyNoticeProps & { notice: HierarchyNotice };

const distinct = (issues: readonly LocationHierarchyIssue[]) => [
  ...new Set(issues.map(({ locationId }) => locationId)),
];

const attentionText = (t: Translator, names: readonly string[]) =>
  names.length === 1
    ? t(key('needsAttention'), { name: names[0] ?? '' })
    : t(key('needAttentionCount'), { count: names.length });

/** Lists older conflicts of other locations, which this location's new parent and book don't affect. */
function Review({ notice, name, locations, books, onReview, onCancel }: FormProps) {
  const t = useTranslation();
  const known = locationIndex(locations);
  const nameOf = (id: string) => known.get(id)?.name ?? name;
  const ids = distinct(notice.reviewIssues);
  return (
    <>
      <h4>{attentionText(t, ids.map(nameOf))}</h4>
      <p>{t(key('legacyHierarchy'))}</p>
      {notice.reviewIssues.map(({ kind, locationId, parentId }) => {
        const child = known.get(locationId);
        const parent = known.get(parentId ?? '');
        return (
          <div key={`${kind} ${locationId}`} className={styles.entry}>
            <p>
              {kind === 'scope' && child && parent
                ? t(key('mismatch'), {
                    child: child.name,
                    childScope: visibilityText(t, books, child.manuscriptId),
                    parent: parent.name,
                    parentScope: visibilityText(t, books, parent.manuscriptId),
                  })
                : t(key('invalid'))}
            </p>
            {onReview && (
              <div className={styles.choices}>
                <Button size="small" onClick={() => onReview(locationId, false)}>
                  {t(key('openLocation'), { name: nameOf(locationId) })}
                </Button>
                <Button size="small" onClick={() => onReview(locationId, true)}>
                  {t(key('chooseParentFor'), { name: nameOf(locationId) })}
                </Button>
              </div>
            )}
          </div>
        );
      })}
      {onCancel && (
        <Button size="small" tone="plain" onClick={onCancel}>
          {t(key('notNow'))}
        </Button>
      )}
    </>
  );
}

/** Explains a conflict that the location's new parent or book would cause, or that is already stored. */
function Conflict(view: FormProps) {
  const t = useTranslation();
  const { notice, name, locations, onReview, onApply, onEdit } = view;
  const known = locationIndex(locations);
  const nameOf = (id: string) => (id !== view.proposal.locationId && known.get(id)?.name) || name;
  const reviewIds = distinct(notice.reviewIssues);
  return (
    <>
      <h4>{t(key('title'))}</h4>
      {view.legacy && <p>{t(key('legacy'))}</p>}
      <p>{describeIssue(t, view)}</p>
      {notice.changedIds.length > 0 && (
        <p>
          {t(key('affected'), {
            count: notice.changedIds.length,
            names: notice.changedIds.map(nameOf).join(', '),
          })}
        </p>
      )}
      {reviewIds.length > 0 && (
        <div className={styles.entry}>
          <p>{attentionText(t, reviewIds.map(nameOf))}</p>
          {onReview && (
            <div className={styles.choices}>
              {reviewIds.map((id) => (
                <Button key={id} size="small" onClick={() => onReview(id, false)}>
                  {t(key('openLocation'), { name: nameOf(id) })}
                </Button>
              ))}
            </div>
          )}
        </div>
      )}
      <p>{t(key('rootAllowed'))}</p>
      {onApply && <Fixes {...view} onApply={onApply} />}
      {!onApply && onEdit && (
        <Button size="small" icon={Pencil} onClick={onEdit}>
          {t('common.edit')}
        </Button>
      )}
    </>
  );
}

function describeIssue(t: Translator, { notice, proposal, name, locations, books }: FormProps): string {
  const { kind, locationId, parentId } = notice.issue;
  const known = locationIndex(locations);
  const parent = known.get(parentId ?? '');
  if (kind !== 'scope' || !parent) return t(key('invalid'));
  const child = known.get(locationId);
  const scopeOf = (location: LocationRecord) =>
    visibilityText(t, books, plannedScope(location, proposal, notice.affectedIds));
  return t(key('mismatch'), {
    child: child && child.id !== proposal.locationId ? child.name : name,
    childScope: child ? scopeOf(child) : visibilityText(t, books, proposal.manuscriptId),
    parent: parent.name,
    parentScope: scopeOf(parent),
  });
}

function Fixes({
  notice: { fixes, issue, changedIds },
  proposal,
  name,
  locations,
  books,
  onApply,
  onChooseParent,
  onCancel,
}: FormProps & { onApply(proposal: LocationHierarchyProposal): void }) {
  const t = useTranslation();
  const known = locationIndex(locations);
  const parent = known.get(proposal.parentLocationId ?? '') ?? known.get(issue.parentId ?? '');
  const { followParent, removeParent, moveSubtree } = fixes;
  const choices: [string, (() => void) | undefined | false][] = [
    [
      followParent?.manuscriptId
        ? t(key('makeBook'), { name, book: bookText(t, books, followParent.manuscriptId) })
        : t(key('makeWorkspace'), { name }),
      followParent && (() => onApply(followParent)),
    ],
    [
      t(key('removeNamedParent'), { parent: parent?.name ?? t(key('parentUnavailable')) }),
      removeParent && (() => onApply(removeParent)),
    ],
    [
      t(key('applySubtree'), {
        scope: bookText(t, books, proposal.manuscriptId),
        count: changedIds.length,
      }),
      moveSubtree && (() => onApply(moveSubtree)),
    ],
    [t(key('chooseParent')), onChooseParent],
    [t('common.cancel'), onCancel],
  ];
  return (
    <>
      <p>{t(key('draftOnly'))}</p>
      <div className={styles.choices}>
        {choices.map(
          ([label, choose]) =>
            choose && (
              <Button key={label} size="small" onClick={choose}>
                {label}
              </Button>
            ),
        )}
      </div>
    </>
  );
}
