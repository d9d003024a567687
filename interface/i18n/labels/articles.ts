import { ARTICLE_STATUSES, type ArticleStatus, toArticleStatus } from '../../../shared/books/articleStatus';
import type { PublicationTarget } from '../../../shared/records';
import type { Translator } from '../translate';

export const getLocalizedArticleStatusOptions = (t: Translator): { value: ArticleStatus; label: string }[] =>
  ARTICLE_STATUSES.map((value) => ({ value, label: t(`articleStatus.${value}`) }));

export const getLocalizedArticleStatusLabel = (status: string, t: Translator): string =>
  t(`articleStatus.${toArticleStatus(status)}`);

export const getLocalizedArticlePublicationOptions = (
  t: Translator,
): { value: PublicationTarget; label: string }[] => [
  { value: 'none', label: t('articlePublication.none') },
  { value: 'medium', label: t('articlePublication.medium') },
  { value: 'personal_blog', label: t('articlePublication.personalBlog') },
  { value: 'guest_post', label: t('articlePublication.guestPost') },
];
