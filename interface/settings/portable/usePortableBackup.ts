import { useState } from 'react';
import type {
  PortableExportResult,
  PortableImportPreview,
  PortableImportResult,
  PortableLocationProblem,
  WorkspaceSnapshot,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { flushEditor } from '../../session/pageHooks';
import { withoutInput } from '../../session/switchWorkspace';
import { type PortableOperation, portableFailureMessage } from './failures';
import { capturePortablePreferences } from './preferences';

/** What the last action left to say. */
interface Trouble {
  error: string;
  diagnostic?: string;
  location?: PortableLocationProblem;
}

const LOCATION_TITLE = 'storyBible.locations.hierarchyGuard.portableTitle';

/** Everything that can be done with portable folders, one thing at a time. */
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
  const { workspace } = window.lorewick;
  const [isBusy, setBusy] = useState(false);
  const [trouble, setTrouble] = useState<Trouble | null>(null);
  const [preview, setPreview] = useState<PortableImportPreview | null>(null);
  const [name, setName] = useState('');
  const [exported, setExported] = useState<PortableExportResult | null>(null);
  const [imported, setImported] = useState<PortableImportResult | null>(null);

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
    setBusy(true);
    setTrouble(null);
    try {
      await action();
    } catch (failure) {
      console.error(failure);
      setTrouble(await describe(failure, operation));
    } finally {
      setBusy(false);
    }
  }

  function forgetResult() {
    setExported(null);
    setImported(null);
  }

  return {
    isBusy,
    trouble,
    preview,
    name,
    setName,
    exported,
    imported,
    exportCopy: () =>
      run('export', async () => {
        forgetResult();
        await flushEditor();
        const { ticket, databasePath, projectIds } = await workspace.portableSource();
        const preferences = capturePortablePreferences(databasePath, projectIds);
        setExported(await workspace.exportPortable({ ticket, preferences }));
      }),
    openCopy: () =>
      run('import', async () => {
        forgetResult();
        const found = await workspace.previewPortable();
        if (!found) return;
        setPreview(found);
        setName(found.name);
      }),
    confirm: (ticket: string) =>
      run('import', async () => {
        setImported(await workspace.confirmPortable({ ticket, name }));
        setPreview(null);
        onImported();
      }),
    cancel() {
      workspace.cancelPortable().catch((error) => console.error(error));
      setPreview(null);
    },
    openFolder: () => run('open', () => workspace.openPortableFolder()),
    openWorkspace: (path: string) =>
      run('open', async () => {
        const { snapshot } = await withoutInput(async () => {
          await flushEditor();
          return workspace.switchDirectory(path);
        });
        onWorkspaceRestored(snapshot);
      }),
    /** Asks once more: the author may have opened another workspace, or mended the location, since the failure. */
    async openLocation(shown: PortableLocationProblem) {
      const current = await findLocationProblem();
      const isSame =
        current?.reference === shown.reference && current.locationId === shown.locationId ? current : null;
      if (isSame) onOpenLocation?.(isSame.projectId, isSame.locationId);
      else setTrouble({ error: t(LOCATION_TITLE) });
    },
  };
}

export type PortableBackup = ReturnType<typeof usePortableBackup>;
