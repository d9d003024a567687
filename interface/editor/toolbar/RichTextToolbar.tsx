/*
 * Lays out the toolbar of a rich text editor and fits it to the space it has. The preset's
 * capabilities decide which controls exist. The measured width, or `compact`, then decides whether
 * the additional ones stand in the bar, through `WideControls`, or in the "More" menu. Both get
 * the same offers, and so the same editor and handlers. Key presses bubble up to `walkButtons`,
 * which moves the focus.
 */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { InsertImageDialog, InsertImageMenu } from '../images/InsertImageMenu';
import { getRichTextCapabilities, type RichTextPreset } from '../schema/createRichTextExtensions';
import { AlignmentSelect } from './AlignmentSelect';
import { BlockTypeSelect } from './BlockTypeSelect';
import { CommandButton } from './CommandButton';
import { CommentControl } from './CommentControl';
import * as commands from './commands';
import { DropCapButton } from './DropCapButton';
import { EditorColorMenu } from './EditorColorMenu';
import { EditorToolsMenu } from './EditorToolsMenu';
import { keepWriting } from './keepWriting';
import { LinkButton } from './LinkButton';
import { MoreFormattingMenu } from './MoreFormattingMenu';
import type { ToolbarOffers } from './offers';
import styles from './RichTextToolbar.module.css';
import { SeparatorSelect } from './SeparatorSelect';

/**
 * In CSS pixels, and compared with the width of the bar, not of the window: 759 is narrow, 760 is
 * not.
 */
const EDITOR_TOOLBAR_COMPACT_WIDTH = 760;

export interface RichTextToolbarProps extends ToolbarOffers {
  preset?: RichTextPreset;
  /** Uses the "More" menu at any width. */
  compact?: boolean;
  visible?: boolean;
}

/**
 * A hidden toolbar is unmounted, not just invisible: its observer stops, and its state, such as an
 * open picker, is gone when it returns.
 */
export const RichTextToolbar = ({ visible = true, ...bar }: RichTextToolbarProps) =>
  visible && <Bar {...bar} />;

/** The whole toolbar is one stop for Tab. The arrow keys, Home and End move the focus between its buttons. */
function walkButtons(event: KeyboardEvent<HTMLElement>): void {
  // Collected anew for each key, because buttons come, go and become disabled with the width and
  // the selection. Disabled ones can't take the focus, so they are left out.
  const buttons = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const at = buttons.indexOf(event.target as HTMLButtonElement);
  if (at < 0) return; // a key pressed in a menu: React bubbles events through portals
  // With Shift, the focus jumps to the first button instead. The event isn't cancelled, because
  // the browser's own Tab step, taken from that outermost button, is what leaves the toolbar.
  if (event.key === 'Tab') buttons.at(event.shiftKey ? 0 : -1)?.focus(); // from the last button, Tab leaves the toolbar
  const to = { ArrowRight: at + 1, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key];
  if (to === undefined) return;
  event.preventDefault();
  // The remainder wraps the right end, and `at` counts negative indexes from the back. With 5
  // buttons, right from index 4 gives 5 % 5 = 0, the first, and left from index 0 gives -1, the
  // last.
  buttons.at(to % buttons.length)?.focus();
}

function Bar({ preset = 'full', compact = false, ...offers }: Omit<RichTextToolbarProps, 'visible'>) {
  const { editor, projectId } = offers;
  const { formatting, images } = getRichTextCapabilities(preset);
  const bar = useRef<HTMLDivElement>(null);
  const [isNarrow, setIsNarrow] = useState(false);
  const [isPicking, setIsPicking] = useState(false);

  // A layout effect measures before the browser paints, so a narrow bar doesn't flash its wide
  // controls. The observer then follows later changes of the size until the bar is unmounted.
  useLayoutEffect(() => {
    const element = bar.current;
    if (!element) return;
    // Stores which side of the limit the width is on, not the width, so a resize from 900 to 800
    // changes no state.
    const measure = () => setIsNarrow(element.offsetWidth < EDITOR_TOOLBAR_COMPACT_WIDTH);
    measure();
    const size = new ResizeObserver(measure);
    size.observe(element);
    return () => size.disconnect();
  }, []);

  // `compact` can force the menu but not prevent it: if it is false, a narrow bar still gets the
  // menu.
  const isCompact = compact || isNarrow;
  // The key on `LinkButton` gives each editor instance a fresh one. An open form holds positions
  // in the old document, which would be meaningless in another.
  return (
    <div
      ref={bar}
      role="toolbar"
      onKeyDown={walkButtons}
      onMouseDown={keepWriting}
      className={styles.toolbar}
    >
      {formatting && (
        <>
          <BlockTypeSelect editor={editor} />
          <AlignmentSelect editor={editor} />
          <hr />
        </>
      )}
      <CommandButton editor={editor} command={commands.bold} />
      <CommandButton editor={editor} command={commands.italic} />
      {formatting && <CommandButton editor={editor} command={commands.strike} />}
      <LinkButton key={editor?.instanceId} editor={editor} />
      {formatting && !isCompact && <WideControls {...offers} preset={preset} />}
      {formatting && isCompact && (
        <MoreFormattingMenu {...offers} preset={preset} onOpenImagePicker={() => setIsPicking(true)} />
      )}
      <span className={styles.gap} />
      <CommandButton editor={editor} command={commands.undo} />
      <CommandButton editor={editor} command={commands.redo} />
      {/* The image picker is outside the "More" menu, which closes when the picker opens. */}
      {images && (
        <InsertImageDialog {...{ editor, projectId }} open={isPicking} onClose={() => setIsPicking(false)} />
      )}
    </div>
  );
}

/**
 * The same tools as in `MoreFormattingMenu`, under the same conditions. A tool added to only one
 * of the two would vanish when the toolbar crosses the width limit.
 */
function WideControls({ preset, ...offers }: ToolbarOffers & { preset: RichTextPreset }) {
  const { editor, projectId } = offers;
  const { structure, images, manuscriptTools } = getRichTextCapabilities(preset);
  return (
    <>
      <hr />
      <CommandButton editor={editor} command={commands.bulletList} />
      <CommandButton editor={editor} command={commands.numberedList} />
      <CommandButton editor={editor} command={commands.quote} />
      <hr />
      {structure && (
        <>
          <CommandButton editor={editor} command={commands.sceneBreak} />
          <SeparatorSelect editor={editor} />
          <CommandButton editor={editor} command={commands.pageBreak} />
        </>
      )}
      {images && <InsertImageMenu editor={editor} projectId={projectId} />}
      <EditorColorMenu editor={editor} />
      {manuscriptTools && (
        <>
          {offers.dropCapEnabled && <DropCapButton editor={editor} />}
          <EditorToolsMenu
            editor={editor}
            rewriteEnabled={offers.rewriteEnabled ?? false}
            onRewriteSelection={offers.onRewriteSelection}
          />
          {offers.commentsEnabled && <CommentControl {...offers} />}
        </>
      )}
    </>
  );
}
