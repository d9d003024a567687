import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { Link } from 'lucide-react';
import { type FormEvent, useState } from 'react';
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
  range: TextRange;
}

/** An e-mail address as authors write it; the stored form needs its scheme. */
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
  const canLink = editor !== null && (hasLink || !state?.isEmpty);

  const open = (anchor: Element) => {
    if (!editor) return;
    if (hasLink) editor.commands.extendMarkRange('link');
    const { from, to } = editor.state.selection;
    setForm({ anchor, href: editor.getAttributes('link').href ?? '', range: { from, to } });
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

function LinkFields({
  editor,
  href,
  range,
  hasLink,
  onClose,
}: LinkForm & { editor: Editor; hasLink: boolean; onClose: () => void }) {
  const t = useTranslation();
  const [address, setAddress] = useState(href);
  const [error, setError] = useState<string | null>(null);

  const save = (event: FormEvent) => {
    event.preventDefault();
    const stored = normalizeEditorLinkHref(asTyped(address));
    if (!stored) return setError('invalid');
    const change = editor.chain().focus().setTextSelection(range).setLink({ href: stored });
    if (href) change.setTextSelection(range.to); // the author was in the middle of the text, not selecting it
    change.run();
    onClose();
  };
  const remove = () => {
    editor.chain().focus().setTextSelection(range).unsetLink().run();
    onClose();
  };
  const follow = async () => {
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
      <div className={styles.actions}>
        {hasLink && (
          <>
            <Button tone="plain" size="small" onClick={remove}>
              {t('editor.toolbar.link.remove')}
            </Button>
            <Button tone="plain" size="small" onClick={follow}>
              {t('editor.toolbar.link.open')}
            </Button>
          </>
        )}
        <span />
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
