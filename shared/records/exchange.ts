import type { ExportFormat } from '../publication/exportFormats';
import type { BookLabels } from '../publication/previewBook';
import type { SectionKind } from './enumerations';
import type { PortableAuthorPreferences } from './workspace';

export type { ExportFormat };

export interface ExportBookInput {
  projectId: string;
  manuscriptId: string;
  format: ExportFormat;
  presetKey?: string;
  title?: string;
  author?: string;
  coverImagePath?: string | null;
  chapterLabel?: string;
  manuscriptLabel?: string;
  labels?: BookLabels;
  outputPath?: string | null;
  titlePageMode?: string;
  /** The `checksum` of the export whose file is replaced. It isn't if the author has edited it since. */
  replaces?: string;
}

export interface ExportBookResult {
  ok: boolean;
  format: ExportFormat;
  outputPath: string;
  /** Of the file. Unlike its modification time, no drive, clock or sync program changes it. */
  checksum?: string;
  message: string;
}

export interface ManuscriptImportPreview {
  analysisId: string;
  sourceName: string;
  sourceType: 'md' | 'docx';
  items: { kind: string; title: string; sectionKind: SectionKind | null; parentPartIndex: number | null }[];
  warnings: string[];
  wordCount: number;
  parts: number;
  chapters: number;
  matter: number;
  detected: boolean;
}

export interface PortableExportSource {
  ticket: string;
  databasePath: string;
  projectIds: string[];
}

export interface PortableExportInput {
  ticket: string;
  preferences: PortableAuthorPreferences;
}

export interface PortableExportResult {
  path: string;
  name: string;
  counts: Record<string, number>;
  /** Original names of files that the exported copy lacks, because they were missing or unreadable. */
  missingFiles?: string[];
  sourceWarnings?: string[];
}

/** Blocks the export of a workspace: a location whose parent location belongs to another book. */
export interface PortableLocationProblem {
  /** The `reference` in the error message of the failed export, by which the same problem is recognized later. */
  reference: string;
  projectId: string;
  locationId: string;
  name: string;
  conflictName: string;
  parentName: string;
  /** null if the location is shared by all books of its project. */
  bookName: string | null;
  parentBookName: string | null;
}

export interface PortableImportPreview {
  ticket: string;
  name: string;
  counts: Record<string, number>;
  warnings: unknown[];
}

export interface PortableImportResult {
  path: string;
  name: string;
  counts: Record<string, number>;
}

export interface AtticusImportSummary {
  projectId: string;
  projectName: string;
  manuscriptCount: number;
  documentCount: number;
  coverWarnings: string[];
}
