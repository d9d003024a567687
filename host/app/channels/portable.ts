import type { Handlers } from '../../../shared/bridge';
import type { PortableExportStage } from '../../../shared/portableFailures';
import { portableExportDiagnostic, portableExportError } from '../../portable/errors';
import { PortableBackupService } from '../../portable/service';
import type { ShellWindow } from '../../shell';
import { translate } from '../../shell/language';
import { appState, getDatabase } from '../appState';
import { confirmCloseDuring } from '../runningTasks';
import type { Sender } from './sender';

const portableBackups = new PortableBackupService({
  current: getDatabase,
  manager() {
    if (!appState.workspaceManager) throw new Error('Workspace manager is not ready.');
    return appState.workspaceManager;
  },
});

/** Replaces an error by a coded message or a general one. No other detail of it leaves the host. */
async function safePortable<T>(
  operation: () => Promise<T>,
  kind: 'import' | 'export' = 'import',
  stage: PortableExportStage = 'selection',
): Promise<T> {
  try {
    return await operation();
  } catch (error) {
    if (kind === 'export') {
      const failure = portableExportError(stage, error);
      if (!appState.shell.packaged) console.warn('[portable-export]', portableExportDiagnostic(failure));
      throw new Error(failure.message);
    }
    const message = error instanceof Error ? error.message : '';
    const isCoded =
      message.startsWith('PORTABLE_IMPORT_FAILURE:') ||
      ['PORTABLE_IMPORT_MISSING_MEDIA', 'PORTABLE_IMPORT_MISSING_SOURCE'].includes(message);
    throw new Error(
      isCoded
        ? message
        : 'Portable import failed. Use an intact, supported backup; your existing workspace was not replaced.',
    );
  }
}

const pickPortableFolder = (window: ShellWindow, title: string) => async (): Promise<string | null> => {
  const { shell } = appState;
  const [folder = null] = await shell.openDialog(
    { title, choose: 'folder' },
    window.alive ? window : undefined,
  );
  return folder;
};

const preparing = <Result>(task: Promise<Result>): Promise<Result> =>
  confirmCloseDuring('A portable copy is still being prepared.', task);

export const portable = {
  portableSource() {
    return safePortable(() => portableBackups.source(this.window.id), 'export', 'snapshot');
  },
  exportPortable({ ticket, preferences }) {
    const pick = pickPortableFolder(this.window, translate('Export portable copy (Markdown)'));
    return safePortable(
      () => preparing(portableBackups.export(this.window.id, ticket, preferences, pick)),
      'export',
    );
  },
  portableLocationProblem() {
    return portableBackups.locationProblem(this.window.id).catch(() => null);
  },
  previewPortable() {
    const pick = pickPortableFolder(this.window, translate('Import portable copy (Markdown)'));
    return safePortable(() => preparing(portableBackups.preview(this.window.id, pick)));
  },
  confirmPortable({ ticket, name }) {
    return safePortable(() => preparing(portableBackups.confirm(this.window.id, ticket, name)));
  },
  cancelPortable() {
    portableBackups.cancel(this.window.id);
  },
  async openPortableFolder() {
    const path = portableBackups.resultPath(this.window.id);
    if (path !== null && (await appState.shell.openPath(path)))
      throw new Error('The folder could not be opened.');
  },
} satisfies Partial<Handlers<Sender>['workspace']> & ThisType<Sender>;
