import { Compass, FilePlus2 } from 'lucide-react';
import { useTranslation } from '../i18n';
import { Button, Dialog } from '../ui';
import styles from './FirstBookReadyDialog.module.css';

/** Shown after the author has created the first book. Only its two buttons close it. */
export function FirstBookReadyDialog({
  open,
  onCreateChapter,
  onExplore,
}: {
  open: boolean;
  onCreateChapter(): void;
  onExplore(): void;
}) {
  const t = useTranslation();
  if (!open) return null;
  return (
    <Dialog
      title={t('pages.onboarding.firstBookReady')}
      line={t('pages.onboarding.firstBookQuestion')}
      layer="confirm"
      className={styles.ready}
    >
      <div className={styles.ways}>
        <Button autoFocus tone="accent" size="large" icon={FilePlus2} onClick={onCreateChapter}>
          {t('pages.onboarding.createFirstChapter')}
        </Button>
        <Button size="large" icon={Compass} onClick={onExplore}>
          {t('pages.onboarding.exploreApp')}
        </Button>
      </div>
    </Dialog>
  );
}
