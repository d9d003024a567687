import { describe, expect, test } from 'vitest';
import { createTranslator } from '../i18n';
import { getTerminologyForSection, getTerminologyFromPlugins } from './terminology';

const t = createTranslator('en');

describe('words for books and chapters', () => {
  test.each([
    [['feature:manuscripts'], 'blog', 'Book', 'Chapter'],
    [[], 'blog', 'Post', 'Post'],
    [['blog', 'newsletter'], null, 'Book', 'Piece'],
    [['newsletter'], null, 'Newsletter', 'Issue'],
    [[], null, 'Book', 'Piece'],
  ])('%o in a project of type %s', (enabled, type, manuscript, chapter) =>
    expect(getTerminologyFromPlugins(enabled, type, t)).toMatchObject({ manuscript, chapter }),
  );

  test.each([
    ['manuscripts', ['serial-fiction', 'blog'], 'New Series'],
    ['manuscripts', ['serial-fiction', 'feature:manuscripts'], 'New Book'],
    ['newsletter-issues', ['feature:manuscripts'], 'New Newsletter'],
  ])('the list of %s with %o', (section, enabled, newManuscript) =>
    expect(getTerminologyForSection(section, enabled, t)).toMatchObject({ newManuscript }),
  );
});
