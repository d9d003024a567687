import { useEffect, useMemo, useRef } from 'react';
import { type BookStoryContext, getBookStoryContext } from '../../../shared/books/bookStory';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { useStoryList } from '../../session/storyLists';
import { useLoaded } from '../../session/useLoaded';

interface BookStory {
  /** The book's story bible records; null until all types are loaded. */
  context: BookStoryContext | null;
  commentCount: number;
  links: LinkRecord[];
  hasFailed: boolean;
}

/** The story bible records that belong to a book. They are reloaded whenever the window gets the focus. */
export function useBookStory(
  projectId: string,
  manuscriptId: string,
  documents: DocumentRecord[],
): BookStory {
  const characters = useStoryList('character', projectId);
  const links = useStoryList('link', projectId);
  const locations = useStoryList('location', projectId);
  const events = useStoryList('timeline_event', projectId);
  const organizations = useStoryList('organization', projectId);
  const secrets = useStoryList('secret', projectId);
  const items = useStoryList('item', projectId);
  const comments = useLoaded(JSON.stringify([projectId, manuscriptId]), () =>
    window.lorewick.comments.countBook({ projectId, manuscriptId }),
  );

  const lists = [characters, links, locations, events, organizations, secrets, items];
  const reload = useRef(() => {});
  reload.current = () => {
    for (const { reload } of [...lists, comments]) void reload();
  };
  useEffect(() => {
    const onFocus = () => reload.current();
    window.addEventListener('focus', onFocus);
    return () => window.removeEventListener('focus', onFocus);
  }, []);

  const isRead = lists.every(({ value }) => value !== undefined);
  const context = useMemo(
    () =>
      isRead
        ? getBookStoryContext({
            ...{ projectId, manuscriptId, documents },
            characters: characters.value ?? [],
            links: links.value ?? [],
            locations: locations.value ?? [],
            events: events.value ?? [],
            organizations: organizations.value ?? [],
            secrets: secrets.value ?? [],
            items: items.value?.filter((item) => item.manuscriptId === manuscriptId),
          })
        : null,
    [projectId, manuscriptId, documents, isRead, ...lists.map(({ value }) => value)],
  );
  return {
    context,
    commentCount: comments.value ?? 0,
    links: links.value ?? [],
    hasFailed: comments.hasFailed || lists.some(({ hasFailed }) => hasFailed),
  };
}
