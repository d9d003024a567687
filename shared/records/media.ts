export interface MediaAssetRecord {
  id: string;
  projectId: string;
  title: string;
  filePath: string;
  mimeType: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface MediaAssetsPage {
  assets: MediaAssetRecord[];
  total: number;
  limit: number;
  offset: number;
  hasMore: boolean;
}

export interface MediaAssetDeleteResult {
  assets: MediaAssetRecord[];
  strippedDocumentCount: number;
}

/** A thumbnail of a cover as a data URL. `width` and `height` are those of the original. */
export interface CoverImage {
  src: string;
  width: number;
  height: number;
}

export type BookCoverRole = 'front' | 'spine' | 'back';
