import { Suspense } from 'react';
import type { TagRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import styles from './listItems.module.css';
import { tagViews } from './tagViews';

export function CharacterTags({ tags, interactive }: { tags: readonly TagRecord[]; interactive?: boolean }) {
  const t = useTranslation();
  const { TagChip } = tagViews;
  if (!TagChip || tags.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset may not stand inside the button that a card is
    <span role="group" aria-label={t('storyBible.shared.tags')} className={styles.tags}>
      <Suspense>
        {tags.map((tag) => (
          <TagChip key={tag.id} tag={tag} interactive={interactive} />
        ))}
      </Suspense>
    </span>
  );
}
