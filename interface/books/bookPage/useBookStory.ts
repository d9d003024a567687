import { useEffect, useMemo, useState } from 'react';
import { type BookStoryContext, getBookStoryContext } from '../../../shared/books/bookStory';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';

async function readStory(projectId: string, manuscriptId: string) {
  const { characters, links, locations, timeline, organizations, secrets, items, comments } = window.lorewick;
  const [cast, linked, places, events, groups, hidden, things, commentCount] = await Promise.all([
    characters.list(projectId),
    links.listProject(projectId),
    locations.list(projectId),
    timeline.list(projectId),
    organizations.list(projectId),
    secrets.list(projectId),
    items.list({ projectId, manuscriptId }),
    comments.countBook({ projectId, manuscriptId }),
  ]);
  return {
    links: linked,
    commentCount,
    entities: {
      characters: cast,
      locations: places,
      events,
      organizations: groups,
      secrets: hidden,
      items: things,
    },
  };
}

interface BookStory {
  /** Null until the first answer. */
  context: BookStoryContext | null;
  commentCount: number;
  links: LinkRecord[];
  hasFailed: boolean;
  reloadLinks(): Promise<void>;
}

/**
 * What of the story bible belongs to a book. It is read again with each `revision` and whenever the window comes back
 * to the front; what was read before stays in view meanwhile.
 */
export function useBookStory(
  projectId: string,
  manuscriptId: string,
  documents: DocumentRecord[],
  revision: number,
): BookStory {
  const [read, setRead] = useState<Awaited<ReturnType<typeof readStory>> | null>(null);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    let isShown = true;
    async function load() {
      setHasFailed(false);
      try {
        const answer = await readStory(projectId, manuscriptId);
        if (isShown) setRead(answer);
      } catch {
        if (isShown) setHasFailed(true);
      }
    }
    void load();
    window.addEventListener('focus', load);
    return () => {
      isShown = false;
      window.removeEventListener('focus', load);
    };
  }, [projectId, manuscriptId, revision]);

  const context = useMemo(
    () =>
      read &&
      getBookStoryContext({ projectId, manuscriptId, documents, links: read.links, ...read.entities }),
    [projectId, manuscriptId, documents, read],
  );
  async function reloadLinks() {
    const links = await window.lorewick.links.listProject(projectId).catch(() => []);
    setRead((held) => held && { ...held, links });
  }
  return {
    context,
    commentCount: read?.commentCount ?? 0,
    links: read?.links ?? [],
    hasFailed,
    reloadLinks,
  };
}
