/*
 * Draws the release notes it is given in a dialog, one section per version, in the order of the
 * array. A text is picked for each entry in the user's language, with English as the fallback, and
 * handed to a Markdown renderer that is loaded on demand; a skeleton takes the place of all
 * sections until then. The dialog keeps no state, so the caller has to set `open` to false in
 * `onDismiss`.
 */
import { ExternalLink, Sparkles } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { APP_CHANGELOG_URL, APP_NAME } from '../../../shared/identity';
import type { AppLocale } from '../../../shared/locales';
import { useLocale } from '../../i18n';
import type { ReleaseNoteEntry } from '../../session/store';
import { Button, Dialog, Skeleton } from '../../ui';
import { Brand } from './Brand';
import styles from './WhatsNewDialog.module.css';

/** Loaded lazily, because it is needed only after an update. */
const ChangelogMarkdown = lazy(async () => ({
  default: (await import('./ChangelogMarkdown')).ChangelogMarkdown,
}));

/**
 * The highlights are the last resort and become a Markdown list: the two lines A and B give "- A"
 * and "- B". `||` also passes over Markdown that is there but empty, while `??` turns to the
 * English highlights only if the language has none at all.
 */
const textOf = ({ markdown, highlights }: ReleaseNoteEntry, locale: AppLocale): string =>
  markdown?.[locale] ||
  markdown?.en ||
  (highlights[locale] ?? highlights.en).map((line) => `- ${line}`).join('\n');

/** Shown after an update. Only its button closes it, not an accidental Escape. */
export function WhatsNewDialog({
  open,
  currentVersion,
  releaseNotes,
  onDismiss,
}: {
  open: boolean;
  currentVersion: string;
  /**
   * A version may occur only once, because it is the React key of its section.
   */
  releaseNotes: ReleaseNoteEntry[];
  onDismiss(): void;
}) {
  const { t, locale } = useLocale();
  // This return has to stay below the hook, since React needs the same hooks in every render.
  if (!open || releaseNotes.length === 0) return null;
  return (
    <Dialog
      size="form"
      title={
        <Brand
          caption={
            <span className={styles.caption}>
              <Sparkles />
              {t('pages.whatsNew.eyebrow')}
            </span>
          }
          line={t('pages.whatsNew.title', { appName: APP_NAME })}
        />
      }
      line={t('pages.whatsNew.description', { version: currentVersion })}
      actions={
        <>
          <a href={APP_CHANGELOG_URL} target="_blank" rel="nofollow noopener" className={styles.all}>
            {t('pages.whatsNew.viewChangelog')}
            <ExternalLink />
          </a>
          <Button autoFocus tone="accent" size="large" onClick={onDismiss}>
            {t('pages.whatsNew.gotIt')}
          </Button>
        </>
      }
    >
      <Suspense fallback={<Skeleton />}>
        {releaseNotes.map((entry) => (
          <section key={entry.version} className={styles.version}>
            <header>
              <h3>v{entry.version}</h3>
              <span className="meta number">{entry.date}</span>
            </header>
            <ChangelogMarkdown markdown={textOf(entry, locale)} />
          </section>
        ))}
      </Suspense>
    </Dialog>
  );
}
