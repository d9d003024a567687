import { join } from 'node:path';
import type { Handlers } from '../../../shared/bridge';
import { EXPORT_FORMATS } from '../../../shared/publication/exportFormats';
import { exportBook, exportsFolder } from '../../export/service';
import { translate } from '../../shell/language';
import { trackAnonymousEvent } from '../analytics/consent';
import { appState, getDatabase } from '../appState';
import { requireExportFormatEntitled } from '../gates';
import { confirmCloseDuring } from '../runningTasks';
import type { Sender } from './sender';

export const bookExport: Handlers<Sender>['export'] = {
  async book(input) {
    const { format } = input;
    try {
      const database = getDatabase();
      requireExportFormatEntitled(database, format);
      const result = await confirmCloseDuring(
        'A book is still being exported.',
        exportBook(database, input, appState.shell.printToPdf),
      );
      trackAnonymousEvent({ name: 'export_completed', format });
      return result;
    } catch (error) {
      trackAnonymousEvent({ name: 'export_failed', format, code: 'operation_failed' });
      throw error;
    }
  },
  async pickCoverImage() {
    const [path] = await appState.shell.openDialog(
      {
        title: translate('Choose cover image'),
        choose: 'file',
        filters: [{ name: 'Images', extensions: ['jpg', 'jpeg', 'png', 'webp'] }],
      },
      this.window,
    );
    return path ?? null;
  },
  async pickExportPath({ format, defaultFileName }) {
    const database = getDatabase();
    const folder = exportsFolder(database);
    await database.ensureWorkspaceFolders();
    const { name, extension } = EXPORT_FORMATS[format];
    return appState.shell.saveDialog(
      {
        title: translate('Save exported book'),
        defaultPath: join(folder, defaultFileName),
        filters: [{ name, extensions: [extension] }],
      },
      this.window,
    );
  },
};
