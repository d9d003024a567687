import { Sparkles } from 'lucide-react';
import { useMemo } from 'react';
import { buildTitlePageInnerHtml } from '../../../shared/publication/titlePage';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { TitlePageMode } from '../../session/pageProperties';
import { Button, classes, PageHead } from '../../ui';
import styles from './GeneratedTitlePagePanel.module.css';

interface GeneratedTitlePagePanelProperties {
  manuscript: DocumentRecord;
  authorName: string | null;
  customTitlePages: DocumentRecord[];
  titlePagePrintMode: TitlePageMode;
  onEditBookDetails(): void;
  onUseGenerated(): void;
  onKeepCustom(documentId: string): void;
}

/** Shows the title page that is made from the book's details, and says which one is printed when there are two. */
export function GeneratedTitlePagePanel({
  manuscript: { title, subtitle },
  authorName,
  customTitlePages: [customPage],
  titlePagePrintMode,
  onEditBookDetails,
  onUseGenerated,
  onKeepCustom,
}: GeneratedTitlePagePanelProperties) {
  const t = useTranslation();
  const text = (key: string) => t(`book.titlePage.${key}`);
  const html = useMemo(
    () => buildTitlePageInnerHtml({ title, subtitle, author: authorName }),
    [title, subtitle, authorName],
  );
  const printsGenerated = titlePagePrintMode === 'force-generated';
  return (
    <div className={styles.page}>
      <PageHead
        icon={Sparkles}
        eyebrow={text('generatedBadge')}
        title={text('panelTitle')}
        line={text('generatedFromDetails')}
      >
        <Button onClick={onEditBookDetails}>{text('editBookDetails')}</Button>
      </PageHead>
      <div className={classes('print-title-page', styles.paper)} dangerouslySetInnerHTML={{ __html: html }} />
      {customPage && (
        <section className={styles.choice}>
          <h2>{text('customExistsTitle')}</h2>
          <p>{text(printsGenerated ? 'printUsingGenerated' : 'printUsingCustom')}</p>
          <div>
            <Button onClick={onUseGenerated}>{text('useGenerated')}</Button>
            <Button onClick={() => onKeepCustom(customPage.id)}>{text('keepCustom')}</Button>
          </div>
          <p className="meta">{text('customPreservedNote')}</p>
        </section>
      )}
    </div>
  );
}
