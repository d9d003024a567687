/**
 * Views of other folders that the book page and the research lists show. To put one in, replace its null:
 *   TagChip: lazy(async () => ({ default: (await import('../../library/tags/TagChip')).TagChip })),
 * What isn't there yet is left out, with the button that would open it.
 */
import type { ComponentType } from 'react';
import type { DocumentRecord, LinkEntityType, TagRecord, Terminology } from '../../../shared/records';
import { NotesPanel } from '../../library/notes/NotesPanel';
import { TagAssignmentField, TagChip } from '../../library/tags';
import { ExportBookDialog } from '../../preview/export/ExportBookDialog';
import type {
  ProjectPageProperties,
  SessionCallbacks,
  TitlePageMode,
} from '../../shell/pages/pageProperties';
import { LinksPanel } from '../../storybible/links/LinksPanel';
import { BookMissingConnectionsPanel } from '../../storybible/references/BookMissingConnectionsPanel';
import { ImportManuscriptDialog } from '../import/ImportManuscriptDialog';

interface DialogProperties extends Pick<SessionCallbacks, 'onDocumentsChanged'> {
  open: boolean;
  onClose(): void;
}

interface BookViewProperties {
  TagAssignmentField: { owner: { projectId: string; entityType: 'document'; entityId: string } };
  /** Draws nothing while tags are switched off. */
  TagChip: { tag: TagRecord };
  LinksPanel: {
    workspaceProjectId: string;
    entityType: LinkEntityType;
    entityId: string;
    documents: DocumentRecord[];
    compact: boolean;
    title: string;
    onNavigate(type: string, id: string): void;
    onLinksChanged(): void;
  };
  BookMissingConnectionsPanel: Pick<
    ProjectPageProperties,
    'documents' | 'onDocumentsPatched' | 'onOpenDocument'
  > & { projectId: string; manuscriptId: string };
  NotesPanel: Pick<
    ProjectPageProperties,
    'documents' | 'terms' | 'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument' | 'onLinkNavigate'
  > & { embedded: boolean; projectId: string; projectType: string; parentId: string };
  ImportManuscriptDialog: DialogProperties & { projectId: string; manuscriptId: string };
  ExportBookDialog: DialogProperties & {
    workspaceProjectId: string;
    manuscript: DocumentRecord;
    terms: Terminology;
    enabledPluginIds: string[];
    titlePageMode: TitlePageMode;
    hasCustomTitlePage: boolean;
  };
}

export const views: { [Name in keyof BookViewProperties]: ComponentType<BookViewProperties[Name]> | null } = {
  TagAssignmentField,
  TagChip,
  LinksPanel,
  BookMissingConnectionsPanel,
  NotesPanel,
  ImportManuscriptDialog,
  ExportBookDialog,
};
