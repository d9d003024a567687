/*
 * Lists a project's images as tiles, filters them by title and hands the confirmed one to the
 * caller. Opening mounts a `Picker`, which loads the list once and then replaces it with the
 * result of each import. A click only selects; the confirm button and a double-click both go
 * through `choose`. The `busy` state keeps importing and choosing from overlapping, and only
 * choosing holds the dialog open.
 */
import { Check, ImageIcon, Upload } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { hostSentence, useTranslation } from '../../i18n';
import { Button, classes, Dialog, EmptyState, SearchField, StatusCallout } from '../../ui';
import { MediaAssetThumbnail } from './MediaAssetThumbnail';
import styles from './MediaLibraryPickerDialog.module.css';
import { pickImages } from './pickImages';

interface MediaLibraryPickerProps {
  projectId: string;
  open: boolean;
  title: string;
  description?: string;
  /** The asset that is selected at first, by its id or its file. */
  selectedAssetId?: string | null;
  /**
   * Used only if no `selectedAssetId` is given, and only once the list has loaded, since the id
   * has to be found there.
   */
  selectedFilePath?: string | null;
  /** Defaults to "Insert selected". */
  confirmLabel?: string;
  onClose: () => void;
  /** The caller has to close the dialog. If this throws, the dialog shows the error. */
  onSelect: (asset: MediaAssetRecord) => unknown;
}

/** A dialog to choose an image of the project's library, or to import one. Its state is reset with each opening. */
export function MediaLibraryPickerDialog({ open, ...picker }: MediaLibraryPickerProps) {
  const { projectId, selectedAssetId, selectedFilePath } = picker;
  // Closing unmounts the picker, which drops its state. The key does the same when the project or
  // the preselection changes while the dialog is open.
  return open && <Picker key={`${projectId} ${selectedAssetId} ${selectedFilePath}`} {...picker} />;
}

function Picker({
  projectId,
  title,
  description,
  selectedAssetId = null,
  selectedFilePath,
  confirmLabel,
  onClose,
  onSelect,
}: Omit<MediaLibraryPickerProps, 'open'>) {
  const t = useTranslation();
  // Null while the list is loading, which shows the loading line; an empty array means that there
  // is nothing to show.
  const [assets, setAssets] = useState<MediaAssetRecord[] | null>(null);
  // May hold an id that the list lacks. `selected` is then undefined and the confirm button stays
  // disabled.
  const [selectedId, setSelectedId] = useState(selectedAssetId);
  const [search, setSearch] = useState('');
  const [error, setError] = useState('');
  const [busy, setBusy] = useState<'importing' | 'choosing' | null>(null);
  const isChoosing = useRef(false); // a ref: a second double-click may come before the state is rendered

  // `isShown` turns false on unmounting or when the effect runs again, so a late answer for an
  // earlier project can't overwrite the current list.
  useEffect(() => {
    let isShown = true;
    const list = async () => {
      const listed = await window.lorewick.media.list(projectId);
      if (!isShown) return;
      setAssets(listed);
      const preselected = listed.find((asset) => asset.filePath === selectedFilePath);
      if (!selectedAssetId && preselected) setSelectedId(preselected.id);
    };
    list().catch(() => {
      if (!isShown) return;
      // Without this the loading line would stay beside the error.
      setAssets([]);
      setError(t('common.error'));
    });
    return () => {
      isShown = false;
    };
  }, [projectId, selectedAssetId, selectedFilePath, t]);

  // Runs one choice at a time. The ref and `busy` are released after success as well as failure,
  // so the author can choose again if the caller leaves the dialog open.
  const choose = async (asset: MediaAssetRecord) => {
    if (isChoosing.current) return;
    isChoosing.current = true;
    setBusy('choosing');
    setError('');
    try {
      // `await` covers callers that return a promise and those that don't: a rejection and a plain
      // throw both reach the `catch`.
      await onSelect(asset);
    } catch (reason) {
      setError(hostSentence(reason, t('common.error')));
    }
    isChoosing.current = false;
    setBusy(null);
  };

  const importFiles = async () => {
    try {
      const { filePaths, hasOthers } = await pickImages();
      // Set before the early return, so that choosing nothing but a text file still explains why
      // no import follows. A choice of images alone clears an older error.
      setError(hasOthers ? t('common.importOnlyImages') : '');
      if (filePaths.length === 0) return;
      setBusy('importing');
      // The import answers with the whole list, so new assets are recognized by ids that were not
      // there before. With a and b known and c, a, d, b returned, c is selected as the first new
      // one.
      const known = new Set(assets?.map(({ id }) => id));
      const listed = await window.lorewick.media.import({ projectId, filePaths });
      setAssets(listed);
      const added = listed.find(({ id }) => !known.has(id));
      // No new id: the selection and the search stay as they were.
      if (!added) return;
      setSelectedId(added.id);
      // A search that is still active could hide the tile that was just selected.
      setSearch('');
    } catch {
      setError(t('common.error'));
    } finally {
      // Also runs after the early returns above.
      setBusy(null);
    }
  };

  // Title and search are folded alike before they are compared. An empty search is contained in
  // each title and so shows the full list.
  const wanted = foldText(search.trim());
  const shown = assets?.filter((asset) => foldText(asset.title).includes(wanted));
  // Looked up in `assets`, not in `shown`: a selection that the search hides can still be
  // confirmed, and the status line keeps naming it.
  const selected = assets?.find(({ id }) => id === selectedId);
  const isWaiting = busy === 'choosing';

  return (
    <Dialog
      title={title}
      line={description}
      size="picker"
      layer="media-picker"
      closesOutside
      onClose={() => !isWaiting && onClose()}
      actions={
        <>
          <span role="status" className={classes('meta', styles.status)}>
            {selected
              ? t('editor.image.insert.selected', { title: selected.title })
              : t('editor.image.insert.selectPrompt')}
          </span>
          <Button tone="plain" size="large" disabled={isWaiting} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            tone="accent"
            size="large"
            busy={isWaiting}
            disabled={!selected || busy !== null}
            onClick={() => selected && choose(selected)}
          >
            {confirmLabel ?? t('editor.image.insert.insertSelected')}
          </Button>
        </>
      }
    >
      <div className={styles.tools}>
        <SearchField
          label={t('editor.image.insert.searchLabel')}
          placeholder={t('editor.image.insert.searchPlaceholder')}
          value={search}
          onChange={setSearch}
        />
        <Button icon={Upload} busy={busy === 'importing'} disabled={isWaiting} onClick={importFiles}>
          {t(`editor.image.insert.${busy === 'importing' ? 'importing' : 'uploadNew'}`)}
        </Button>
      </div>
      {error && <StatusCallout variant="error">{error}</StatusCallout>}
      {!shown ? (
        <p role="status" className="meta">
          {t('editor.image.insert.loading')}
        </p>
      ) : shown.length === 0 ? (
        <EmptyState icon={ImageIcon}>{t(`editor.image.insert.${search ? 'noResults' : 'empty'}`)}</EmptyState>
      ) : (
        <div className={styles.grid}>
          {shown.map((asset) => (
            <button
              key={asset.id}
              type="button"
              aria-label={asset.title}
              aria-pressed={asset.id === selectedId}
              disabled={busy !== null}
              onClick={() => setSelectedId(asset.id)}
              onDoubleClick={() => choose(asset)}
              className={styles.tile}
            >
              <MediaAssetThumbnail asset={asset} className={styles.image} />
              <span>{asset.title}</span>
              {asset.id === selectedId && <Check />}
            </button>
          ))}
        </div>
      )}
    </Dialog>
  );
}
