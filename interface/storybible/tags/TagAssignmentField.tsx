/*
 * Shows the tags of one record as chips and lets the author add, create and remove them. The outer
 * components decide whether there is a field at all and give it a key; the inner one draws what
 * the store of a `TagAssignment` holds. Clicks go to that object, which works out the selection
 * and the pending edit from the current properties. With `onChange` the field offers no saving of
 * its own; without it, an edit stays pending until the author saves or discards it, and leaving
 * asks first.
 */
import { Plus } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { askToDiscard } from '../../session/questions';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Fold, Popup } from '../../ui';
import { olderTagText } from './olderTags';
import styles from './TagAssignmentField.module.css';
import { TagChip } from './TagChip';
import { TagPicker } from './TagPicker';
import { TagAssignment } from './tagAssignment';
import { useTagsEnabled } from './tagEvents';
import type { TagAssignmentFieldProperties } from './tagProperties';

/** The tags of a record, with buttons to add and remove them. */
export function TagAssignmentField(properties: TagAssignmentFieldProperties) {
  // The body is a component of its own, so its hooks run only while tags are enabled. Turning them
  // off unmounts it.
  return useTagsEnabled() ? <TagAssignmentBody {...properties} /> : null;
}

/** The `key` gives another record or workspace a new field, so that late answers for the old one are ignored. */
function TagAssignmentBody(properties: TagAssignmentFieldProperties) {
  const { workspacePath } = useOpenWorkspace();
  const { projectId, entityType, entityId } = properties.owner;
  if (!workspacePath) return null;
  // JSON keeps the four parts apart. Simply joined, different parts could give the same key, as
  // "a:b" and "c" do with "a" and "b:c".
  const key = JSON.stringify([workspacePath, projectId, entityType, entityId]);
  return <AssignedTags key={key} {...properties} workspacePath={workspacePath} />;
}

type Properties = TagAssignmentFieldProperties & { workspacePath: string };

function useTagAssignment(properties: Properties): TagAssignment {
  // The assignment is created once but outlives many renders, so it reads the properties through
  // this ref. Otherwise it would keep calling the `onChange` of the first render.
  const latest = useRef(properties);
  // Without a dependency list this runs after each commit, and before the effect below, so `start`
  // already finds the current properties.
  useLayoutEffect(() => {
    latest.current = properties;
  });
  // Owner and path are read only once. That is enough because a change of either changes the key,
  // which mounts a new field.
  const [assignment] = useState(() => {
    const { owner, workspacePath } = properties;
    const { projectId, entityType, entityId } = owner; // the host refuses other fields
    return new TagAssignment({ projectId, entityType, entityId }, workspacePath, () => latest.current);
  });
  // React calls what `start` returns as the cleanup when the field unmounts.
  useEffect(() => assignment.start(), [assignment]);
  return assignment;
}

function AssignedTags(properties: Properties) {
  const { onChange, disabled = false, readOnly = false } = properties;
  const t = useTranslation();
  const assignment = useTagAssignment(properties);
  const { stored, isReading, isBusy, hasFailed } = useStore(assignment.store, (state) => state);
  // Holds the clicked button, which is both the popup's anchor and the sign that it is open.
  const [picker, setPicker] = useState<Element | null>(null);
  const saveButton = useRef<HTMLButtonElement>(null);

  // Holds all tags to choose from, not just the record's own: the chips are filtered by
  // `selectedIds`, and the picker gets the whole list. An id without a stored tag shows no chip.
  const tags = stored?.tags ?? [];
  const selectedIds = assignment.selectedIds(properties);
  const hasEdit = assignment.pendingEdit(properties) !== null;
  const isWaiting = disabled || isBusy || isReading;
  const discard = () => {
    assignment.discard();
    setPicker(null);
  };
  // With `onChange` an edit isn't unsaved here: the save and cancel buttons stay hidden, and
  // leaving isn't held up.
  const isUnsaved = !onChange && hasEdit;
  useUnsavedForm({
    field: saveButton,
    saving: isBusy,
    isUnsaved: () => isUnsaved,
    // `discard` also closes the picker, so the question and the cancel button leave the field in
    // the same state.
    mayLeave: (resume) => !isUnsaved || askToDiscard(t('tags.discardAssignments'), discard, resume),
  });

  return (
    <section aria-label={t('tags.title')} aria-busy={isBusy} data-tag-assignment className={styles.field}>
      <span aria-hidden="true" className={readOnly ? 'caps' : styles.label}>
        {t('tags.title')}
      </span>
      <div className={styles.chips}>
        {tags
          .filter(({ id }) => selectedIds.includes(id))
          .map((tag) => (
            <TagChip
              key={tag.id}
              tag={tag}
              interactive
              compact
              disabled={isWaiting}
              navigationDisabled={hasEdit}
              onRemove={readOnly ? undefined : () => assignment.remove(tag.id)}
            />
          ))}
        {readOnly && stored && selectedIds.length === 0 && (
          <span className={styles.none}>{t('storyBible.shared.notSet')}</span>
        )}
        {!readOnly && (
          <Button
            tone="plain"
            size="small"
            icon={Plus}
            aria-haspopup="dialog"
            aria-expanded={picker !== null}
            disabled={!stored || isWaiting}
            onClick={(event) => setPicker(picker ? null : event.currentTarget)}
          >
            {t('tags.addTag')}
          </Button>
        )}
      </div>
      {picker && (
        <Popup
          keepHeight
          anchor={picker}
          label={t('tags.addTag')}
          width={240}
          onClose={() => setPicker(null)}
        >
          <TagPicker
            tags={tags}
            selectedIds={selectedIds}
            onClose={() => setPicker(null)}
            onPick={(id) => {
              assignment.add(id);
              setPicker(null);
            }}
            onCreate={async (name) => {
              // Creating can fail, so the picker closes only after a success. Picking a tag closes
              // it at once.
              if (await assignment.create(name)) setPicker(null);
            }}
          />
        </Popup>
      )}
      {isUnsaved && (
        <div className={styles.actions}>
          <Button ref={saveButton} size="small" disabled={isWaiting} onClick={() => void assignment.save()}>
            {t('tags.save')}
          </Button>
          <Button tone="plain" size="small" disabled={isWaiting} onClick={discard}>
            {t('tags.cancel')}
          </Button>
        </div>
      )}
      {hasFailed && (
        <p role="alert" className={styles.failure}>
          {t('tags.assignmentFailed')}
        </p>
      )}
      {stored && stored.legacyIssues.length > 0 && (
        <Fold title={t('tags.olderAttention')} className={styles.older}>
          <p>{t('tags.olderPreserved')}</p>
          <ul>
            {stored.legacyIssues.map((text, at) => (
              <li key={at}>{olderTagText(text)}</li>
            ))}
          </ul>
        </Fold>
      )}
    </section>
  );
}
