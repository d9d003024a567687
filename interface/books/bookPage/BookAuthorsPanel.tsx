/*
 * Lists authors with a checkbox each, which credits them in one book or takes the credit back.
 * `BookAuthorsPanel` checks whether the 'authors' section is enabled, and `Authors` draws the
 * list. The authors and the credited ids come from `useBookAuthors`, and a changed checkbox goes
 * back to it through `credit`.
 */
import { useState } from 'react';
import { isNavSectionEnabled } from '../../../shared/features/sections';
import type { ContributorRecord } from '../../../shared/records';
import { useImageSource } from '../../editor/images/useImageSource';
import { useTranslation } from '../../i18n';
import { initialsOf } from '../../storybible/fields/StoryBibleEntityAvatar';
import { Avatar, Button, Checkbox, Skeleton } from '../../ui';
import { Panel } from '../../ui/Panel';
import styles from '../../ui/panels.module.css';
import { useBookAuthors } from './useBookAuthors';

interface BookAuthorsProperties {
  projectId: string;
  manuscriptId: string;
  enabledPluginIds: readonly string[];
  onOpenAuthors(): void;
}

/** Chooses the authors who are credited in a book. Its state belongs to that book: remount it for another. */
export function BookAuthorsPanel(properties: BookAuthorsProperties) {
  // Gives false, which React draws as nothing, when the section is off. `Authors` is then not
  // mounted, so its hooks don't run.
  return isNavSectionEnabled('authors', properties.enabledPluginIds) && <Authors {...properties} />;
}

function Authors({ projectId, manuscriptId, onOpenAuthors }: BookAuthorsProperties) {
  const t = useTranslation();
  const text = (key: string, count = 0) => t(`book.projectPage.authors.${key}`, { count });
  const { authors, credited, credit } = useBookAuthors(projectId, manuscriptId);
  // Counts only credited ids that belong to a listed author: with authors a and b and the credited
  // ids a and x, the result is 1. It is 0 until the authors are there.
  const count = authors?.filter(({ id }) => credited.includes(id)).length ?? 0;
  // Missing `authors` show the skeleton, while an empty array shows the note that there are none.
  return (
    <Panel
      title={text('title')}
      line={text('description')}
      action={
        <Button size="small" onClick={onOpenAuthors}>
          {text('manage')}
        </Button>
      }
    >
      {!authors && <Skeleton label={text('loading')} />}
      {authors?.length === 0 && <p className={styles.none}>{text('empty')}</p>}
      <ul className={styles.authors}>
        {authors?.map((author) => (
          <li key={author.id}>
            <Checkbox
              checked={credited.includes(author.id)}
              onChange={(isCredited) => credit(author.id, isCredited)}
              label={
                <>
                  <Portrait author={author} />
                  <span>
                    {author.name}
                    {author.bio && <small>{author.bio}</small>}
                  </span>
                </>
              }
            />
          </li>
        ))}
      </ul>
      {count > 0 && (
        <p className="meta number">{text(count === 1 ? 'linkedCount' : 'linkedCountPlural', count)}</p>
      )}
    </Panel>
  );
}

/**
 * A component of its own, because a hook can't be called in the loop over the authors. Each
 * portrait thus keeps its own file path, which `useImageSource` can set.
 */
function Portrait({ author }: { author: ContributorRecord }) {
  const [filePath, setFilePath] = useState('');
  const { source } = useImageSource({ filePath, mediaId: author.portraitMediaId }, setFilePath);
  return <Avatar initials={initialsOf(author.name)} src={source} color="#a78bfa" />;
}
