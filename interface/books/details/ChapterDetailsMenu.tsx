import { Ellipsis, IndentIncrease, TextAlignStart } from 'lucide-react';
import { useId, useState } from 'react';
import { fromArticleStatus } from '../../../shared/books/articleStatus';
import { isNewsletterIssueDocument } from '../../../shared/books/classification';
import {
  DOCUMENT_STATUSES,
  type DocumentStatus,
  type DocumentType,
  SCENE_TYPES,
  type SceneType,
} from '../../../shared/records';
import type { ToolProperties } from '../../editor/panel/tools';
import { useDocumentField } from '../../editor/panel/useSaveSession';
import type { SaveSession } from '../../editor/saving/saveSession';
import {
  getLocalizedArticlePublicationOptions,
  getLocalizedParagraphStyleOptions,
  useTranslation,
} from '../../i18n';
import { Button, onLeave, Popup, SegmentedControl, Select, TextArea, tooltip } from '../../ui';
import { ArticleStatusPicker } from '../posts/ArticleStatusPicker';
import styles from './ChapterDetailsMenu.module.css';

const describedTypes = new Set<DocumentType>(['chapter', 'scene']);
const pageTypes = new Set<DocumentType>(['chapter', 'section', 'article', 'note', 'research']);

/** A popover with a document's status, description and other settings. They are autosaved together with its text. */
export function ChapterDetailsMenu({ saving, document, panel: { documents } }: ToolProperties) {
  const t = useTranslation();
  const id = useId();
  const [button, setButton] = useState<Element | null>(null);
  const { type } = document;
  const isIssue = isNewsletterIssueDocument(document, documents);
  const isArticle = type === 'article' || isIssue;
  const isDescribed = describedTypes.has(type);
  // "Chapter details" for a book's chapters and scenes, "Details" for newsletter issues and everything else.
  const label = t(`editor.panel.details.${isDescribed && !isArticle ? 'open' : 'openArticle'}`);
  return (
    <>
      <Button
        tone="plain"
        size="small"
        icon={Ellipsis}
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={button !== null}
        aria-controls={button ? id : undefined}
        {...tooltip(isArticle ? t('editor.panel.details.openTitleArticle') : label)}
        // Keeps the focus in the text, which gets it back when the popover closes.
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => setButton(button ? null : event.currentTarget)}
        className={styles.trigger}
      >
        <span>{label}</span>
      </Button>
      {button && (
        <Popup anchor={button} align="end" width={320} label={label} onClose={() => setButton(null)}>
          <div id={id} className={styles.details}>
            {isArticle ? <ArticleStatus saving={saving} /> : <WritingStage saving={saving} />}
            {isDescribed && !isArticle && <SceneRole saving={saving} />}
            {isDescribed && <Description saving={saving} />}
            {pageTypes.has(type) && <ParagraphStyleControl saving={saving} />}
            {isArticle && !isIssue && <ArticlePublicationPicker saving={saving} />}
          </div>
        </Popup>
      )}
    </>
  );
}

interface FieldProperties {
  saving: SaveSession;
}

function ArticleStatus({ saving }: FieldProperties) {
  const t = useTranslation();
  return (
    <div className={styles.status}>
      <span>{t('editor.panel.status.ariaLabel')}</span>
      <ArticleStatusPicker
        status={useDocumentField(saving, 'status') ?? ''}
        onChange={(status) => void saving.saveField('status', fromArticleStatus(status))}
      />
    </div>
  );
}

function WritingStage({ saving }: FieldProperties) {
  const t = useTranslation();
  return (
    <Select<DocumentStatus>
      label={t('editor.panel.status.writingStage')}
      value={useDocumentField(saving, 'status') ?? 'draft'}
      onChange={(status) => void saving.saveField('status', status)}
      options={DOCUMENT_STATUSES.map((value) => ({ value, label: t(`editor.panel.status.${value}`) }))}
    />
  );
}

function SceneRole({ saving }: FieldProperties) {
  const t = useTranslation();
  return (
    <Select<SceneType | ''>
      label={t('editor.panel.sceneType.sceneRole')}
      hint={t('editor.panel.sceneType.optionalHint')}
      value={useDocumentField(saving, 'sceneType') ?? ''}
      onChange={(role) => saving.setField('sceneType', role || null)}
      options={[
        { value: '', label: t('editor.panel.sceneType.none') },
        ...SCENE_TYPES.map((value) => ({ value, label: t(`editor.panel.sceneType.${value}`) })),
      ]}
    />
  );
}

function Description({ saving }: FieldProperties) {
  const t = useTranslation();
  const description = useDocumentField(saving, 'subtitle') ?? '';
  return (
    <TextArea
      label={t('editor.panel.description.ariaLabel')}
      placeholder={t('editor.panel.description.placeholder')}
      value={description}
      onChange={(text) => saving.setField('subtitle', text)}
      onBlur={onLeave(() => saving.saveField('subtitle', description.trim()))}
    />
  );
}

const STYLE_ICONS = { indented: IndentIncrease, spaced: TextAlignStart };

function ParagraphStyleControl({ saving }: FieldProperties) {
  const t = useTranslation();
  const caption = t('editor.panel.details.pageAppearance');
  return (
    <div className={styles.appearance}>
      <span>{caption}</span>
      <SegmentedControl
        label={caption}
        value={useDocumentField(saving, 'paragraphStyle') ?? 'spaced'}
        onChange={(style) => void saving.saveField('paragraphStyle', style)}
        options={getLocalizedParagraphStyleOptions(t).map(({ value, label, description }) => ({
          value,
          label,
          hint: description,
          icon: STYLE_ICONS[value],
        }))}
      />
    </div>
  );
}

function ArticlePublicationPicker({ saving }: FieldProperties) {
  const t = useTranslation();
  return (
    <Select
      label={t('editor.panel.publication.ariaLabel')}
      value={useDocumentField(saving, 'publicationTarget') ?? 'none'}
      onChange={(target) => saving.setField('publicationTarget', target)}
      options={getLocalizedArticlePublicationOptions(t)}
    />
  );
}
