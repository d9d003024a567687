import { useEffect } from 'react';
import type {
  PortableExportResult,
  PortableImportPreview,
  PortableImportResult,
  PortableLocationProblem,
  WorkspaceSnapshot,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { createStore, useStore } from '../../session/observable';
import { withoutInput } from '../../session/switchWorkspace';
import { saveEverything } from '../../session/unsavedWork';
import { useToast } from '../../ui/toasts';
import { type PortableOperation, portableFailureMessage } from './failures';
import { capturePortablePreferences } from './preferences';

/** Why the last operation has failed. */
interface Trouble {
  error: string;
  diagnostic?: string;
  location?: PortableLocationProblem;
}

interface State {
  isBusy: boolean;
  trouble: Trouble | null;
  preview: PortableImportPreview | null;
  name: string;
  exported: PortableExportResult | null;
  imported: PortableImportResult | null;
}

const NOTHING: State = {
  isBusy: false,
  trouble: null,
  preview: null,
  name: '',
  exported: null,
  imported: null,
};

/** Outside the component: an export may take long, and the author may leave the page and come back for the result. */
const store = createStore(NOTHING);

const LOCATION_TITLE = 'storyBible.locations.hierarchyGuard.portableTitle';

/** Exports the workspace as a folder of readable files, or imports such a folder. Only one operation runs at a time. */
export function usePortableBackup({
  onWorkspaceRestored,
  onImported,
  onOpenLocation,
}: {
  onWorkspaceRestored(snapshot: WorkspaceSnapshot): void;
  onImported(): void;
  onOpenLocation?(projectId: string, locationId: string): void;
}) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { workspace } = window.lorewick;
  const state = useStore(store, (current) => current);
  // When the author leaves the page, results that have been shown are removed.
  useEffect(
    () => () => {
      if (!store.getState().isBusy) store.setState(NOTHING);
    },
    [],
  );

  const findLocationProblem = () => workspace.portableLocationProblem().catch(() => null);

  async function describe(failure: unknown, operation: PortableOperation): Promise<Trouble> {
    const { key, diagnostic, locationReference } = portableFailureMessage(failure, operation);
    if (!locationReference) {
      const text = t(`settings.portable.${key}`);
      return { error: diagnostic ? `${text} [${diagnostic}]` : text };
    }
    const problem = await findLocationProblem();
    const location = problem?.reference === locationReference ? problem : undefined;
    return { error: t(LOCATION_TITLE), diagnostic, location };
  }

  async function run(operation: PortableOperation, action: () => Promise<void>): Promise<void> {
    store.setState({ isBusy: true, trouble: null });
    try {
      await action();
    } catch (failure) {
      console.error(failure);
      const trouble = await describe(failure, operation);
      store.setState({ trouble });
      // An export may take long. An author who has left the page would rely on a copy that doesn't exist.
      if (operation === 'export') showToast(trouble.error, 'error', { lasting: true });
    } finally {
      store.setState({ isBusy: false });
    }
  }

  const forgetResult = () => store.setState({ exported: null, imported: null });

  return {
    ...state,
    setName: (name: string) => store.setState({ name }),
    exportCopy: () =>
      run('export', async () => {
        forgetResult();
        await saveEverything(); // a text that can't be saved is named in a message, and exported as last saved
        const { ticket, databasePath, projectIds } = await workspace.portableSource();
        const preferences = capturePortablePreferences(databasePath, projectIds);
        store.setState({ exported: await workspace.exportPortable({ ticket, preferences }) });
      }),
    openCopy: () =>
      run('import', async () => {
        forgetResult();
        const found = await workspace.previewPortable();
        if (!found) return;
        store.setState({ preview: found, name: found.name });
      }),
    confirm: (ticket: string) =>
      run('import', async () => {
        const { name } = store.getState();
        try {
          store.setState({ imported: await workspace.confirmPortable({ ticket, name }) });
        } finally {
          store.setState({ preview: null }); // the host accepts a ticket only once, also if the import fails
        }
        onImported();
      }),
    cancel() {
      workspace.cancelPortable().catch((error) => console.error(error));
      store.setState({ preview: null });
    },
    openFolder: () => run('open', () => workspace.openPortableFolder()),
    openWorkspace: (path: string) =>
      run('open', async () => {
        const choice = choose();
        await saveEverything(); // if a text can't be saved, the host keeps the old workspace open
        if (!choice.isLast()) return;
        const { snapshot } = await withoutInput(() => workspace.switchDirectory(path));
        forgetResult();
        onWorkspaceRestored(snapshot);
      }),
    /** Opens the story's location that prevents the export, unless the author has fixed it or changed the workspace. */
    async openLocation(shown: PortableLocationProblem) {
      const choice = choose();
      const current = await findLocationProblem();
      const problem =
        current?.reference === shown.reference && current.locationId === shown.locationId ? current : null;
      if (!choice.isLast()) return;
      if (problem) onOpenLocation?.(problem.projectId, problem.locationId);
      else store.setState({ trouble: { error: t(LOCATION_TITLE) } });
    },
  };
}

export type PortableBackup = ReturnType<typeof usePortableBackup>;
