import type { PortableAuthorPreferences } from '../../shared/records';
import type { Asset } from './copies';
import type { ListedFile } from './folder';
import type { RecordEntry } from './records';

/** The manifest of a portable folder, which lists its records and files. */
export interface PortableManifest {
  format: string;
  /** 2 if the folder has a file with tags. */
  format_version: 1 | 2;
  metadata_layout?: 'sidecar-v1';
  name: string;
  records: RecordEntry[];
  files: Record<string, ListedFile>;
  preferences: PortableAuthorPreferences;
  warnings: string[];
  assets: Asset[];
  /** The original paths of imported articles, by document id. */
  sourceProvenance?: Record<string, string>;
  incomplete?: 'missing-originals' | 'missing-media';
  canonical_tags?: string;
  legacy_tag_upgrade?: 1;
}
