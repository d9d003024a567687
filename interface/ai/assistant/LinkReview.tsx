/*
 * Draws the review held in `linkReview` and passes the author's choice to `linkEntities`. The
 * state decides what is seen: null draws nothing, a review without candidates draws the card with
 * a message, and one with candidates adds the list and its buttons. Closing the card sets
 * `linkReview` back to null, as does typing a question in the question field. While `isLinking` is
 * set, the button for all candidates is busy and the single ones are disabled, so that one linking
 * run is started at a time.
 */
import { Link2, X } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useTranslation } from '../../i18n';
import { Button, Card, IconButton } from '../../ui';
import styles from './AssistantPanel.module.css';
import { linkEntities } from './links';
import type { SectionProps } from './section';

/** Lists the characters and locations that a chapter mentions, so that the author can link them to it. */
export function LinkReview({ assistant, state: { linkReview, isLinking } }: Omit<SectionProps, 'context'>) {
  const t = useTranslation();
  if (!linkReview) return null;
  const { candidates, documentTitle } = linkReview;
  // Both kinds of button go through here, so `linkEntities` gets an array either way: the whole
  // list from the button at the top, or an array of one from a candidate's own button.
  const link = (chosen: typeof candidates) => void linkEntities(assistant, chosen);
  return (
    <Card className={styles.card}>
      <header>
        <h3>{t('ai.assistant.entityLinksTitle')}</h3>
        <IconButton
          size="small"
          icon={X}
          label={t('ai.assistant.entityLinksDismiss')}
          onClick={() => assistant.store.setState({ linkReview: null })}
        />
      </header>
      <p className={styles.hint}>
        {t(candidates.length > 0 ? 'ai.assistant.entityLinksReviewHint' : 'ai.assistant.entityLinksEmpty')}{' '}
        {t('ai.assistant.entityLinksLocalHint')}
      </p>
      {candidates.length > 0 && (
        <>
          <div className={styles.found}>
            <span>{documentTitle}</span>
            <Button size="small" icon={Link2} busy={isLinking} onClick={() => link(candidates)}>
              {t('ai.assistant.entityLinksLinkAll')}
            </Button>
          </div>
          <ul className={styles.candidates}>
            {candidates.map((candidate) => {
              // The key below joins type and id, so a character and a location that happen to
              // share an id still get separate keys.
              const { entityType, entityId, label, color, occurrenceCount, matchedText } = candidate;
              // These names are the placeholders that the translated text fills in, so they must
              // match it: three mentions found as "Anna" give count 3 and match "Anna".
              const found = { count: occurrenceCount, match: matchedText };
              return (
                <li key={`${entityType}-${entityId}`}>
                  <i style={{ '--tone': color } as CSSProperties} />
                  <span>
                    {label} <small>{t(`links.targetTypes.${entityType}`)}</small>
                    <small>{t('ai.assistant.entityLinksCandidateMeta', found)}</small>
                  </span>
                  <Button
                    size="small"
                    tone="plain"
                    aria-label={`${t('ai.assistant.entityLinksLinkOne')} ${label}`}
                    disabled={isLinking}
                    onClick={() => link([candidate])}
                  >
                    {t('ai.assistant.entityLinksLinkOne')}
                  </Button>
                </li>
              );
            })}
          </ul>
        </>
      )}
    </Card>
  );
}
