import type { PortableAuthorPreferences } from '../../shared/records';
import type { Asset } from './copies';
import type { ListedFile } from './folder';
import type { RecordEntry } from './records';

/** The list of all that a portable folder holds, as its last file tells it. */
export interface PortableManifest {
  format: string;
  /** 2 with the file of tags. */
  format_version: 1 | 2;
  metadata_layout?: 'sidecar-v1';
  name: string;
  records: RecordEntry[];
  files: Record<string, ListedFile>;
  preferences: PortableAuthorPreferences;
  warnings: string[];
  assets: Asset[];
  /** By document: where the file of an imported article once lay. */
  sourceProvenance?: Record<string, string>;
  incomplete?: 'missing-originals' | 'missing-media';
  canonical_tags?: string;
  legacy_tag_upgrade?: 1;
}
