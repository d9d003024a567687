import { sentenceOfFailure } from '../../shared/bridge/wire';
import { getStoredLocale } from './locale';

/**
 * What the author reads of a failure: the host's own sentence, which says the reason. The host writes English, so any
 * other language shows the screen's own text instead.
 */
export function hostSentence(failure: unknown, ownText: string): string {
  const message = failure instanceof Error ? failure.message : String(failure ?? '');
  return (getStoredLocale() === 'en' && sentenceOfFailure(message)) || ownText;
}

/** For titles and first texts of pages: where a request has none, the host fills in English. */
export const unlessEnglish = (text: string): string | undefined =>
  getStoredLocale() === 'en' ? undefined : text;
