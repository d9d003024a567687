import { useEffect, useState } from 'react';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';

const NONE: LinkRecord[] = [];

/** The links of the project, read again after every change of its documents. */
export function useProjectLinks(projectId: string, documents: DocumentRecord[]): LinkRecord[] {
  const [held, setHeld] = useState({ projectId, links: NONE });
  useEffect(() => {
    let isCurrent = true;
    const hold = (links: LinkRecord[]) => isCurrent && setHeld({ projectId, links });
    window.lorewick.links.listProject(projectId).then(hold, () => hold(NONE));
    return () => {
      isCurrent = false;
    };
  }, [projectId, documents]);
  return held.projectId === projectId ? held.links : NONE;
}
