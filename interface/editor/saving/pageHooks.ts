import type { DeletionGuard } from '../../session/pageHooks';

/** A place of the interface that may hold text which the store doesn't have yet. */
interface PendingSaves {
  /** Ends when everything unsaved has been tried. */
  flush(): Promise<void>;
  hasPendingSave(): boolean;
  /** The text of the document being written. */
  html?(): string | null;
  prepareDelete?(documentId: string): Promise<DeletionGuard>;
}

const members = new Set<PendingSaves>();

const hooks = {
  async __lorewickFlushPendingSave() {
    await Promise.allSettled([...members].map((member) => member.flush()));
  },
  __lorewickHasPendingSave: () => [...members].some((member) => member.hasPendingSave()),
  __lorewickSerializeEditorHtml() {
    for (const member of members) {
      const html = member.html?.();
      if (typeof html === 'string') return html;
    }
    return null;
  },
  async __lorewickPrepareDocumentDelete(documentId: string): Promise<DeletionGuard> {
    const guards = await Promise.all([...members].map((member) => member.prepareDelete?.(documentId)));
    const decide = (decision: keyof DeletionGuard) => () => {
      for (const guard of guards) guard?.[decision]();
    };
    return { commit: decide('commit'), rollback: decide('rollback') };
  },
} satisfies Partial<Window>;

/**
 * Has the window, the host and the session ask this place before they close, leave or delete. The hooks are on the
 * window while there is anybody to ask. Answers how to leave; who leaves with unsaved text loses it.
 */
export function registerPendingSaves(member: PendingSaves): () => void {
  members.add(member);
  Object.assign(window, hooks);
  return () => {
    members.delete(member);
    if (members.size > 0) return;
    for (const name of Object.keys(hooks) as (keyof typeof hooks)[]) delete window[name];
  };
}
