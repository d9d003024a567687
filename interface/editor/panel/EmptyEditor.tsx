import type { Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button } from '../../ui';
import styles from './EditorPanel.module.css';

export function EmptyEditor({
  terms,
  onSectionChange,
}: {
  terms: Terminology;
  onSectionChange: SessionCallbacks['onSectionChange'];
}) {
  const t = useTranslation();
  return (
    <section className={styles.empty}>
      <h1>{t('editor.panel.empty.title')}</h1>
      <p>{t('editor.panel.empty.description', { chapter: terms.chapter.toLocaleLowerCase() })}</p>
      <div>
        <Button tone="accent" onClick={() => onSectionChange('manuscripts')}>
          {t('editor.panel.empty.browseManuscripts', { manuscripts: terms.manuscripts.toLocaleLowerCase() })}
        </Button>
        <Button onClick={() => onSectionChange('library')}>{t('editor.panel.empty.openLibrary')}</Button>
      </div>
    </section>
  );
}
