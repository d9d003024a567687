import type { Handlers } from '../../../shared/bridge';
import { session } from '../session';
import { notBuilt } from './notBuilt';
import type { Sender } from './sender';

export const bookExport: Handlers<Sender>['export'] = {
  ...notBuilt.export,
  async pickCoverImage() {
    const [path] = await session.shell.openDialog(
      {
        title: 'Choose cover image',
        choose: 'file',
        filters: [{ name: 'Images', extensions: ['jpg', 'jpeg', 'png', 'webp'] }],
      },
      this.window,
    );
    return path ?? null;
  },
};
