import type { Editor } from '@tiptap/core';
import { useEffect, useRef, useState } from 'react';
import { referenceMentionKey } from '../../../shared/library/referenceMentions';
import type { ReferenceMentionCandidate } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import type { MentionRange } from '../../editor/mentions/trigger';
import { choose } from '../../session/navigation/lastChoice';

/** An entry can only mention records of the books that it is associated with. */
export interface MentionScope {
  workspacePath: string;
  bookIds: readonly string[];
  referenceId?: string;
}

interface Offered {
  scope: string;
  query: string;
  candidates: ReferenceMentionCandidate[];
  hasFailed: boolean;
}
const NOTHING: Offered = { scope: '', query: '', candidates: [], hasFailed: false };

/** Finds records of the entry's books for the name being typed. `query` is null while the menu is closed. */
export function useMentionCandidates(
  { workspacePath, bookIds, referenceId }: MentionScope,
  query: string | null,
): Pick<Offered, 'candidates' | 'hasFailed'> {
  const scope = JSON.stringify([workspacePath, referenceId, bookIds]);
  const [offered, setOffered] = useState(NOTHING);
  const books = useRef(bookIds);
  books.current = bookIds;

  useEffect(() => {
    if (query === null || books.current.length === 0) return setOffered(NOTHING);
    let isWanted = true;
    window.lorewick.references.mentions({ workspacePath, bookIds: [...books.current], query }).then(
      (candidates) => isWanted && setOffered({ scope, query, candidates, hasFailed: false }),
      () => isWanted && setOffered({ scope, query, candidates: [], hasFailed: true }),
    );
    return () => {
      isWanted = false;
    };
  }, [workspacePath, scope, query]);

  if (offered.scope !== scope || query === null) return NOTHING;
  if (offered.query === query) return offered;
  // Until the response arrives, the previous candidates are filtered: otherwise the menu would flicker.
  const typed = foldText(query);
  const candidates = offered.candidates.filter(({ label }) => foldText(label).includes(typed));
  return { candidates, hasFailed: false };
}

/**
 * Replaces the typed text by a mention with the record's current name, which the host looks up. Throws if the text was
 * changed or another entry opened meanwhile, or if the entry can't mention the record any more.
 */
export async function insertMention(
  editor: Editor,
  candidate: ReferenceMentionCandidate,
  range: MentionRange,
  scope: () => MentionScope,
): Promise<void> {
  const origin = scope();
  const isAssociated = () => scope().bookIds.includes(candidate.manuscriptId);
  if (!isAssociated()) throw new Error('Reference scope changed.');
  const choice = choose();
  const { projectId, manuscriptId, entityType, entityId } = candidate;
  const mention = await window.lorewick.references.resolveMention({
    workspacePath: origin.workspacePath,
    target: { projectId, manuscriptId, entityType, entityId },
  });
  const isSameEntry =
    scope().workspacePath === origin.workspacePath && scope().referenceId === origin.referenceId;
  const isFound = mention !== null && referenceMentionKey(mention) === referenceMentionKey(candidate);
  if (editor.isDestroyed || !isSameEntry || !isAssociated() || !isFound)
    throw new Error('Reference mention unavailable.');
  const { from, to, query } = range;
  if (editor.state.doc.textBetween(from, to, '\n', '\uFFFC').trimEnd() !== `@${query}`)
    throw new Error('Mention text changed.');
  editor.commands.insertEntityMention(mention, range);
  // Focuses the editor at once, so that the next letter typed lands behind the name.
  if (choice.isLast() || editor.view.hasFocus()) editor.view.focus();
}
