import { Trash2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { validateLocationHierarchy } from '../../../shared/storybible/locationHierarchy';
import { useTranslation } from '../../i18n';
import { Button, Dialog, StatusCallout } from '../../ui';
import {
  BookSelect,
  ColorSwatches,
  LocationExtendedFieldsSection,
  StoryBiblePortraitPicker,
} from '../fields';
import { storedHierarchy } from './hierarchyNotice';
import { LocationIdentityFields, LocationWritingFields } from './LocationFields';
import styles from './LocationFields.module.css';
import { LocationHierarchyNotice } from './LocationHierarchyNotice';
import {
  applyHierarchy,
  closeDetails,
  hierarchyProposal,
  requestParentChange,
  requestScopeChange,
  reviewHierarchyLocation,
  warnAboutDuplicateName,
} from './locationEditing';
import type { LocationEditDraft, LocationEditSession } from './locationEditSession';
import { locationErrorText } from './locationErrors';
import type { LocationsScreen, LocationsState } from './locationsScreen';
import { openParentPicker, ParentLocationPicker, revealParentPicker } from './ParentLocationPicker';
import type { LocationLists } from './useLocationLists';

interface EditPaneProps {
  screen: LocationsScreen;
  state: LocationsState;
  lists: LocationLists;
  session: LocationEditSession;
  draft: LocationEditDraft;
  projectId: string;
  manuscripts: readonly DocumentRecord[];
  /** Whether the author can choose the location's book. False on the page of one book. */
  withBooks: boolean;
}

/** The dialog that edits one location. */
export function LocationEditPane(view: EditPaneProps) {
  const { screen, state, lists, session, draft, projectId } = view;
  const t = useTranslation();
  const { saving, dirty } = session;
  const close = () => closeDetails(screen);
  const { valid, unchangedLegacyScope } = validateLocationHierarchy(
    hierarchyProposal(session, projectId),
    lists.locations,
  );

  const locationId = draft.original.id;
  const { parentPickerIntent } = state;
  useEffect(() => {
    if (parentPickerIntent !== locationId) return;
    return revealParentPicker(locationId, () => screen.set({ parentPickerIntent: null }));
  }, [screen, locationId, parentPickerIntent]);

  return (
    <Dialog
      title={t('storyBible.locations.editLocation')}
      line={t(
        saving ? 'common.saving' : dirty ? 'common.unsaved' : 'storyBible.locations.editDialogDescription',
      )}
      size="form"
      closesOutside
      onClose={close}
      actions={
        <>
          <Button tone="plain" size="large" disabled={saving} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button
            tone="accent"
            size="large"
            disabled={saving || !(valid || unchangedLegacyScope)}
            onClick={() => void session.save()}
          >
            {t(saving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <Failure message={locationErrorText(t, session.error)} />
      <fieldset disabled={saving} className={styles.form}>
        <EditFields {...view} />
      </fieldset>
    </Dialog>
  );
}

/** An error message that scrolls into view, because the author may be far down the form. */
function Failure({ message }: { message: string }) {
  const notice = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (message) notice.current?.scrollIntoView({ block: 'nearest' });
  }, [message]);
  return (
    <div ref={notice} className={styles.failure}>
      {message && <StatusCallout variant="error">{message}</StatusCallout>}
    </div>
  );
}

function EditFields({
  screen,
  state,
  lists,
  session,
  draft,
  projectId,
  manuscripts,
  withBooks,
}: EditPaneProps) {
  const t = useTranslation();
  const { original, form } = draft;
  const { update } = session;
  const { previousHierarchy } = state;
  const { locations, mediaAssets } = lists;
  const proposal = hierarchyProposal(session, projectId);
  const { manuscriptId } = proposal;
  return (
    <>
      <LocationHierarchyNotice
        {...{ proposal, locations }}
        name={form.name}
        books={manuscripts}
        legacy={!storedHierarchy(original, locations).valid}
        onReview={(id, chooseParent) => reviewHierarchyLocation(screen, id, chooseParent)}
        onApply={(fixed) => applyHierarchy(session, fixed)}
        onCancel={() =>
          previousHierarchy ? applyHierarchy(session, previousHierarchy) : closeDetails(screen)
        }
        onChooseParent={() => openParentPicker(original.id)}
      />
      <div className={styles.head}>
        <StoryBiblePortraitPicker
          {...{ projectId, mediaAssets }}
          name={form.name || original.name}
          color={form.color}
          mediaId={form.imageMediaId}
          label={t('storyBible.locations.locationImage')}
          shape="rounded"
          onChange={(id) => update('imageMediaId', id ?? '')}
        />
        <Button icon={Trash2} tone="plain" onClick={() => screen.openDelete(original.id)}>
          {t('storyBible.locations.deleteLocation')}
        </Button>
      </div>
      <LocationIdentityFields
        {...{ form, update }}
        nameWarning={state.duplicateWarning}
        onNameLeft={() => warnAboutDuplicateName(screen)}
      />
      <ParentLocationPicker
        {...{ projectId, manuscriptId, locations }}
        value={form.parentLocationId}
        locationId={original.id}
        books={manuscripts}
        onChange={(id) => requestParentChange(screen, id)}
      />
      {withBooks && (
        <BookSelect
          label={t('storyBible.shared.bookScope')}
          documents={manuscripts}
          value={form.manuscriptId}
          onChange={(id) => requestScopeChange(screen, id || null)}
        />
      )}
      <LocationWritingFields {...{ form, update, projectId }} locationId={original.id} descriptionRows={5} />
      <div className={styles.wide}>
        <ColorSwatches value={form.color} onChange={(color) => update('color', color)} />
      </div>
      <div className={styles.wide}>
        <LocationExtendedFieldsSection
          {...{ form, projectId }}
          timelineEvents={lists.timelineEvents.filter((event) => event.manuscriptId === manuscriptId)}
          updateField={(field, value) =>
            update(field as keyof typeof form, value as (typeof form)[keyof typeof form])
          }
        />
      </div>
    </>
  );
}
