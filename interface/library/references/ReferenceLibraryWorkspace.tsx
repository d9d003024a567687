/*
 * Lays out the library as a list beside the open entry, with a dialog for a new entry and another
 * for leaving a draft. A `ReferencesScreen` holds the state and the actions. This component
 * creates it, gives it translation and focus functions, and passes it to the list, the form and
 * the buttons. A click calls a method of the screen, and the result comes back through `useStore`.
 * The order of the effects matters: `around` is set in a layout effect, so it is in place before
 * `enter` runs and before `focusId` opens an entry.
 */
import { ArrowLeft, Library, Plus, Quote, Trash2 } from 'lucide-react';
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { referenceDisplayTitle } from '../../../shared/library/referenceText';
import { useTranslation } from '../../i18n';
import { useKeptForm } from '../../session/drafts';
import type { Choice } from '../../session/navigation/lastChoice';
import { useStore } from '../../session/observable';
import type { SessionCallbacks } from '../../session/pageProperties';
import { useUnsavedForm } from '../../session/unsavedWork';
import { DraftLeaveDialog } from '../../storybible/DraftLeaveDialog';
import { Button, Dialog, EmptyState, PageHead, StatusCallout } from '../../ui';
import { ReferenceEntryForm, ReferenceFormActions } from './ReferenceEntryForm';
import styles from './ReferenceLibraryWorkspace.module.css';
import { ReferenceList } from './ReferenceList';
import type { ReferenceRichEditorHandle } from './ReferenceRichEditor';
import { ReferencesScreen } from './referencesScreen';

interface ReferenceLibraryWorkspaceProperties {
  workspacePath: string;
  /** The id of an entry to open. `onFocusHandled` is called afterwards. */
  focusId: string | null;
  onMentionNavigate: SessionCallbacks['onReferenceMentionNavigate'];
  onFocusHandled(): void;
}

/** The reference library, with quotes, names and other texts for any book: a list, and the open entry. */
export const ReferenceLibraryWorkspace = (properties: ReferenceLibraryWorkspaceProperties) => (
  <Workspace key={properties.workspacePath} {...properties} />
);

/**
 * Mounted with the workspace path as its key, so another workspace gets a new instance with its
 * own screen, refs and form id.
 */
function Workspace({
  workspacePath,
  focusId,
  onFocusHandled,
  onMentionNavigate,
}: ReferenceLibraryWorkspaceProperties) {
  const t = useTranslation();
  // Created once per mount. A path that changed later would not reach the screen, hence the key.
  const [screen] = useState(() => new ReferencesScreen(workspacePath));
  const content = useRef<ReferenceRichEditorHandle>(null);
  const newButton = useRef<HTMLButtonElement>(null);
  // Has no dependency list, so it runs after each render and the screen gets the current `t`.
  useLayoutEffect(() => {
    // Waits for the next frame, because the element to focus may not be rendered yet.
    const next = (choice: Choice, focus: () => void) =>
      void requestAnimationFrame(() => choice.isLast() && focus());
    screen.around = {
      t,
      focusContent: (choice) => next(choice, () => content.current?.focus()),
      focusNewButton: (choice) => next(choice, () => newButton.current?.focus()),
    };
  });
  useEffect(() => {
    // Also the retry action after a failed load, so `enter` can run again without a `leave` in
    // between.
    screen.enter();
    return screen.leave;
  }, [screen]);
  useUnsavedForm(screen);
  // Follows the effect that enters the screen, so `enter` is called before `open` on the first
  // mount. The callback is left out of the dependencies, because a new function from the parent
  // must not open the entry again.
  useEffect(() => {
    if (!focusId) return;
    screen.open(focusId);
    onFocusHandled();
  }, [screen, focusId]);

  const state = useStore(screen.store, (now) => now);
  const { selected, isCreating, isBusy, error, pending, form: typed, baseline } = state;
  const keptId = selected || isCreating ? screen.keptId(selected) : null;
  // Only a form with changes is handed over, together with the baseline it was typed against.
  // Otherwise null is passed.
  useKeptForm(keptId, screen.dirty ? { baseline, form: typed } : null);
  const formId = useId();
  // Shared by the detail pane and the dialog. `isCreating` lets only one of them render the form,
  // so the id and the `content` ref belong to one form at a time.
  const form = { screen, workspacePath, id: formId, content, onMentionNavigate };
  // Appears in the side column, or inside the dialog during creation. Only a failed load offers a
  // retry.
  const failure = error && (
    <StatusCallout variant="error">
      <p>{t(error)}</p>
      {error === 'references.loadFailed' && (
        <Button size="small" onClick={screen.enter}>
          {t('tags.retry')}
        </Button>
      )}
    </StatusCallout>
  );
  // `|| undefined` leaves the attribute out when nothing is selected. React would write `false` as
  // the text "false", and a selector for the mere attribute would still match.
  return (
    <div className={styles.workspace} data-open={selected !== null || undefined}>
      <div className={styles.side}>
        <PageHead icon={Library} eyebrow={t('nav.library')} title={t('references.titlePage')}>
          <Button
            ref={newButton}
            tone={selected ? 'ghost' : 'accent'}
            icon={Plus}
            disabled={isBusy}
            onClick={screen.create}
          >
            {t('references.new')}
          </Button>
        </PageHead>
        <p className={styles.purpose}>{t('references.purpose')}</p>
        {!isCreating && failure}
        <ReferenceList screen={screen} />
      </div>
      <section aria-label={t('references.singular')} className={styles.detail}>
        {selected && !isCreating ? (
          <>
            <Head screen={screen} />
            <ReferenceEntryForm {...form}>
              <div className={styles.actions}>
                <ReferenceFormActions screen={screen} form={formId} />
              </div>
            </ReferenceEntryForm>
          </>
        ) : (
          <EmptyState icon={Quote}>{t('references.selectReference')}</EmptyState>
        )}
      </section>
      {isCreating && (
        <Dialog
          size="form"
          title={t('references.new')}
          closeLabel={t('references.cancel')}
          onClose={screen.back}
          actions={<ReferenceFormActions screen={screen} form={formId} size="large" />}
        >
          <ReferenceEntryForm {...form}>{failure}</ReferenceEntryForm>
        </Dialog>
      )}
      {pending && (
        <DraftLeaveDialog
          entity="references"
          busy={isBusy}
          error={error && t(error)}
          onSave={() => void screen.saveAndLeave()}
          onDiscard={screen.discardAndLeave}
          onStay={screen.stay}
        />
      )}
    </div>
  );
}

/**
 * The heading is derived from the form and not from the stored entry, so it follows the typing
 * before a save.
 */
function Head({ screen }: { screen: ReferencesScreen }) {
  const t = useTranslation();
  const { form, isBusy } = useStore(screen.store, (state) => state);
  return (
    <header className={styles.head}>
      <Button tone="plain" icon={ArrowLeft} disabled={isBusy} onClick={screen.back}>
        {t('references.back')}
      </Button>
      <Button tone="plain" icon={Trash2} disabled={isBusy} onClick={() => void screen.remove()}>
        {t('references.delete')}
      </Button>
      <h2>{referenceDisplayTitle(form)}</h2>
    </header>
  );
}
