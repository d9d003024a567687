/*
 * Wraps a Tiptap editor as a controlled field with a toolbar, links and mentions. Typed changes go
 * from the editor's `update` event to `onChange`, while a `value` from outside is loaded only if
 * it differs from the last one exchanged, which keeps the two directions from looping. The layout
 * effects rely on their order: create, configure, set editable, load, read back as the saved text,
 * focus. The refs let callbacks that live as long as the editor see current values.
 */
import type { Editor } from '@tiptap/core';
import { EditorContent, useEditorState } from '@tiptap/react';
import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import type { ReferenceMentionCandidate, ReferenceMentionTarget } from '../../../shared/records';
import { readReferenceMention } from '../../../shared/text/mentions';
import { activatedMention } from '../../editor/mentions/activation';
import { EntityMentionMenu } from '../../editor/mentions/EntityMentionMenu';
import { useEntityMentionMenu } from '../../editor/mentions/useEntityMentionMenu';
import { followLink } from '../../editor/panel/textHandlers';
import '../../editor/richField/richField.css';
import { CommandButton } from '../../editor/toolbar/CommandButton';
import * as commands from '../../editor/toolbar/commands';
import { keepWriting } from '../../editor/toolbar/keepWriting';
import { LinkButton } from '../../editor/toolbar/LinkButton';
import { useTranslation } from '../../i18n';
import { classes } from '../../ui';
import styles from './ReferenceRichEditor.module.css';
import {
  cleanPastedReference,
  createReferenceEditor,
  loadReference,
  type ReferenceContent,
  readReference,
} from './referenceEditor';
import { insertMention, type MentionScope, useMentionCandidates } from './referenceMentions';

export interface ReferenceRichEditorHandle {
  /** In a text that was just opened, puts the caret at the end. Can be called before the editor is created. */
  focus(): void;
}

interface ReferenceRichEditorProps extends MentionScope {
  value: string;
  format?: ReferenceContent['format'];
  /** Changes when an entry is opened or saved: `value` is then its stored text. */
  baseline: unknown;
  disabled?: boolean;
  onChange(value: string, format: ReferenceContent['format']): void;
  onNavigate(target: ReferenceMentionTarget): void;
  ref?: Ref<ReferenceRichEditorHandle>;
}

/** Edits the text of an entry. `onChange` gets HTML, but an unchanged text as it is stored, which may be plain text. */
export function ReferenceRichEditor({
  value,
  format = 'plain',
  baseline,
  disabled = false,
  ref,
  ...properties
}: ReferenceRichEditorProps) {
  const t = useTranslation();
  const [editor, setEditor] = useState<Editor | null>(null);
  const [problem, setProblem] = useState('');
  const latest = useRef(properties);
  // Refreshed on each render, so the handlers registered on the editor reach the current callbacks
  // and scope.
  latest.current = properties;
  /** The value that was last received from, or reported to, the parent component. */
  const known = useRef<ReferenceContent>({ value: '', format: 'html' });
  // The stored text, and in `html` what the editor returns for it after loading. The two can
  // differ, above all for plain text.
  const saved = useRef({ ...known.current, html: '' });
  // Remembers a `focus` call made before the editor exists. The last effect carries it out.
  const isFocusWanted = useRef(false);
  const isJustOpened = useRef(true);

  useLayoutEffect(() => {
    const created = createReferenceEditor();
    created.on('update', () => {
      const html = readReference(created);
      // Back at the stored text, for example after an undo, the parent gets it in its original
      // form. A stored plain "Hello" is loaded as a paragraph. Once the editor returns that same
      // HTML again, "Hello" and `plain` are reported, not the HTML.
      known.current = html === saved.current.html ? saved.current : { value: html, format: 'html' };
      setProblem('');
      latest.current.onChange(known.current.value, known.current.format);
    });
    // A new editor is empty. If the effect runs again, the refs still hold the old text, and
    // without this reset the loading effect would take it as already loaded.
    known.current = { value: '', format: 'html' };
    setEditor(created);
    return () => created.destroy();
  }, []);

  const label = t('references.content');
  useLayoutEffect(() => {
    const follow = (event: MouseEvent | KeyboardEvent): boolean => {
      const mention = activatedMention(event);
      if (!mention) return false;
      const target = readReferenceMention(
        Object.fromEntries([...mention.attributes].map(({ name, value: text }) => [name, text])),
      );
      // A key that activates a mention loses its default action even if no target can be read. A
      // click keeps it in that case.
      if (target || event instanceof KeyboardEvent) event.preventDefault();
      if (target) latest.current.onNavigate(target);
      return target !== null;
    };
    const onLinkFailed = () => setProblem('editor.toolbar.link.openFailed');
    // Set here and not at creation, because the label can change with the language while the
    // editor stays.
    editor?.setOptions({
      editorProps: {
        transformPastedHTML: cleanPastedReference,
        handleKeyDown: (_, event) => follow(event),
        // A mention goes first. Only a click that did not follow one is tried as a link.
        handleClick: (_, __, event) => follow(event) || followLink(event, onLinkFailed),
        attributes: {
          role: 'textbox',
          'aria-multiline': 'true',
          'aria-label': label,
          class: 'editor-prose entity-rich-text-surface reference-rich-surface',
        },
      },
    });
  }, [editor, label]);

  // `false` suppresses the `update` event, which would otherwise report a change to the parent
  // whenever the field is locked or unlocked.
  useLayoutEffect(() => editor?.setEditable(!disabled, false), [editor, disabled]);

  useLayoutEffect(() => {
    const { current } = known;
    // What was reported through `onChange` comes back as props. Loading it again would replace the
    // document while the user types.
    if (!editor || (value === current.value && format === current.format)) return;
    loadReference(editor, { value, format });
    known.current = { value, format };
    isJustOpened.current = true;
  }, [editor, value, format]);

  // Reads the loaded text back from the editor, so this effect must follow the one that loads it.
  useLayoutEffect(() => {
    // `value` is deliberately no dependency: with it, each typed change would count as the stored
    // text.
    if (editor) saved.current = { value, format, html: readReference(editor) };
  }, [editor, baseline]);

  const focus = (created: Editor) => {
    // The caret moves to the end only in a text that was just opened, not after a save.
    if (isJustOpened.current) created.commands.setTextSelection(created.state.doc.content.size);
    isJustOpened.current = false;
    created.view.focus();
  };
  // Without a dependency list the handle is renewed on each render, so `focus` sees the current
  // `editor`.
  useImperativeHandle(ref, () => ({
    focus() {
      if (editor) focus(editor);
      else isFocusWanted.current = true;
    },
  }));
  useLayoutEffect(() => {
    if (!editor || !isFocusWanted.current) return;
    isFocusWanted.current = false;
    focus(editor);
  }, [editor]);

  return (
    <div className={classes(styles.field, disabled && styles.disabled)}>
      <Toolbar editor={editor} disabled={disabled} />
      <EditorContent key={editor?.instanceId} editor={editor} />
      <Mentions
        {...properties}
        editor={editor}
        enabled={!disabled}
        scope={() => latest.current}
        onProblem={setProblem}
      />
      {problem && (
        <p role="alert" className={styles.problem}>
          {t(problem)}
        </p>
      )}
    </div>
  );
}

