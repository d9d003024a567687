/*
 * Draws a toolbar for the selected image and turns its buttons and fields into `updateAuthorImage`
 * commands. The image is read from the editor's state, so each change comes back through the
 * selector and the controls keep no copy of it. The outer component stays mounted while no image
 * is selected, which lets it remember a width from one selection to the next. The inner one exists
 * only while there is an image to act on.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { WrapText } from 'lucide-react';
import { useEffect, useRef } from 'react';
import {
  type AuthorImageAlign,
  canImageWrapText,
  DEFAULT_EXIT_FULL_WIDTH_PERCENT,
  normalizeImageWrap,
  resolveAuthorImageAlignChange,
} from '../../../shared/text/authorImage';
import { useTranslation } from '../../i18n';
import { Button, TextField, tooltip } from '../../ui';
import { getSelectedAuthorImage } from '../schema/authorImage';
import styles from './ImageSelectionToolbar.module.css';
import { imageAlignOptions, imageWidthPresets } from './imageAlignments';
import type { AuthorImageAttributes } from './imageAttributes';

/**
 * Endings of translation keys. The button names what a click will do: `WRAPS` serves while text
 * runs beside the image and offers to stop that, `WRAPS_NOT` offers to start it.
 */
const WRAPS = { label: 'label', title: 'title', short: 'short' };
const WRAPS_NOT = { label: 'enableLabel', title: 'enableTitle', short: 'enableShort' };

/** Shown above the writing surface while an image is selected. */
export function ImageSelectionToolbar({ editor }: { editor: Editor | null }) {
  // `Object.is` compares by identity, so a render follows when the selector yields a different
  // object, or none.
  const image = useEditorState({
    editor,
    selector: (state) => state.editor && getSelectedAuthorImage(state.editor),
    equalityFn: Object.is,
  });
  // The width for an image that leaves the alignment "full": that of the last selected image with another alignment.
  const narrowWidth = useRef(DEFAULT_EXIT_FULL_WIDTH_PERCENT);
  // Full images are skipped, so their width doesn't replace the remembered one: after selecting an
  // image at left with 40 and then a full one with 60, the ref still holds 40.
  useEffect(() => {
    if (image && image.align !== 'full' && image.widthPercent > 0) narrowWidth.current = image.widthPercent;
  }, [image]);
  return (
    editor &&
    image && <ImageControls editor={editor} image={image} getNarrowWidth={() => narrowWidth.current} />
  );
}

/**
 * A width preset chosen on a full image also sets `center` and `none`, since a full image would
 * not show the chosen width as its own. The alt and caption fields call the command without
 * `focus()`, which would take the cursor out of the field at each letter.
 */
function ImageControls({
  editor,
  image,
  getNarrowWidth,
}: {
  editor: Editor;
  image: AuthorImageAttributes;
  /**
   * A function, so that the ref is read at the click, after the effect has stored the latest
   * width.
   */
  getNarrowWidth: () => number;
}) {
  const t = useTranslation();
  const { align } = image;
  const wrap = normalizeImageWrap(image.wrap, align);
  // The chain returns the focus to the text after a button has taken it.
  const change = (changes: Partial<AuthorImageAttributes>) =>
    editor.chain().focus().updateAuthorImage(changes).run();
  // A full image passes the remembered width instead of its own. Pressing "Full" on an image that
  // is already full leads back to `center` with that width, such as 40 rather than the stored 60.
  const changeAlign = (nextAlign: AuthorImageAlign) =>
    change(
      resolveAuthorImageAlignChange({
        currentAlign: align,
        nextAlign,
        currentWrap: wrap,
        currentWidthPercent: align === 'full' ? getNarrowWidth() : image.widthPercent,
      }),
    );
  const wrapTexts = wrap === 'text' ? WRAPS : WRAPS_NOT;

  return (
    <div role="toolbar" aria-label={t('editor.image.selection.title')} className={styles.toolbar}>
      <span className="caps">{t('editor.image.selection.title')}</span>
      {imageAlignOptions.map(({ value, icon }) => (
        <Button
          key={value}
          tone="plain"
          size="small"
          icon={icon}
          aria-label={t(`editor.image.selection.align.${value}.label`)}
          aria-pressed={align === value}
          {...tooltip(t(`editor.image.selection.align.${value}.title`))}
          onClick={() => changeAlign(value)}
        />
      ))}
      {canImageWrapText(align) && (
        <Button
          tone="plain"
          size="small"
          icon={WrapText}
          aria-label={t(`editor.image.selection.wrap.${wrapTexts.label}`)}
          aria-pressed={wrap === 'none'}
          {...tooltip(t(`editor.image.selection.wrap.${wrapTexts.title}`))}
          onClick={() => change({ wrap: wrap === 'text' ? 'none' : 'text' })}
        >
          {t(`editor.image.selection.wrap.${wrapTexts.short}`)}
        </Button>
      )}
      {imageWidthPresets.map((percent) => (
        <Button
          key={percent}
          tone="plain"
          size="small"
          aria-pressed={align !== 'full' && image.widthPercent === percent}
          {...tooltip(t('editor.image.selection.widthTitle', { percent }))}
          onClick={() =>
            change({ widthPercent: percent, ...(align === 'full' && { align: 'center', wrap: 'none' }) })
          }
        >
          {percent}%
        </Button>
      ))}
      <div className={styles.texts}>
        {(['alt', 'caption'] as const).map((name) => (
          <TextField
            key={name}
            hideLabel
            label={t(`editor.image.selection.${name}AriaLabel`)}
            placeholder={t(`editor.image.selection.${name}Placeholder`)}
            {...tooltip(t(`editor.image.selection.${name}AriaLabel`))} // names the field when its placeholder is gone
            value={image[name]}
            onChange={(text) => editor.commands.updateAuthorImage({ [name]: text })}
          />
        ))}
      </div>
    </div>
  );
}
