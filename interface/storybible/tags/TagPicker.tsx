/*
 * Offers a search field and a list of choices that is rebuilt from the query on each render.
 * `index` marks the current choice while the focus can stay in the field: arrow keys move it and
 * Enter runs its `choose`. The parent receives an id or the typed text and does the assigning or
 * creating itself.
 */
import { Plus } from 'lucide-react';
import { type ComponentType, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { foldTagName } from '../../../shared/library/tagNames';
import type { TagListEntry } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { List, Row, TextField } from '../../ui';
import { forEachTagColor } from './swatches';
import styles from './TagAssignmentField.module.css';
import { TagDot } from './TagChip';
import { searchTags } from './tagLists';

/**
 * Built once outside the component. New component types on each render would make React remount
 * the icons.
 */
const DOTS = forEachTagColor<ComponentType>((colorKey) => () => <TagDot colorKey={colorKey} />);

/** Finds a tag by its name, or creates it if there is none. */
export function TagPicker({
  tags,
  selectedIds,
  onPick,
  onCreate,
  onClose,
}: {
  tags: readonly TagListEntry[];
  selectedIds: readonly string[];
  onPick(id: string): void;
  onCreate(name: string): void;
  onClose(): void;
}) {
  const t = useTranslation();
  const [query, setQuery] = useState('');
  const [index, setIndex] = useState(0);
  const picker = useRef<HTMLDivElement>(null);
  useEffect(() => {
    picker.current?.querySelector(`[data-option="${index}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [index]);

  const name = foldTagName(query);
  // Looks through all tags, including the selected ones that the options leave out. A tag that is
  // already assigned is therefore not offered for creation again.
  const isKnown = tags.some(({ normalizedName }) => normalizedName === name);
  const options: { key: string; icon: ComponentType; text: string; choose(): void }[] = searchTags(
    tags,
    query,
  )
    .filter(({ id }) => !selectedIds.includes(id))
    .map((tag) => ({ key: tag.id, icon: DOTS[tag.colorKey], text: tag.name, choose: () => onPick(tag.id) }));
  if (name && !isKnown)
    options.push({
      key: 'new',
      icon: Plus,
      text: t('tags.createInline', { name: query.trim() }),
      // Passes on the text as typed; it is trimmed only for the label.
      choose: () => onCreate(query),
    });

  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes text, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing) return;
    // Undefined for other keys. The checks below compare with undefined because 0 is a valid
    // target.
    const to = { ArrowDown: index + 1, ArrowUp: index - 1 }[event.key];
    if (to === undefined && event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    // Stops at both ends instead of wrapping. With four options, 3 stays 3 on ArrowDown; with
    // none, the upper bound of -1 is raised to 0.
    if (to !== undefined) return setIndex(Math.max(0, Math.min(to, options.length - 1)));
    event.stopPropagation(); // or the key would submit the surrounding form or close its dialog
    if (event.key === 'Escape') onClose();
    else options[index]?.choose();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the field and the buttons in it
    <div ref={picker} data-tag-picker onKeyDown={onKeyDown} className={styles.picker}>
      <TextField
        hideLabel
        label={t('tags.search')}
        placeholder={t('tags.search')}
        value={query}
        onChange={(text) => {
          setQuery(text);
          // The old index could point at a different tag in the new results, or past their end.
          setIndex(0);
        }}
      />
      {options.length > 0 && (
        <List>
          {options.map(({ key, icon, text, choose }, at) => (
            <Row
              key={key}
              data-option={at}
              icon={icon}
              current={at === index}
              onClick={choose}
              onFocus={() => setIndex(at)}
            >
              {text}
            </Row>
          ))}
        </List>
      )}
    </div>
  );
}
