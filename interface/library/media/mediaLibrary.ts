import type { DocumentRecord, MediaAssetRecord } from '../../../shared/records';
import { stripAuthorImagesFromHtml } from '../../../shared/text/authorImage';
import { changeUnsavedTexts } from '../../editor/saving/workspaceAutosave';
import { createStore } from '../../session/observable';
import { saveTexts } from '../../session/unsavedWork';

const MEDIA_PAGE_SIZE = 60;

interface MediaState {
  /** The images loaded so far; null before the first response. */
  assets: readonly MediaAssetRecord[] | null;
  total: number;
  hasFailed: boolean;
  isLoadingMore: boolean;
  isImporting: boolean;
}

/** The images of one project, read page by page. */
export class MediaLibrary {
  readonly store = createStore<MediaState>({
    assets: null,
    total: 0,
    hasFailed: false,
    isLoadingMore: false,
    isImporting: false,
  });
  /** Grows with each reload and deletion: responses to earlier list requests are stale and ignored. */
  private listVersion = 0;

  constructor(
    private readonly projectId: string,
    private readonly databasePath: string | null,
  ) {}

  private get loaded(): readonly MediaAssetRecord[] {
    return this.store.getState().assets ?? [];
  }

  private list(offset?: number) {
    const { projectId } = this;
    return window.lorewick.media.listPage({ projectId, limit: MEDIA_PAGE_SIZE, ...(offset && { offset }) });
  }

  load = async (): Promise<void> => {
    this.listVersion += 1;
    const { listVersion } = this;
    this.store.setState({ hasFailed: false });
    try {
      const { assets, total } = await this.list();
      if (listVersion === this.listVersion) this.store.setState({ assets, total });
    } catch {
      if (listVersion === this.listVersion) this.store.setState({ hasFailed: true });
    }
  };

  loadMore = async (): Promise<void> => {
    if (this.store.getState().isLoadingMore) return;
    const { listVersion } = this;
    this.store.setState({ isLoadingMore: true });
    try {
      const { assets, total } = await this.list(this.loaded.length);
      if (listVersion === this.listVersion)
        this.store.setState({ assets: withOthers(this.loaded, assets), total });
    } finally {
      this.store.setState({ isLoadingMore: false });
    }
  };

  import = async (filePaths: string[]): Promise<void> => {
    const { projectId } = this;
    this.store.setState({ isImporting: true });
    try {
      await window.lorewick.media.import({ projectId, filePaths, returnLimit: MEDIA_PAGE_SIZE });
      await this.load();
    } finally {
      this.store.setState({ isImporting: false });
    }
  };

  delete = async (deleted: MediaAssetRecord): Promise<void> => {
    const { id } = deleted;
    await saveTexts(); // an unsaved text, saved after the deletion, would bring the image back
    const returnLimit = Math.max(this.loaded.length, MEDIA_PAGE_SIZE);
    const answer = await window.lorewick.media.delete({ assetId: id, returnLimit });
    this.listVersion += 1;
    const rest = this.loaded.filter((asset) => asset.id !== id);
    const assets = withOthers(answer.assets, rest);
    this.store.setState(({ total }) => ({ assets, total: Math.max(assets.length, total - 1) }));
    if (this.databasePath) changeUnsavedTexts(this.databasePath, (html) => withoutImage(html, deleted).html);
  };

  /** Resolves to false if the image wasn't renamed, e.g. without an open workspace. Rejects if the host refuses. */
  rename = async (asset: MediaAssetRecord, title: string): Promise<boolean> => {
    const { projectId, databasePath } = this;
    if (!databasePath) return false;
    const renamed = await window.lorewick.media.rename({ assetId: asset.id, projectId, title }, databasePath);
    if (!renamed) return false;
    this.store.setState({ assets: this.loaded.map((listed) => (listed.id === asset.id ? renamed : listed)) });
    return true;
  };
}

const withoutImage = (html: string, { id, filePath }: MediaAssetRecord) =>
  stripAuthorImagesFromHtml(html, (image) => image.mediaId === id || image.filePath === filePath);

/** The documents whose text contains the image. */
export const textsWith = (asset: MediaAssetRecord, documents: readonly DocumentRecord[]): DocumentRecord[] =>
  documents.filter(({ content }) => withoutImage(content, asset).removed.length > 0);

/** Joins two lists without duplicates: pages may overlap, and after a deletion the host returns at most 200 images. */
const withOthers = (
  assets: readonly MediaAssetRecord[],
  others: readonly MediaAssetRecord[],
): MediaAssetRecord[] => {
  const known = new Set(assets.map(({ id }) => id));
  return [...assets, ...others.filter(({ id }) => !known.has(id))];
};
