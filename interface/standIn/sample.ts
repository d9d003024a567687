import type { DocumentRecord, ProjectRecord } from '../../shared/records';

export const NOW = '2026-03-15T09:00:00.000Z';
const VARNMOOR = 'varnmoor';
const SKETCHES = 'sketches';

export const sampleProjects = (): ProjectRecord[] => [
  {
    id: VARNMOOR,
    name: 'Varnmoor',
    description: null,
    projectType: 'novel',
    createdAt: NOW,
    updatedAt: NOW,
  },
  {
    id: SKETCHES,
    name: 'Sketches',
    description: null,
    projectType: 'novel',
    createdAt: NOW,
    updatedAt: NOW,
  },
];

const words = (text: string) => ({
  content: `<p>${text}</p>`,
  wordCount: text.split(' ').length,
});

/** Two books with chapters, a note and a blog post, and a book in another project. */
export function sampleDocuments(): DocumentRecord[] {
  const book = (projectId: string, id: string, title: string, chapters: string[]) => [
    newDocument({ id, projectId, type: 'manuscript', title, manuscriptKind: 'novel' }),
    ...chapters.map((chapter, sortOrder) =>
      newDocument({
        id: `${id}-${sortOrder + 1}`,
        projectId,
        parentId: id,
        type: 'chapter',
        title: chapter,
        sortOrder,
        ...words('The tide went out of Orrinmere the way a guest leaves a long dinner.'),
      }),
    ),
  ];
  return [
    ...book(VARNMOOR, 'low-water', 'Low Water at Orrinmere', ['Ebb', 'What the Harbour Owed', 'Neap']),
    ...book(VARNMOOR, 'saltmarrow', 'Saltmarrow', ['The Surveyor', 'Ninety Fathoms of Rope']),
    newDocument({
      id: 'tides',
      projectId: VARNMOOR,
      parentId: 'low-water',
      type: 'note',
      title: 'Tide tables',
      ...words('High water at six.'),
    }),
    newDocument({
      id: 'ferries',
      projectId: VARNMOOR,
      type: 'article',
      title: 'On ferries',
      articleKind: 'blog',
      ...words('Nobody waves to a ferry twice.'),
    }),
    ...book(SKETCHES, 'clock', 'The Hollin Street Clock', ['Noon']),
  ];
}

export const newDocument = (
  change: Partial<DocumentRecord> & Pick<DocumentRecord, 'projectId' | 'type' | 'title'>,
): DocumentRecord => ({
  id: crypto.randomUUID(),
  parentId: null,
  content: '',
  status: 'draft',
  sceneType: null,
  sourceType: null,
  sourcePath: null,
  sourceUrl: null,
  wordCount: 0,
  wordGoal: null,
  sortOrder: 0,
  sectionKind: null,
  coverImagePath: null,
  paragraphStyle: null,
  noteColorId: null,
  tags: null,
  manuscriptKind: null,
  manuscriptStatus: 'draft',
  subtitle: null,
  publicationTarget: null,
  articleKind: null,
  layoutSettings: null,
  createdAt: NOW,
  updatedAt: NOW,
  ...change,
});
