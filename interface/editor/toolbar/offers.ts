import type { Editor } from '@tiptap/core';
import type { CapturedSelection } from '../document/rewrite';

/** What a toolbar needs for its tools beside formatting. */
export interface ToolbarOffers {
  editor: Editor | null;
  /** The project whose images can be inserted. */
  projectId?: string | null;
  commentsEnabled?: boolean;
  canAddComment?: boolean;
  dropCapEnabled?: boolean;
  rewriteEnabled?: boolean;
  onRewriteSelection?: (selection: CapturedSelection) => void;
  onAddComment?: () => void;
}
