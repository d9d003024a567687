import type { TagRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { TagChip, useTagsEnabled } from '../tags';
import styles from './listItems.module.css';

export function CharacterTags({ tags, interactive }: { tags: readonly TagRecord[]; interactive?: boolean }) {
  const t = useTranslation();
  const isEnabled = useTagsEnabled();
  if (!isEnabled || tags.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a card is a button, and HTML allows no fieldset in a button
    <span role="group" aria-label={t('storyBible.shared.tags')} className={styles.tags}>
      {tags.map((tag) => (
        <TagChip key={tag.id} tag={tag} interactive={interactive} />
      ))}
    </span>
  );
}
