import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { EntityRichRequest } from '../../../shared/records';
import { richTextInputToHtml } from '../../../shared/text/plainText';
import { canonicalEntityRichHtml, entityRichPlainText } from '../../../shared/text/richText';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { isInConflict, RichFieldSession, richFieldKey } from './richFieldSession';

/**
 * The formatted text of one field of a story-bible record. The record's own save goes through `save`, which hands it
 * what belongs to this field; `plain` is the record's plain text, shown until the formatted one has come.
 */
export function useEntityRichField(
  { entityType, fieldKey, entityId, projectId, manuscriptId }: EntityRichRequest,
  plain: string,
  enabled = true,
  /** For a form whose text must outlive it until it is saved. */
  kept?: RichFieldSession,
) {
  const t = useTranslation();
  const latestT = useRef(t);
  latestT.current = t;
  const [own] = useState(
    () => new RichFieldSession((reason) => new Error(latestT.current(`storyBible.richText.${reason}`))),
  );
  const session = kept ?? own;
  const binding = useMemo(
    () => ({ entityType, fieldKey, entityId, projectId, manuscriptId }),
    [entityType, fieldKey, entityId, projectId, manuscriptId],
  );
  useLayoutEffect(() => session.open(enabled ? binding : null), [session, binding, enabled]);

  const state = useStore(session.store, (now) => now);
  const isCurrent = enabled && state.keys.includes(richFieldKey(binding));
  const loaded = isCurrent ? state.loaded : null;
  const draft = isCurrent ? (state.draft?.html ?? null) : null;
  const { value: stored = plain, inputFormat: storedFormat = 'plain' } = loaded?.resolution ?? {};
  const edited = useMemo(
    () => draft !== null && comparable(draft, 'html') !== comparable(stored, storedFormat),
    [draft, stored, storedFormat],
  );
  return {
    value: draft ?? stored,
    inputFormat: draft === null ? storedFormat : 'html',
    /** It can be written in. Forms that save themselves go by this: typing goes on while they save. */
    ready: loaded !== null,
    disabled: loaded === null || state.saving,
    saving: state.saving,
    /** What is typed differs from what is stored, be it only in its formatting: ask before the record is left. */
    edited,
    /** The stored formatting does not fit the text, or is of a kind that is not known: the plain text is shown. */
    conflict: isInConflict(loaded),
    confirmed: isCurrent && state.confirmed,
    setConfirmed: session.setConfirmed,
    error: isCurrent && state.hasFailed ? t('storyBible.richText.unavailable') : '',
    isSaving: session.isSaving,
    waitForSave: session.waitForSave,
    update: session.update,
    setPlain: (text: string) => session.update(richTextInputToHtml(text, 'plain')),
    /** What the record's plain column will hold. */
    project: entityRichPlainText,
    save: session.save,
  } as const;
}

export type EntityRichField = ReturnType<typeof useEntityRichField>;

/** White space alone counts as nothing. */
function comparable(value: string, format: 'html' | 'plain'): string {
  const html = canonicalEntityRichHtml(richTextInputToHtml(value, format));
  return entityRichPlainText(html) === '' ? '' : html;
}
