import type { LorewickDatabase } from '../workspace/lorewickDatabase';

interface TestDocument {
  type: string;
  title: string;
  content?: string;
  section_kind?: string;
  subtitle?: string;
  layout_settings?: string;
  paragraph_style?: string;
  cover_image_path?: string;
  children?: TestDocument[];
}

const STRUCTURED = JSON.stringify({ partMetadataVersion: 1, includeDescription: true });

/** A book with many kinds of content that authors write, paste and import. */
export const richBook = (picture: string, cover: string): TestDocument => ({
  type: 'manuscript',
  title: 'Νερό & Φως',
  subtitle: 'Ένα <μυθιστόρημα>',
  cover_image_path: cover,
  layout_settings: JSON.stringify({ dropCap: true }),
  children: [
    { type: 'section', section_kind: 'dedication', title: 'Dedication', content: '<p>Στη Μαρία</p>' },
    {
      type: 'part',
      title: 'Μέρος Α΄',
      subtitle: 'Η ακτή',
      layout_settings: STRUCTURED,
      content: `<p>Where the <em>tide</em> turns.</p><p><img src="${picture}"></p>`,
      children: [
        {
          type: 'chapter',
          title: 'Το πρώτο',
          paragraph_style: 'indented',
          content: [
            '<p>Η θάλασσα&nbsp;ήταν ήσυχη\f και <strong>κρύα </strong>σαν γυαλί.</p>',
            '<p>1984. It was cold.<br lang="el">- No, he said.</p>',
            '<p data-scene-break="true" data-scene-break-style="dots" class="editor-scene-break">· · ·</p>',
            `<figure data-author-image="true" data-align="left" data-wrap="text" data-width-percent="40"><img src="${picture}" alt="The quay"><figcaption></figcaption></figure>`,
            '<blockquote><p>…the end.</p><p>Next morning…</p></blockquote>',
            '<ol><li><p>one</p><ul><li>inner</li></ul><p>below</p></li><li><p>two</p><p>more</p><pre><code>c\nd</code></pre></li></ol>',
            '<div data-page-break="true"></div>',
            '<pre><code>a\n\n\n\nb</code></pre>',
            '<p>A <span data-entity-mention="true">name</span>, <a href="example.org">a link</a>.</p>',
          ].join(''),
        },
        {
          type: 'chapter',
          title: ' ',
          content: '<ol start="3"><li>three</li></ol><table><tr><td>a</td><td>b</td></tr></table>',
        },
      ],
    },
    { type: 'section', section_kind: 'about_author', title: 'About', content: '' },
  ],
});

/** Inserts a book directly into the database, without the checks of the application. */
export function addBook(
  ws: LorewickDatabase,
  book: TestDocument,
): { projectId: string; manuscriptId: string } {
  const projectId = 'project';
  const now = '2026-01-01T00:00:00.000Z';
  ws.database.run(
    `INSERT INTO projects (id, name, project_type, created_at, updated_at) VALUES (:id, 'Books', 'novel', :now, :now)`,
    { ':id': projectId, ':now': now },
  );
  const add = (
    { children = [], ...row }: TestDocument,
    id: string,
    parentId: string | null,
    sortOrder: number,
  ) => {
    const values = {
      ...row,
      id,
      parent_id: parentId,
      project_id: projectId,
      sort_order: sortOrder,
      created_at: now,
      updated_at: now,
    };
    const names = Object.keys(values);
    ws.database.run(
      `INSERT INTO documents (${names.join(', ')}) VALUES (${names.map((name) => `:${name}`).join(', ')})`,
      Object.fromEntries(Object.entries(values).map(([name, value]) => [`:${name}`, value])),
    );
    for (const [index, child] of children.entries()) add(child, `${id}-${index + 1}`, id, index);
  };
  add(book, 'book', null, 0);
  return { projectId, manuscriptId: 'book' };
}
