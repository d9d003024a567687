import { useEffect } from 'react';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { storyList, useStoryList } from '../../session/storyLists';

const NONE: LinkRecord[] = [];

/** The project's links. They are reloaded when its documents change, since deleting a document deletes its links. */
export function useProjectLinks(projectId: string, documents: DocumentRecord[]): LinkRecord[] {
  useEffect(() => void storyList('link', projectId).load(), [projectId, documents]);
  return useStoryList('link', projectId).value ?? NONE;
}