/**
 * Each command needs its extension in `createReferenceEditor`. The labels serve as keys and must
 * differ.
 */
const FORMATS = [
  commands.bold,
  commands.italic,
  commands.strike,
  commands.bulletList,
  commands.numberedList,
  commands.quote,
];

function Toolbar({ editor, disabled }: { editor: Editor | null; disabled: boolean }) {
  const t = useTranslation();
  // Undo and redo stay disabled until there is an editor, because the selector then yields
  // undefined.
  const history = useEditorState({
    editor,
    selector: (now) => ({ canUndo: now.editor?.can().undo(), canRedo: now.editor?.can().redo() }),
  });
  return (
    <fieldset
      aria-label={t('references.formatting')}
      disabled={disabled}
      onMouseDown={keepWriting}
      className={styles.bar}
    >
      {FORMATS.map((command) => (
        <CommandButton key={command.label} editor={editor} command={command} />
      ))}
      <LinkButton key={editor?.instanceId} editor={editor} />
      <hr />
      <CommandButton editor={editor} command={commands.undo} disabled={!history?.canUndo} />
      <CommandButton editor={editor} command={commands.redo} disabled={!history?.canRedo} />
    </fieldset>
  );
}

/**
 * One shared array, so that the menu hook gets the same reference on each render.
 */
const NONE: never[] = [];

/**
 * Connects two hooks in a circle: the menu knows the typed query, the effect copies it into
 * `query`, `useMentionCandidates` searches for it, and the results return to the menu as
 * `existingItems`. The state is needed because the search is called before the menu hook.
 */
function Mentions({
  editor,
  enabled,
  scope,
  onProblem,
  workspacePath,
  bookIds,
  referenceId,
}: MentionScope & {
  editor: Editor | null;
  enabled: boolean;
  /** Returns the current scope: entry and books can change during a request. */
  scope(): MentionScope;
  onProblem(key: string): void;
}) {
  const t = useTranslation();
  const [query, setQuery] = useState<string | null>(null);
  const { candidates, hasFailed } = useMentionCandidates({ workspacePath, bookIds, referenceId }, query);
  const mentions = useEntityMentionMenu({
    editor,
    enabled,
    projectId: null,
    manuscriptId: null,
    documentId: referenceId ?? 'reference-draft',
    characters: NONE,
    locations: NONE,
    timelineEvents: NONE,
    documents: NONE,
    allowCreate: false,
    existingItems: candidates,
    async onPickExisting(item, range) {
      // The cast holds because the other lists are empty and creation is off, so the candidates
      // are the only items supplied.
      if (editor) await insertMention(editor, item as ReferenceMentionCandidate, range, scope);
    },
    onMentionError: () => onProblem('references.mentionUnavailable'),
  });
  const { menu } = mentions;
  const typed = menu?.query ?? null;
  // A closed menu gives null, which also clears the query of the search.
  useLayoutEffect(() => setQuery(typed), [typed]);
  if (!menu) return null;

  // A missing book association is named before a failed search, and the hint to keep typing is
  // left for when neither applies.
  const emptyKey =
    bookIds.length === 0
      ? 'references.mentionAssociateBook'
      : hasFailed
        ? 'references.mentionUnavailable'
        : 'editor.entityPicker.mentionMenu.keepTyping';
  return (
    <EntityMentionMenu
      {...menu}
      items={mentions.items}
      activeIndex={mentions.activeIndex}
      busy={mentions.busy}
      emptyMessage={t(emptyKey)}
      onHoverIndex={mentions.setActiveIndex}
      onSelect={(item) => void mentions.applyMention(item)}
    />
  );
}
