import { useEffect } from 'react';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { storyList, useStoryList } from '../../session/storyLists';

const NONE: LinkRecord[] = [];

/** The links of the project, read again after every change of its documents: what is deleted takes its links along. */
export function useProjectLinks(projectId: string, documents: DocumentRecord[]): LinkRecord[] {
  useEffect(() => void storyList('link', projectId).load(), [projectId, documents]);
  return useStoryList('link', projectId).value ?? NONE;
}
