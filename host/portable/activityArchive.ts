import { basename } from 'node:path';
import { escapeText } from '../../shared/text/htmlFragment';
import { htmlToText } from '../../shared/text/htmlToText';
import { archiveNote } from './archive';
import { type FileCopies, portableArticleSourceExtension } from './copies';
import { fail, isFilled, isRecord, label, type PortableRow, parseJson, snake } from './format';
import { encodedPathFrom } from './html';

const paragraph = (name: string, content: string): string => `<p><strong>${name}:</strong> ${content}</p>`;

export const hasWriting = (row: PortableRow): boolean => htmlToText(String(row.content ?? '')).trim() !== '';

/** Makes a note with the content of a deleted document, from the activity log. `file` is the note's path. */
export async function archiveActivity(
  activity: PortableRow,
  file: string,
  copies: FileCopies,
): Promise<{ note: PortableRow; provenance: string | null }> {
  const payload = parseJson(String(activity.restore_payload));
  if (!isRecord(payload)) fail();
  const link = (name: string, copy: string) => {
    const target = encodedPathFrom(file, copies.missing.get(copy) ?? copy);
    return paragraph(name, `<a href="${escapeText(target)}">${escapeText(basename(copy))}</a>`);
  };
  const source = {
    id: String(payload.id),
    type: String(payload.type),
    source_type: String(payload.sourceType),
    source_path: isFilled(payload.sourcePath) ? payload.sourcePath : null,
    content: String(payload.content ?? ''),
  };
  const { rows, entryIds: _, chapterIds: __, image: ___, ...document } = payload;
  const comments = isRecord(rows) && Array.isArray(rows.document_comments) ? rows.document_comments : [];
  const parts = comments.map((comment) => paragraph('Comment', escapeText(String(Object(comment).body))));
  for (const [key, value] of Object.entries(document)) {
    const name = escapeText(label(snake(key)));
    if (key === 'content') parts.push(typeof value === 'string' ? value : fail());
    else if (key === 'bookCoverPaths' && isRecord(value)) {
      for (const [role, path] of Object.entries(value))
        parts.push(
          isFilled(path)
            ? link(escapeText(role), await copies.copyPicture(path))
            : paragraph(escapeText(role), 'Unavailable'),
        );
    } else if (key === 'coverImagePath' && isFilled(value))
      parts.push(link(name, await copies.copyPicture(value)));
    else if (key === 'sourcePath' && isFilled(value))
      parts.push(link(name, await copies.copySource(source, hasWriting(source))));
    else parts.push(paragraph(name, escapeText(typeof value === 'string' ? value : JSON.stringify(value))));
  }
  const note = archiveNote({
    id: `portable-archive:${activity.id}`,
    projectId: activity.project_id,
    title: `Archived ${activity.document_title}`,
    content: parts.join(''),
    time: activity.created_at,
  });
  const isImported = portableArticleSourceExtension(source) !== undefined;
  return { note, provenance: isImported ? source.source_path : null };
}
