import { useState } from 'react';
import {
  BACKGROUND_STYLES,
  type BookLayoutSettings,
  bookFontOptions,
  parseBookLayoutSettings,
  serializeBookLayoutSettings,
} from '../../../shared/publication/layoutSettings';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Checkbox, Field, SegmentedControl, Select } from '../../ui';
import { Panel } from './Panel';
import styles from './panels.module.css';

const BACKGROUND_TEXTS = {
  none: 'backgroundNone',
  'classic-corners': 'backgroundClassic',
  'full-bleed': 'backgroundFullBleed',
} as const;

/** How a book looks in the preview and in exports. Every change is stored at once. */
export function BookLayoutPanel({
  manuscript,
  onDocumentsChanged,
}: {
  manuscript: DocumentRecord;
  onDocumentsChanged(documents: DocumentRecord[]): void;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`book.layout.${key}`);
  const stored = `${manuscript.id} ${manuscript.layoutSettings}`;
  const [chosen, setChosen] = useState<{ stored: string; settings: BookLayoutSettings } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const settings =
    chosen?.stored === stored ? chosen.settings : parseBookLayoutSettings(manuscript.layoutSettings);

  async function change(part: Partial<BookLayoutSettings>) {
    const next = { ...settings, ...part };
    setChosen({ stored, settings: next });
    setIsSaving(true);
    try {
      const { documents } = await window.lorewick.documents.setManuscriptLayoutSettings({
        manuscriptId: manuscript.id,
        layoutSettings: serializeBookLayoutSettings(next),
      });
      onDocumentsChanged(documents);
    } catch {
      // The next change sends this one along.
    }
    setIsSaving(false);
  }

  return (
    <Panel title={text('title')} line={text('description')}>
      <fieldset disabled={isSaving} className={styles.design}>
        <Select
          label={text('font')}
          value={settings.fontFamily}
          options={bookFontOptions.map(({ id, label }) => ({ value: id, label }))}
          onChange={(fontFamily) => void change({ fontFamily })}
        />
        <Field label={text('background')}>
          {() => (
            <SegmentedControl
              label={text('background')}
              value={settings.backgroundStyle}
              options={BACKGROUND_STYLES.map((value) => ({ value, label: text(BACKGROUND_TEXTS[value]) }))}
              onChange={(backgroundStyle) => void change({ backgroundStyle })}
            />
          )}
        </Field>
        <Checkbox
          label={text('dropCap')}
          checked={settings.dropCap}
          onChange={(dropCap) => void change({ dropCap })}
        />
        <Checkbox
          label={text('fullBleed')}
          checked={settings.fullBleed}
          onChange={(fullBleed) => void change({ fullBleed })}
        />
      </fieldset>
      <p className="meta">{text('previewHint')}</p>
    </Panel>
  );
}
