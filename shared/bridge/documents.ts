import type { ArticleKind, ManuscriptKind } from '../books/manuscriptKinds';
import type {
  ActivityRecord,
  ActivityRestoreResult,
  BookCoverRole,
  BookStructureItem,
  DocumentCommentRecord,
  DocumentRecord,
  DocumentResult,
  DocumentRevisionRecord,
  DocumentSaveInput,
  ImportProgress,
  ManuscriptImportPreview,
  ManuscriptStatus,
  NoteColorId,
  ParagraphStyle,
  SectionKind,
  WorkspaceSnapshot,
} from '../records';
import { event, request } from './define';

/** Identifies a book: most requests about one also need its project. */
type Book = { projectId: string; manuscriptId: string };

export const documents = {
  getInitialDocument: request<[], WorkspaceSnapshot>('lorewick:workspace:get-initial-document'),
  /** With a `databasePath`, the document is saved only while that workspace is open. */
  saveDocument: request<[input: DocumentSaveInput, databasePath?: string], { document: DocumentRecord }>(
    'lorewick:documents:save',
    ['id'],
    'any',
  ),
  createWorkspaceDocument: request<
    [
      input: {
        projectId: string;
        type: 'note' | 'research' | 'article';
        title?: string;
        parentId?: string | null;
        articleKind?: ArticleKind | null;
        sourceUrl?: string | null;
      },
    ],
    DocumentResult
  >('lorewick:documents:create-workspace-document', ['projectId']),
  deleteDocument: request<[input: { documentId: string }], DocumentRecord[]>('lorewick:documents:delete', [
    'documentId',
  ]),
  setWordGoal: request<[input: { documentId: string; wordGoal: number | null }], DocumentResult>(
    'lorewick:documents:set-word-goal',
    ['documentId'],
  ),
  setNoteColor: request<[input: { documentId: string; colorId: NoteColorId | null }], DocumentResult>(
    'lorewick:documents:set-note-color',
    ['documentId'],
  ),
  updateNoteMetadata: request<
    [input: { documentId: string; parentId?: string | null; tags?: string | null }],
    DocumentResult
  >('lorewick:documents:update-note-metadata', ['documentId']),
  importDocuments: request<
    [input: { projectId: string; filePaths?: string[] }],
    { importedDocuments: DocumentRecord[]; documents: DocumentRecord[]; canceled?: true }
  >('lorewick:documents:import', ['projectId']),
  onImportProgress: event<ImportProgress>('lorewick:documents:import-progress'),
  listRevisions: request<[input: { documentId: string; limit?: number }], DocumentRevisionRecord[]>(
    'lorewick:documents:list-revisions',
    ['documentId'],
  ),
  restoreRevision: request<
    [input: { revisionId: string }],
    DocumentResult & { revisions: DocumentRevisionRecord[] }
  >('lorewick:documents:restore-revision', ['revisionId']),
  createManuscript: request<
    [
      input: {
        projectId: string;
        title?: string;
        subtitle?: string | null;
        manuscriptKind?: ManuscriptKind | null;
        manuscriptStatus?: ManuscriptStatus;
        coverImagePath?: string | null;
      },
    ],
    DocumentResult
  >('lorewick:documents:create-manuscript', ['projectId']),
  createChapter: request<[input: Book & { parentId?: string | null; title?: string }], DocumentResult>(
    'lorewick:documents:create-chapter',
    ['projectId', 'manuscriptId'],
  ),
  createBookPart: request<[input: Book & { title?: string }], DocumentResult>(
    'lorewick:documents:create-book-part',
    ['projectId', 'manuscriptId'],
  ),
  savePartDetails: request<
    [
      input: Book & {
        partId: string;
        label: string;
        title: string;
        description?: string;
        includeDescription: boolean;
      },
    ],
    DocumentResult
  >('lorewick:documents:save-part-details', ['partId', 'projectId', 'manuscriptId']),
  createBookSection: request<
    [input: Book & { sectionKind: SectionKind; title?: string; content?: string }],
    DocumentResult
  >('lorewick:documents:create-book-section', ['projectId', 'manuscriptId']),
  createBookFullPageImage: request<
    [
      input: Book & {
        imagePath: string;
        altText: string;
        printExtent: string;
        verticalAlign: string;
        title?: string;
      },
    ],
    DocumentResult
  >('lorewick:documents:create-book-full-page-image', ['projectId', 'manuscriptId']),
  reorderBookStructure: request<[input: Book & { items: BookStructureItem[] }], DocumentRecord[]>(
    'lorewick:documents:reorder-book-structure',
    ['projectId', 'manuscriptId'],
  ),
  setManuscriptCover: request<
    [input: { manuscriptId: string; coverImagePath: string | null }],
    DocumentResult
  >('lorewick:documents:set-manuscript-cover', ['manuscriptId']),
  setBookCoverComponent: request<
    [input: Book & { role: BookCoverRole; mediaId: string | null }],
    DocumentResult
  >('lorewick:documents:set-book-cover-component', ['projectId', 'manuscriptId']),
  setManuscriptStatus: request<
    [input: { manuscriptId: string; manuscriptStatus: ManuscriptStatus }],
    DocumentResult
  >('lorewick:documents:set-manuscript-status', ['manuscriptId']),
  setManuscriptKind: request<
    [input: { manuscriptId: string; manuscriptKind: ManuscriptKind }],
    DocumentResult
  >('lorewick:documents:set-manuscript-kind', ['manuscriptId']),
  setManuscriptParagraphStyle: request<[input: Book & { paragraphStyle: ParagraphStyle }], DocumentRecord[]>(
    'lorewick:documents:set-manuscript-paragraph-style',
    ['projectId', 'manuscriptId'],
  ),
  setManuscriptLayoutSettings: request<
    [input: { manuscriptId: string; layoutSettings: string }],
    DocumentResult
  >('lorewick:documents:set-manuscript-layout-settings', ['manuscriptId']),
  analyzeBookManuscript: request<[input: Book & { format: 'docx' | 'md' }], ManuscriptImportPreview | null>(
    'lorewick:book-import:analyze',
    ['projectId', 'manuscriptId'],
  ),
  cancelBookManuscriptImport: request<[analysisId: string], void>('lorewick:book-import:cancel', 'any'),
  confirmBookManuscriptImport: request<
    [input: Book & { analysisId: string; mode: 'detected' | 'single-chapter' }],
    DocumentRecord[]
  >('lorewick:book-import:confirm', ['analysisId', 'projectId', 'manuscriptId']),
};

