import { ArrowLeft, ArrowRight, CircleHelp, ExternalLink } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useId, useRef, useState } from 'react';
import { APP_CONTACT_URL, APP_DOWNLOAD_URL, getLocalizedAppUrl } from '../../../shared/identity';
import { useLocale, useTranslation } from '../../i18n';
import { HUB, OPEN_HELP_EVENT, readHelpArticle } from '../../session/helpRequest';
import { Button, ButtonLink, CardButton, Fold, PageHead, SearchField } from '../../ui';
import page from '../../ui/pages.module.css';
import { CopyDiagnosticsButton } from '../about/CopyDiagnosticsButton';
import { HelpArticle } from './HelpArticles';
import styles from './HelpPage.module.css';
import { FAQ_KEYS, GUIDE_KEYS, type HelpEntry, helpCatalog, searchHelp } from './helpCatalog';

const SUPPORT_ID = 'help-support';

/** The help page: shows one article, or a start page with a search and a list of all articles. */
export function HelpPage() {
  const { locale, t } = useLocale();
  const [articleId, setArticleId] = useState(readHelpArticle);
  const [query, setQuery] = useState('');
  const title = useRef<HTMLSpanElement>(null);

  const open = useCallback((id: string) => {
    setArticleId(id);
    setQuery('');
  }, []);
  useEffect(() => {
    const answerRequest = () => open(readHelpArticle());
    window.addEventListener(OPEN_HELP_EVENT, answerRequest);
    return () => window.removeEventListener(OPEN_HELP_EVENT, answerRequest);
  }, [open]);
  useEffect(() => title.current?.focus(), [articleId]);

  const entries = helpCatalog(t, locale);
  const entry = entries.find(({ id }) => id === articleId);
  return (
    <div className={page.content}>
      {entry && (
        <Button tone="plain" icon={ArrowLeft} className={styles.back} onClick={() => open(HUB)}>
          {t('appInfo.backHelp')}
        </Button>
      )}
      <PageHead
        icon={CircleHelp}
        eyebrow={!entry && t('help.eyebrow')}
        title={
          <span ref={title} tabIndex={-1} className={styles.title}>
            {entry?.title ?? t('help.title')}
          </span>
        }
        line={!entry && t('help.guideDescription')}
      >
        <ButtonLink href={getLocalizedAppUrl(locale, 'help/')} endIcon={ExternalLink}>
          {t('about.knowledgeBase')}
        </ButtonLink>
      </PageHead>
      {entry ? (
        <HelpArticle entry={entry} />
      ) : (
        <Hub entries={entries} query={query} onQueryChange={setQuery} onOpen={open} />
      )}
      <Support />
      <Footer onOpen={open} />
    </div>
  );
}

interface EntryCards {
  entries: readonly HelpEntry[];
  onOpen(id: string): void;
}

function Hub({
  entries,
  query,
  onQueryChange,
  onOpen,
}: EntryCards & { query: string; onQueryChange(query: string): void }) {
  const t = useTranslation();
  return (
    <>
      <SearchField
        label={t('appInfo.helpSearch')}
        className={styles.search}
        value={query}
        onChange={onQueryChange}
      />
      {query.trim() ? (
        <Results entries={searchHelp(entries, query)} onOpen={onOpen} />
      ) : (
        <Start entries={entries} onOpen={onOpen} />
      )}
    </>
  );
}

function Results({ entries, onOpen }: EntryCards) {
  const t = useTranslation();
  return (
    <section className={styles.results}>
      <p role="status" className="meta number">
        {entries.length || t('appInfo.noResults')}
      </p>
      <div className={styles.cards}>
        {entries.map(({ id, title, body }) => (
          <HelpCard key={id} title={title} line={body} onClick={() => onOpen(id)} />
        ))}
      </div>
    </section>
  );
}

const HelpCard = ({ title, line, onClick }: { title: string; line: string; onClick(): void }) => (
  <CardButton className={styles.card} onClick={onClick}>
    <b>
      {title}
      <ArrowRight />
    </b>
    <span>{line}</span>
  </CardButton>
);

const FIRST_CARDS = ['getting-started', 'backups', 'ollama'];
const GUIDE_CARDS = [...GUIDE_KEYS, 'story-memory', 'book-formatting', 'shortcuts'];

function Start({ entries, onOpen }: EntryCards) {
  const t = useTranslation();
  const cardsOf = (ids: readonly string[]) =>
    ids.flatMap((id) =>
      entries
        .filter((entry) => entry.id === id)
        .map(({ title, body }) => <HelpCard key={id} title={title} line={body} onClick={() => onOpen(id)} />),
    );
  return (
    <>
      <div className={styles.first}>
        {cardsOf(FIRST_CARDS)}
        <HelpCard
          title={t('help.reportTitle')}
          line={t('appInfo.supportBody')}
          onClick={() => document.getElementById(SUPPORT_ID)?.scrollIntoView({ block: 'start' })}
        />
      </div>
      <Section title={t('help.guideTitle')}>
        <div className={styles.cards}>{cardsOf(GUIDE_CARDS)}</div>
      </Section>
      <Section title={t('settings.faq')}>
        <div className={styles.questions}>
          {FAQ_KEYS.map((key) => (
            <Fold key={key} title={t(`help.faq.${key}.question`)}>
              <p>{t(`help.faq.${key}.answer`)}</p>
            </Fold>
          ))}
        </div>
      </Section>
    </>
  );
}

function Section({ id, title, children }: { id?: string; title: string; children: ReactNode }) {
  const titleId = useId();
  return (
    <section id={id} aria-labelledby={titleId} className={styles.section}>
      <h2 id={titleId}>{title}</h2>
      {children}
    </section>
  );
}

function Support() {
  const t = useTranslation();
  return (
    <Section id={SUPPORT_ID} title={t('appInfo.support')}>
      <p>{t('appInfo.supportBody')}</p>
      <div className={styles.actions}>
        <ButtonLink href={APP_CONTACT_URL} endIcon={ExternalLink}>
          {t('help.reportButton')}
        </ButtonLink>
        <CopyDiagnosticsButton />
      </div>
    </Section>
  );
}

function Footer({ onOpen }: Pick<EntryCards, 'onOpen'>) {
  const { locale, t } = useLocale();
  return (
    <footer className={styles.footer}>
      <Button tone="plain" onClick={() => onOpen('privacy')}>
        {t('help.legal.privacyTitle')}
      </Button>
      <Button tone="plain" onClick={() => onOpen('terms')}>
        {t('help.legal.termsTitle')}
      </Button>
      <ButtonLink
        tone="plain"
        href={getLocalizedAppUrl(locale, 'help/how-to-install/')}
        endIcon={ExternalLink}
      >
        {t('help.installGuide')}
      </ButtonLink>
      <ButtonLink tone="plain" href={APP_DOWNLOAD_URL} endIcon={ExternalLink}>
        {t('help.downloadsPage')}
      </ButtonLink>
    </footer>
  );
}
