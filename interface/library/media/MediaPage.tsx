/*
 * Lists a project's images and lets the user import, view, rename and delete them. A MediaLibrary
 * keeps the loaded images and the state of its requests in a store; the page subscribes to that
 * store and calls the library's methods, while it remembers by itself which image is open in the
 * viewer or in the rename dialog. Imports, deletions and requests for more images go through one
 * helper that turns a rejection into an error message, whereas a failed first load is reported
 * through the store. Since a deletion also changes texts, the parent is then asked to reload the
 * documents.
 */
import { ChevronDown, ImageIcon, Pencil, Plus, Trash2, Upload } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DocumentRecord, MediaAssetRecord } from '../../../shared/records';
import { MediaAssetThumbnail } from '../../editor/images/MediaAssetThumbnail';
import { pickImages } from '../../editor/images/pickImages';
import { getDateLocale, nameSome, useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { ask } from '../../session/questions';
import { Button, EmptyState, IconButton, PageHead, Skeleton, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { MediaImageViewer } from './MediaImageViewer';
import styles from './MediaPage.module.css';
import { MediaRenameDialog } from './MediaRenameDialog';
import { MediaLibrary, textsWith } from './mediaLibrary';

interface MediaPageProperties {
  /**
   * While this is null, MediaLibrary doesn't rename images and leaves unsaved texts alone after a
   * deletion.
   */
  databasePath: string | null;
  projectId: string;
  /**
   * Searched for an image before it is deleted, to tell the user which texts will lose it.
   */
  documents: readonly DocumentRecord[];
  /** Called when the host has changed documents of the project. Resolves once they are reloaded. */
  onDocumentsOutdated(): Promise<void>;
}

/**
 * The limit given to nameSome for the titles in the message after a deletion.
 */
const MOST_NAMES = 5;

/** The images of the project: covers, portraits and whatever the texts show. */
export const MediaPage = (properties: MediaPageProperties) => (
  <Page key={`${properties.databasePath} ${properties.projectId}`} {...properties} />
);

/**
 * The key set by MediaPage mounts this component anew when the workspace or the project changes.
 * That is needed because a MediaLibrary is bound to both when it is created, and because an open
 * dialog would otherwise still refer to an image of the former project.
 */
function Page({ projectId, databasePath, documents, onDocumentsOutdated }: MediaPageProperties) {
  const t = useTranslation();
  const { showToast } = useToast();
  // The initializer keeps one library across renders, and with it the pages loaded so far.
  const [library] = useState(() => new MediaLibrary(projectId, databasePath));
  const { assets, total, hasFailed, isLoadingMore, isImporting } = useStore(library.store, (state) => state);
  const [viewed, setViewed] = useState<MediaAssetRecord | null>(null);
  const [renamed, setRenamed] = useState<MediaAssetRecord | null>(null);
  // load catches its own errors and sets hasFailed, so there is no rejection to handle here.
  useEffect(() => void library.load(), [library]);

  // Takes a translation key, not a finished text, as its second argument.
  const attempt = (task: Promise<unknown>, failure: string) =>
    void task.catch(() => showToast(t(failure), 'error'));
  async function importImages() {
    // The import button in the empty state isn't marked as busy, so a second click during an
    // import is stopped here.
    if (isImporting) return;
    const { filePaths, hasOthers } = await pickImages();
    // Files of other kinds are reported but don't hold back the images picked together with them.
    if (hasOthers) showToast(t('common.importOnlyImages'), 'error', { dedupeKey: 'onlyImages' });
    // Without an image there is nothing to import, and the message of success below must not
    // appear.
    if (filePaths.length === 0) return;
    await library.import(filePaths);
    // library.import also reloads the list before it resolves, so the message comes after the
    // first page has been requested again.
    showToast(t('pages.media.imported'), 'success');
  }
  const onImport = () => attempt(importImages(), 'common.importFailed');
  async function remove(asset: MediaAssetRecord) {
    // Looked up before the deletion, because the question states the number of texts and the final
    // message names them.
    const texts = textsWith(asset, documents);
    const question = t('pages.media.deleteConfirm', { title: asset.title });
    const loss = texts.length > 0 && t('pages.media.deleteFromTexts', { count: texts.length });
    // loss is false if no text shows the image, and filter(Boolean) keeps that value out of the
    // joined question. A declined question ends the method before anything has changed.
    if (!(await ask([question, loss].filter(Boolean).join(' '), t('common.delete')))) return;
    // If this rejects, the steps below are skipped: no documents are reloaded, and attempt shows
    // the failure instead of the message of success.
    await library.delete(asset);
    // The host has removed the image from texts and covers, so they are reloaded before the message appears.
    await onDocumentsOutdated().catch(console.error); // the image is deleted even if the texts can't be reloaded
    const titles = nameSome(
      texts.map(({ title }) => title),
      MOST_NAMES,
    );
    const removed = texts.length > 0 && t('pages.media.removedFromDocs', { titles });
    // With two affected texts this becomes "Image deleted. Removed it from: Ebb, Neap. You can
    // restore it in Activity." With none, removed is false and the middle sentence drops out.
    const messages = [t('pages.media.deleted'), removed, t('pages.media.restorable')];
    showToast(messages.filter(Boolean).join(' '), 'success');
  }

  return (
    <div className={page.content}>
      <PageHead
        icon={ImageIcon}
        eyebrow={t('pages.media.title')}
        title={t('pages.media.images')}
        line={t('pages.media.summary', { count: total.toLocaleString(getDateLocale()) })}
      >
        <Button tone="accent" icon={isImporting ? Upload : Plus} busy={isImporting} onClick={onImport}>
          {t('pages.media.importImages')}
        </Button>
      </PageHead>
      {hasFailed && (
        <StatusCallout variant="error" className={styles.failure}>
          <p>{t('pages.media.loadFailed')}</p>
          <Button size="small" onClick={() => void library.load()}>
            {t('tags.retry')}
          </Button>
        </StatusCallout>
      )}
      {!assets ? (
        !hasFailed && <Skeleton label={t('pages.media.loading')} className={styles.loading} />
      ) : assets.length === 0 ? (
        <EmptyState
          title={t('pages.media.empty')}
          icon={ImageIcon}
          action={<Button onClick={onImport}>{t('pages.media.importImages')}</Button>}
        >
          {t('pages.media.emptyDesc')}
        </EmptyState>
      ) : (
        <>
          <ul className={styles.grid}>
            {assets.map((asset) => (
              <ImageCard
                key={asset.id}
                asset={asset}
                onView={() => setViewed(asset)}
                onRename={() => setRenamed(asset)}
                onDelete={() => attempt(remove(asset), 'pages.media.deleteFailed')}
              />
            ))}
          </ul>
          <footer className={styles.more}>
            <p className="meta number">
              {t('pages.media.loadedSummary', {
                shown: assets.length.toLocaleString(getDateLocale()),
                total: total.toLocaleString(getDateLocale()),
              })}
            </p>
            {assets.length < total && (
              <Button
                icon={ChevronDown}
                busy={isLoadingMore}
                onClick={() => attempt(library.loadMore(), 'pages.media.loadFailed')}
              >
                {t('pages.media.loadMore')}
              </Button>
            )}
          </footer>
        </>
      )}
      {viewed && <MediaImageViewer key={viewed.id} asset={viewed} onClose={() => setViewed(null)} />}
      {renamed && (
        <MediaRenameDialog
          key={renamed.id}
          asset={renamed}
          onClose={() => setRenamed(null)}
          onSave={async (title) => {
            // Only a result of true closes the dialog. A rejection passes through to
            // MediaRenameDialog, which shows it as an error and keeps the typed name.
            if (await library.rename(renamed, title)) setRenamed(null);
          }}
        />
      )}
    </div>
  );
}

function ImageCard({
  asset,
  onView,
  onRename,
  onDelete,
}: {
  asset: MediaAssetRecord;
  onView(): void;
  onRename(): void;
  onDelete(): void;
}) {
  const t = useTranslation();
  const { title, mimeType, updatedAt, filePath } = asset;
  // "image/png" becomes "PNG", and "image/svg+xml" becomes "SVG", because the group ends at the
  // first character that isn't part of a word and the rest is dropped. Without a MIME type the
  // format is undefined, and the card shows just the date.
  const format = mimeType?.replace(/^image\/(\w+).*/, '$1').toUpperCase();
  return (
    <li className={styles.card}>
      <button type="button" aria-label={t('pages.media.viewImage', { title })} onClick={onView}>
        <MediaAssetThumbnail asset={asset} className={styles.image} />
      </button>
      <h2 title={title}>{title}</h2>
      <p className="meta number">
        {format && `${format} · `}
        {new Date(updatedAt).toLocaleDateString(getDateLocale())}
      </p>
      <div>
        <Button
          tone="plain"
          size="small"
          onClick={() => void window.lorewick.media.reveal(filePath).catch(() => {})}
        >
          {t(`pages.media.${window.lorewick.platform === 'darwin' ? 'showInFinder' : 'showInFolder'}`)}
        </Button>
        <IconButton
          size="small"
          icon={Pencil}
          label={t('pages.media.renameImage', { title })}
          onClick={onRename}
        />
        <IconButton
          size="small"
          icon={Trash2}
          label={t('pages.media.deleteAria', { title })}
          onClick={onDelete}
        />
      </div>
    </li>
  );
}
