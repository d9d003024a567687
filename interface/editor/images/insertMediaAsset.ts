import type { Editor } from '@tiptap/core';
import type { MediaAssetRecord } from '../../../shared/records';

/** False when nothing was inserted: an asset without a file has nothing to show. */
export const insertEditorMediaAsset = (editor: Editor, asset: MediaAssetRecord): boolean =>
  asset.filePath !== '' &&
  editor
    .chain()
    .focus()
    .insertAuthorImage({ mediaId: asset.id, filePath: asset.filePath, alt: asset.title })
    .run();
