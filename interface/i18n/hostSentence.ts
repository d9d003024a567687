import { sentenceOfFailure } from '../../shared/bridge/wire';
import { getStoredLocale } from './locale';

/**
 * The message to show for a failed request: the host's own sentence, which gives the reason. That is always English, so
 * other languages show `ownText`.
 */
export function hostSentence(failure: unknown, ownText: string): string {
  const message = failure instanceof Error ? failure.message : String(failure ?? '');
  return (getStoredLocale() === 'en' && sentenceOfFailure(message)) || ownText;
}

/** For the title and text of a new page: undefined in English, because the host then fills in its own English ones. */
export const unlessEnglish = (text: string): string | undefined =>
  getStoredLocale() === 'en' ? undefined : text;
