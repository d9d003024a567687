import { BookOpen, ExternalLink, Terminal } from 'lucide-react';
import type { ReactNode } from 'react';
import { defaultBookLayoutSettings } from '../../../shared/publication/layoutSettings';
import {
  getLocalizedBookFontOptions,
  getLocalizedPreviewPresets,
  getLocalizedTermsSections,
  type Translator,
  useTranslation,
} from '../../i18n';
import { PrivacyPolicyText } from '../about/PrivacyPolicyAccess';
import styles from './HelpArticles.module.css';
import { type HelpEntry, SHORTCUT_ROWS } from './helpCatalog';
import { OLLAMA_DOWNLOAD_URL, OLLAMA_HELP_MODELS, OLLAMA_SETUP_STEPS } from './ollamaSetup';

export function HelpArticle({ entry }: { entry: HelpEntry }) {
  const t = useTranslation();
  return <div className={styles.article}>{contentOf(entry, t)}</div>;
}

function contentOf({ id, body }: HelpEntry, t: Translator): ReactNode {
  switch (id) {
    case 'ollama':
      return <OllamaHelpArticle t={t} />;
    case 'book-formatting':
      return <BookFormattingHelp />;
    case 'privacy':
      return <PrivacyPolicyText />;
    case 'terms':
      return (
        <>
          <p>{body}</p>
          <Terms />
        </>
      );
    default:
      return (
        <>
          {body.split('\n\n').map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
          {id === 'getting-started' && <p>{t('help.faq.whereStored.answer')}</p>}
          {id === 'shortcuts' && <Shortcuts />}
        </>
      );
  }
}

function Terms() {
  const t = useTranslation();
  return getLocalizedTermsSections(t).map(({ id, title, paragraphs }) => (
    <section key={id}>
      <h2>{title}</h2>
      {paragraphs.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
    </section>
  ));
}

function Shortcuts() {
  const t = useTranslation();
  return (
    <dl className={styles.shortcuts}>
      {SHORTCUT_ROWS.map((shortcut) => (
        <div key={shortcut.term}>
          <dt>{t(shortcut.term)}</dt>
          <dd>{'keys' in shortcut ? <kbd>{shortcut.keys}</kbd> : t(shortcut.text)}</dd>
        </div>
      ))}
    </dl>
  );
}

const OutsideLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <a href={href} target="_blank" rel="nofollow noopener" className={styles.link}>
    {children}
    <ExternalLink />
  </a>
);

const Box = ({ title, body, isMarked }: { title: string; body: string; isMarked?: boolean }) => (
  <section className={styles.box} data-marked={isMarked}>
    <h3>{title}</h3>
    <p>{body}</p>
  </section>
);

function OllamaHelpArticle({ t }: { t: Translator }) {
  return (
    <>
      <header className={styles.head}>
        <h2>
          <Terminal />
          {t('help.ollama.title')}
        </h2>
        <p>{t('help.ollama.description')}</p>
      </header>
      <Box title={t('help.ollama.whatIsTitle')} body={t('help.ollama.whatIsBody')} />
      <Box isMarked title={t('help.ollama.ramTitle')} body={t('help.ollama.ramBody')} />
      <section>
        <h2>{t('help.ollama.stepsTitle')}</h2>
        <ol className={styles.steps}>
          {OLLAMA_SETUP_STEPS.map((id) => (
            <li key={id}>
              <h3>{t(`help.ollama.steps.${id}.title`)}</h3>
              <p>{t(`help.ollama.steps.${id}.body`)}</p>
              {id === 'download' && (
                <OutsideLink href={OLLAMA_DOWNLOAD_URL}>{OLLAMA_DOWNLOAD_URL}</OutsideLink>
              )}
            </li>
          ))}
        </ol>
      </section>
      <section>
        <h2>{t('help.ollama.modelsTitle')}</h2>
        <p>{t('help.ollama.modelsDescription')}</p>
        <p>{t('help.ollama.copyHint')}</p>
        <Models t={t} />
      </section>
      <Box title={t('help.ollama.appleTipTitle')} body={t('help.ollama.appleTipBody')} />
      <Box title={t('help.ollama.troubleshootTitle')} body={t('help.ollama.troubleshootBody')} />
    </>
  );
}

/** A table of AI models. If it has no room for the column with notes, they are shown below it as cards. */
function Models({ t }: { t: Translator }) {
  const noteOf = (noteKey: string) => t(`help.ollama.modelNotes.${noteKey}`);
  return (
    <>
      <table className={styles.models}>
        <thead>
          <tr>
            <th>{t('help.ollama.modelsRamColumn')}</th>
            <th>{t('help.ollama.modelsNameColumn')}</th>
            <th>{t('help.ollama.modelsSizeColumn')}</th>
            <th>{t('help.ollama.modelsCommandColumn')}</th>
            <th>{t('help.ollama.modelsNoteColumn')}</th>
          </tr>
        </thead>
        <tbody>
          {OLLAMA_HELP_MODELS.map(({ noteKey, pullName, libraryUrl, sizeLabel, minRamGb }) => (
            <tr key={pullName}>
              <td>{minRamGb} GB</td>
              <td>
                <OutsideLink href={libraryUrl}>{pullName}</OutsideLink>
              </td>
              <td>{sizeLabel}</td>
              <td>
                <code>ollama run {pullName}</code>
              </td>
              <td>{noteOf(noteKey)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <ul className={styles.notes}>
        {OLLAMA_HELP_MODELS.map(({ noteKey, pullName }) => (
          <li key={pullName} className={styles.box}>
            <h3>{pullName}</h3>
            <p>{noteOf(noteKey)}</p>
          </li>
        ))}
      </ul>
    </>
  );
}

function BookFormattingHelp() {
  const t = useTranslation();
  const fonts = getLocalizedBookFontOptions(t);
  const backgrounds = ['None', 'Classic', 'FullBleed'].map((name) => t(`book.layout.background${name}`));
  const defaultFont = fonts.find(({ value }) => value === defaultBookLayoutSettings.fontFamily);
  return (
    <>
      <header className={styles.head}>
        <h2>
          <BookOpen />
          {t('settings.bookFormattingTitle')}
        </h2>
        <p>{t('settings.bookFormattingDescription')}</p>
      </header>
      <div className={styles.panels}>
        <section className={styles.box}>
          <h3>{t('settings.bookFormattingOptionsTitle')}</h3>
          <ul>
            <li>
              {t('book.layout.font')}: {fonts.map(({ label }) => label).join(', ')}
            </li>
            <li>
              {t('book.layout.background')}: {backgrounds.join(', ')}
            </li>
            <li>{t('book.layout.dropCap')}</li>
            <li>{t('book.layout.fullBleed')}</li>
          </ul>
          <p>{t('book.layout.previewHint')}</p>
        </section>
        <section className={styles.box}>
          <h3>{t('settings.bookFormattingTrimTitle')}</h3>
          <dl className={styles.sizes}>
            {getLocalizedPreviewPresets(t)
              .filter(({ exportCategory }) => exportCategory === 'print')
              .map(({ key, label, description }) => (
                <div key={key}>
                  <dt>{label}</dt>
                  <dd>{description}</dd>
                </div>
              ))}
          </dl>
        </section>
      </div>
      <p>
        {t('book.layout.title')}: {defaultFont?.label}
      </p>
    </>
  );
}
