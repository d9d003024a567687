/*
 * Shows the controls for a book's font, background, drop cap and full-bleed setting, and stores
 * each change through the desktop bridge on `window.lorewick`. A change goes first into `chosen`,
 * so the controls answer at once, and then into a queue of saves. When a save succeeds, the
 * returned documents go up through `onDocumentsChanged`, and the stored settings come back down in
 * `manuscript`. Once the newest save has ended, `chosen` is cleared and the panel reads from
 * `manuscript` again.
 */
import { useRef, useState } from 'react';
import {
  BACKGROUND_STYLES,
  type BookLayoutSettings,
  parseBookLayoutSettings,
  serializeBookLayoutSettings,
} from '../../shared/publication/layoutSettings';
import type { DocumentRecord } from '../../shared/records';
import { getLocalizedBookFontOptions, useTranslation } from '../i18n';
import { registerAutosave } from '../session/unsavedWork';
import { Checkbox, Field, SegmentedControl, Select } from '../ui';
import { Panel } from '../ui/Panel';
import styles from '../ui/panels.module.css';
import { useToast } from '../ui/toasts';

const BACKGROUND_TEXTS = {
  none: 'backgroundNone',
  'classic-corners': 'backgroundClassic',
  'full-bleed': 'backgroundFullBleed',
} as const;

/** The design of a book in the preview and in HTML and PDF files. Every change is stored at once. */
export function BookLayoutPanel({
  manuscript,
  onDocumentsChanged,
}: {
  manuscript: DocumentRecord;
  onDocumentsChanged(documents: DocumentRecord[]): void;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`book.layout.${key}`);
  const { showToast } = useToast();
  // Optimistic update: the settings that aren't stored yet. Saving can take a moment, and further clicks build on them.
  const [chosen, setChosen] = useState<BookLayoutSettings | null>(null);
  // The end of the queue of saves. Each save starts after the one before it has ended, so an older
  // choice can't overwrite a newer one. It is a ref because a new promise needs no redraw.
  const saving = useRef<Promise<void>>(Promise.resolve());
  const settings = chosen ?? parseBookLayoutSettings(manuscript.layoutSettings);

  // Stores the complete settings, not only `part`. A choice whose save is still running is
  // therefore contained in the next save as well.
  function change(part: Partial<BookLayoutSettings>) {
    const next = { ...settings, ...part };
    setChosen(next);
    // `store` catches a failed save itself, so the queue goes on after an error.
    const stored = saving.current.then(() => store(next));
    saving.current = stored;
    // An export and a closing window wait for it.
    void stored.then(registerAutosave({ isUnsaved: () => true, autosave: () => stored }));
  }
  async function store(next: BookLayoutSettings) {
    try {
      const { documents } = await window.lorewick.documents.setManuscriptLayoutSettings({
        manuscriptId: manuscript.id,
        layoutSettings: serializeBookLayoutSettings(next),
      });
      onDocumentsChanged(documents);
    } catch {
      showToast(t('common.couldNotSave'), 'error');
    }
    // Compares by identity. If B was chosen while A was being saved, the end of A leaves B in
    // place, and only the end of B clears it. This also runs after a failure, when the controls
    // fall back to what `manuscript` holds.
    setChosen((latest) => (latest === next ? null : latest));
  }

  return (
    <Panel title={text('title')} line={text('description')}>
      <div className={styles.design}>
        <Select
          label={text('font')}
          value={settings.fontFamily}
          options={getLocalizedBookFontOptions(t)}
          onChange={(fontFamily) => change({ fontFamily })}
        />
        <Field label={text('background')}>
          {() => (
            <SegmentedControl
              label={text('background')}
              value={settings.backgroundStyle}
              options={BACKGROUND_STYLES.map((value) => ({ value, label: text(BACKGROUND_TEXTS[value]) }))}
              onChange={(backgroundStyle) => change({ backgroundStyle })}
            />
          )}
        </Field>
        <Checkbox
          label={text('dropCap')}
          checked={settings.dropCap}
          onChange={(dropCap) => change({ dropCap })}
        />
        <Checkbox
          label={text('fullBleed')}
          checked={settings.fullBleed}
          onChange={(fullBleed) => change({ fullBleed })}
        />
      </div>
      <p className="meta">{text('previewHint')}</p>
    </Panel>
  );
}