export const activity = {
  list: request<[projectId: string, limit?: number], ActivityRecord[]>(
    'lorewick:activity:list',
    'text',
    'any',
  ),
  restore: request<[input: { activityId: string; limit?: number }], ActivityRestoreResult>(
    'lorewick:activity:restore',
    ['activityId'],
  ),
  clear: request<[input: { projectId: string }], ActivityRecord[]>('lorewick:activity:clear', ['projectId']),
};

export const comments = {
  list: request<[documentId: string], DocumentCommentRecord[]>('lorewick:comments:list', 'text'),
  countBook: request<[input: Book], number>('lorewick:comments:count-book', ['projectId', 'manuscriptId']),
  create: request<
    [input: { projectId: string; documentId: string; body: string; excerpt: string }],
    DocumentCommentRecord
  >('lorewick:comments:create', ['projectId', 'documentId']),
  update: request<[input: { commentId: string; body: string }], DocumentCommentRecord>(
    'lorewick:comments:update',
    ['commentId'],
  ),
  delete: request<[input: { commentId: string }], void>('lorewick:comments:delete', ['commentId']),
  restore: request<[comment: DocumentCommentRecord], DocumentCommentRecord>('lorewick:comments:restore', [
    'id',
    'projectId',
    'documentId',
  ]),
};
