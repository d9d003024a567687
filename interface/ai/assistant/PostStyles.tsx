/*
 * Offers one button per platform, each of which starts `adaptPost`; the rewritten post comes back
 * as an answer in the assistant's state and does not touch the post itself.
 */
import { Sparkles } from 'lucide-react';
import { htmlToText } from '../../../shared/text/htmlToText';
import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import styles from './AssistantPanel.module.css';
import { adaptPost } from './actions';
import type { SectionProps } from './section';

/** Buttons that have the AI rewrite a post for Medium or Substack. */
export function PostStyles({ assistant, state, context, aiEnabled }: SectionProps & { aiEnabled: boolean }) {
  const t = useTranslation();
  // The content is HTML, so it is reduced to text first: markup around no words must count as
  // empty too, or the AI would be asked to rewrite nothing.
  const isEmpty = !context.document || htmlToText(context.document.content) === '';
  return (
    <section className={styles.buttons}>
      {(['medium', 'substack'] as const).map((platform) => (
        <Button
          key={platform}
          size="small"
          icon={Sparkles}
          busy={state.isBusy}
          disabled={!aiEnabled || isEmpty}
          onClick={() => void adaptPost(assistant, platform)}
        >
          {t(`ai.assistant.${platform}Style`)}
        </Button>
      ))}
    </section>
  );
}
