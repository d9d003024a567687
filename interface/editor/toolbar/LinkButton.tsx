/*
 * Adds, changes, removes and opens links in the text. Opening the form captures the text range and
 * the caret, because the form then takes the focus from the text. `LinkFields` highlights that
 * range, checks the address and applies the change to the captured range. Closing the form drops
 * the capture, so the next opening starts from the selection of that moment.
 */
import { type Editor, getMarkRange, getMarkType } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { Link } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import { normalizeEditorLinkHref } from '../../../shared/text/links';
import { useTranslation } from '../../i18n';
import { Button, IconButton, TextField } from '../../ui';
import type { TextRange } from '../document/rewrite';
import { openEditorLink } from '../openEditorLink';
import { EditorPopup } from '../popup/EditorPopup';
import styles from './LinkButton.module.css';

interface LinkForm {
  anchor: Element;
  href: string;
  /** The text to link. */
  range: TextRange;
  /** Where the caret goes after the form has closed. */
  caret: number;
}

/** Adds "mailto:" to an e-mail address. */
const asTyped = (text: string) =>
  /^[^\s@:/]+@[^\s@:/]+\.[^\s@:/]+$/.test(text.trim()) ? `mailto:${text.trim()}` : text;

export function LinkButton({ editor }: { editor: Editor | null }) {
  const t = useTranslation();
  const [form, setForm] = useState<LinkForm | null>(null);
  const state = useEditorState({
    editor,
    selector: (now) => ({
      hasLink: now.editor?.isActive('link') ?? false,
      isEmpty: now.editor?.state.selection.empty ?? true,
    }),
  });
  const hasLink = state?.hasLink ?? false;
  // A caret is enough to edit an existing link, but a new one needs selected text.
  const canLink = editor !== null && (hasLink || !state?.isEmpty);

  const open = (anchor: Element) => {
    if (!editor) return;
    const { $from, from, to } = editor.state.selection;
    // Inside a link, the range grows to the whole link, so that an edit doesn't split it. With a
    // link from 5 to 12 and the caret at 8, `range` is 5 to 12 and `caret` is 8. Elsewhere, the
    // range is the selection and the caret its end.
    const range = (hasLink && getMarkRange($from, getMarkType('link', editor.schema))) || { from, to };
    setForm({ anchor, href: editor.getAttributes('link').href ?? '', range, caret: to });
  };
  return (
    <>
      <IconButton
        icon={Link}
        label={t(`editor.toolbar.link.${canLink ? 'ariaLabel' : 'selectText'}`)}
        pressed={hasLink}
        aria-haspopup="dialog"
        aria-expanded={form !== null}
        disabled={!canLink}
        onClick={(event) => (form ? setForm(null) : open(event.currentTarget))}
      />
      {form && editor && (
        <EditorPopup
          anchor={form.anchor}
          onClose={() => setForm(null)}
          label={t('editor.toolbar.link.ariaLabel')}
          width={320}
        >
          <LinkFields editor={editor} {...form} hasLink={hasLink} onClose={() => setForm(null)} />
        </EditorPopup>
      )}
    </>
  );
}

/** Highlights the text to link: its selection is invisible while the form has the focus. Returns how to end it. */
function showLinkedWords({ view }: Editor, { from, to }: TextRange): () => void {
  const words = document.createRange();
  // The sides keep both ends next to the linked text: at a boundary, 1 prefers the content after
  // the position, and -1 the content before it.
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)];
  words.setStart(start.node, start.offset);
  words.setEnd(end.node, end.offset);
  // The browser paints this highlight without a change to the DOM, so the editor's content stays
  // untouched. The registry is shared by the whole page and keyed by name: setting the name again
  // replaces the earlier highlight.
  CSS.highlights.set('linked-words', new Highlight(words));
  return () => void CSS.highlights.delete('linked-words');
}

function LinkFields({
  editor,
  href,
  range,
  caret,
  hasLink,
  onClose,
}: LinkForm & { editor: Editor; hasLink: boolean; onClose: () => void }) {
  const t = useTranslation();
  const [address, setAddress] = useState(href);
  // The last part of a translation key, 'invalid' or 'openFailed', not the message itself.
  const [error, setError] = useState<string | null>(null);
  // The returned function is the effect's cleanup, so the highlight ends with the form. `range`
  // stays the same object while the author types an address, so typing doesn't restart the effect.
  useEffect(() => showLinkedWords(editor, range), [editor, range]);

  // Null removes the link, a string sets it. The link commands work on the selection, so the chain
  // first selects the captured range. It ends with a caret: if the words stayed selected, the next
  // key would replace them.
  const change = (stored: string | null) => {
    const words = editor.chain().setTextSelection(range);
    const changed = stored === null ? words.unsetLink() : words.setLink({ href: stored });
    changed.setTextSelection(caret).run();
    editor.view.focus(); // not `commands.focus`, which waits for an animation frame: the next key would be lost
    onClose();
  };
  const save = (event: FormEvent) => {
    event.preventDefault();
    event.stopPropagation(); // or React would also submit the form that the editor is in
    // The e-mail prefix has to be added before the address is normalized. If the result is falsy,
    // the form stays open with the entry and an error, which the next edit clears.
    const stored = normalizeEditorLinkHref(asTyped(address));
    if (stored) change(stored);
    else setError('invalid');
  };
  const follow = async () => {
    // Opens the address in the field, even if it isn't saved yet. The form stays open either way.
    if (!(await openEditorLink(asTyped(address)))) setError('openFailed');
  };
  return (
    <form onSubmit={save} className={styles.form}>
      <TextField
        label={t('editor.toolbar.link.prompt')}
        placeholder={t('editor.toolbar.link.placeholder')}
        hint={t('editor.toolbar.link.openHint')}
        error={error && t(`editor.toolbar.link.${error}`)}
        value={address}
        onChange={(text) => {
          setAddress(text);
          setError(null);
        }}
      />
      {hasLink && (
        <div className={styles.actions}>
          <Button tone="plain" size="small" onClick={() => change(null)}>
            {t('editor.toolbar.link.remove')}
          </Button>
          <Button tone="plain" size="small" onClick={follow}>
            {t('editor.toolbar.link.open')}
          </Button>
        </div>
      )}
      <div className={styles.decision}>
        <Button tone="plain" size="small" onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button tone="accent" size="small" type="submit" disabled={address.trim() === ''}>
          {t('common.save')}
        </Button>
      </div>
    </form>
  );
}
