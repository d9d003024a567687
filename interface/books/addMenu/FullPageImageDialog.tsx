/*
 * Shows a form for a page with one image: the picture, its alt text, its extent in print and its
 * vertical position. The picture is picked in a second dialog, which does no more than set
 * `imagePath`. `create` sends the fields to `window.lorewick.documents` and passes the answer to
 * the parent, which closes the form. If the request fails, the form stays open with its fields, so
 * the author can try again.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import type { DocumentResult } from '../../../shared/records';
import { toAuthorMediaUrl } from '../../../shared/text/authorImage';
import { MediaLibraryPickerDialog } from '../../editor/images/MediaLibraryPickerDialog';
import { unlessEnglish, useTranslation } from '../../i18n';
import { type Choice, choose } from '../../session/navigation/lastChoice';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, Field, SegmentedControl, TextField } from '../../ui';
import { useToast } from '../../ui/toasts';
import styles from './FullPageImageDialog.module.css';

/**
 * `as const` keeps the literal values, from which the state types below are derived. The same
 * strings are sent in the request and end the translation keys of the options, so a new value
 * needs a label too.
 */
const PRINT_EXTENTS = ['margins', 'full_bleed'] as const;
const VERTICAL_ALIGNS = ['top', 'center', 'bottom'] as const;

interface FullPageImageDialogProps {
  projectId: string;
  manuscriptId: string;
  onClose: () => void;
  /**
   * The `choice` lets the parent judge whether the author has moved on since the click.
   */
  onCreated: (answer: DocumentResult, choice: Choice) => void;
}

/** Adds a page that holds one image and nothing else. */
export function FullPageImageDialog({ onClose, onCreated, ...book }: FullPageImageDialogProps) {
  const t = useTranslation();
  const text = (key: string) => t(`book.fullPageImage.${key}`);
  const { showToast } = useToast();
  const [imagePath, setImagePath] = useState<string | null>(null);
  const [altText, setAltText] = useState('');
  const [printExtent, setPrintExtent] = useState<(typeof PRINT_EXTENTS)[number]>('margins');
  const [verticalAlign, setVerticalAlign] = useState<(typeof VERTICAL_ALIGNS)[number]>('center');
  const [isSaving, setIsSaving] = useState(false);
  // Only the alt text makes the form count as unsaved, not the picture or the two layout settings.
  // A single space is enough, because the text is trimmed only when it is sent.
  const unsavedForm = useUnsavedForm({ saving: isSaving, isUnsaved: () => altText !== '' });
  const [isChoosing, setIsChoosing] = useState(false);

  async function create() {
    // The add button is disabled without a picture. This check also narrows `imagePath` to a
    // string for the request.
    if (!imagePath) return showToast(text('imageRequired'), 'info');
    setIsSaving(true);
    // Taken before the request, so that the choice dates from the click and not from the answer.
    const choice = choose();
    try {
      const title = unlessEnglish(t('book.sections.full_page_image.defaultTitle'));
      // `book` is what remains of the props, the two ids. Trimming here leaves the field as typed:
      // ' The tide ' is sent as 'The tide'.
      const input = { ...book, title, imagePath, altText: altText.trim(), printExtent, verticalAlign };
      onCreated(await window.lorewick.documents.createBookFullPageImage(input), choice);
    } catch {
      // `onClose` is not called here, which is what keeps the fields for another attempt.
      showToast(text('createFailed'), 'error');
    }
    // Reached after success and failure alike, since the catch doesn't throw again.
    setIsSaving(false);
  }
  // Pairs each value with its label: 'margins' in the group 'printExtent' gets the text under
  // `printExtentOptions.margins`. The type parameter keeps the literal types, so the options fit
  // the state setters.
  const choices = <Value extends string>(group: string, values: readonly Value[]) =>
    values.map((value) => ({ value, label: text(`${group}Options.${value}`) }));

  // The picker stands beside the form, not inside it, and is opened and closed by `isChoosing`
  // alone. Closing it therefore leaves the form and its fields as they were.
  return (
    <>
      <Dialog
        size="form"
        title={text('title')}
        line={text('description')}
        closeLabel={t('common.cancel')}
        form={unsavedForm}
        onClose={onClose}
        actions={
          <>
            <Button tone="plain" size="large" disabled={isSaving} onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button tone="accent" size="large" disabled={!imagePath} busy={isSaving} onClick={create}>
              {text(isSaving ? 'adding' : 'add')}
            </Button>
          </>
        }
      >
        <div className={styles.fields}>
          <Field label={text('image')}>
            {(names) =>
              imagePath ? (
                <div className={styles.image}>
                  <img src={toAuthorMediaUrl(imagePath)} alt={altText} />
                  <Button {...names} onClick={() => setIsChoosing(true)}>
                    {text('changeImage')}
                  </Button>
                </div>
              ) : (
                <button
                  type="button"
                  {...names}
                  className={styles.choose}
                  onClick={() => setIsChoosing(true)}
                >
                  <Image />
                  {text('chooseImage')}
                </button>
              )
            }
          </Field>
          <TextField
            label={text('altText')}
            placeholder={text('altTextPlaceholder')}
            readOnly={isSaving}
            value={altText}
            onChange={setAltText}
          />
          <Field label={text('printExtent')}>
            {() => (
              <SegmentedControl
                label={text('printExtent')}
                value={printExtent}
                onChange={setPrintExtent}
                options={choices('printExtent', PRINT_EXTENTS)}
              />
            )}
          </Field>
          <Field label={text('verticalAlign')}>
            {() => (
              <SegmentedControl
                label={text('verticalAlign')}
                value={verticalAlign}
                onChange={setVerticalAlign}
                options={choices('verticalAlign', VERTICAL_ALIGNS)}
              />
            )}
          </Field>
        </div>
      </Dialog>
      <MediaLibraryPickerDialog
        projectId={book.projectId}
        open={isChoosing}
        title={text('chooseImage')}
        selectedFilePath={imagePath}
        onClose={() => setIsChoosing(false)}
        onSelect={({ filePath }) => {
          // Replaces the path only. Alt text that has been typed stays when another picture is
          // chosen.
          setImagePath(filePath);
          setIsChoosing(false);
        }}
      />
    </>
  );
}
