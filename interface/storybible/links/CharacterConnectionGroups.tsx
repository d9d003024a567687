import { type Ref, useState } from 'react';
import type { LinkEntityType, LinkRecord, MediaAssetRecord } from '../../../shared/records';
import { type Translator, useTranslation } from '../../i18n';
import { changeLinks } from '../../session/storyLists';
import { Button } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields/StoryBibleEntityAvatar';
import {
  CHARACTER_CONNECTION_GROUPS,
  type CharacterConnectionGroup,
  type CharacterConnectionRow,
  CONNECTION_GROUP_ORDER,
  RELATIONSHIP_PRESETS,
} from './connectionModel';
import styles from './links.module.css';
import { relationLabel } from './linkTexts';
import { StoryBibleLinkRowActions } from './StoryBibleLinkRowActions';

interface CharacterConnectionGroupsProps {
  rows: readonly CharacterConnectionRow[];
  mediaAssets: readonly MediaAssetRecord[];
  /** Whether links may be changed. */
  entityLinksEnabled: boolean;
  onNavigate?(type: LinkEntityType, id: string): void;
  ref?: Ref<HTMLDivElement>;
}

const ROWS_AT_ONCE = 50;

/** A character's connections, grouped under headings. */
export function CharacterConnectionGroups({ rows, ref, ...view }: CharacterConnectionGroupsProps) {
  const t = useTranslation();
  const [limits, setLimits] = useState<Partial<Record<CharacterConnectionGroup, number>>>({});
  return (
    <div ref={ref} className={styles.groups}>
      {CONNECTION_GROUP_ORDER.map((group) => {
        const ofGroup = rows.filter((row) => row.group === group);
        if (ofGroup.length === 0) return null;
        const { label, icon: Icon } = CHARACTER_CONNECTION_GROUPS[group];
        const limit = limits[group] ?? ROWS_AT_ONCE;
        const more = Math.min(ROWS_AT_ONCE, ofGroup.length - limit);
        return (
          <section key={group} aria-label={t(label)}>
            <h3>
              <Icon />
              {t(label)}
              <span>{ofGroup.length}</span>
            </h3>
            <ul>
              {ofGroup.slice(0, limit).map((row) => (
                <ConnectionRow key={row.key} {...view} row={row} />
              ))}
            </ul>
            {more > 0 && (
              <Button size="small" onClick={() => setLimits({ ...limits, [group]: limit + ROWS_AT_ONCE })}>
                {t('storyBible.characters.loadMore', { count: more })}
              </Button>
            )}
          </section>
        );
      })}
    </div>
  );
}

function ConnectionRow({
  row: { group, target, links, home },
  mediaAssets,
  entityLinksEnabled,
  onNavigate,
}: Omit<CharacterConnectionGroupsProps, 'rows' | 'ref'> & { row: CharacterConnectionRow }) {
  const t = useTranslation();
  const { icon: Icon } = CHARACTER_CONNECTION_GROUPS[group];
  const detail = [target.detail, home && t('storyBible.connections.home')].filter(Boolean).join(' · ');
  const updateLabel =
    ({ id: linkId, projectId }: LinkRecord) =>
    (label: string) =>
      changeLinks(projectId, window.lorewick.links.update({ linkId, label: label || null }));
  const remove = ({ id: linkId, projectId }: LinkRecord) =>
    changeLinks(projectId, window.lorewick.links.delete({ linkId }));
  return (
    <li>
      <button type="button" disabled={!onNavigate} onClick={() => onNavigate?.(target.type, target.id)}>
        {target.color !== undefined ? (
          <StoryBibleEntityAvatar
            name={target.name}
            color={target.color}
            portraitMediaId={target.portraitMediaId ?? null}
            mediaAssets={mediaAssets}
          />
        ) : (
          <Icon />
        )}
        <span>
          {target.name}
          {detail && <small>{detail}</small>}
        </span>
      </button>
      <div>
        {links.map((link) => (
          <p key={link.id}>
            <span>{linkText(group, link, target, t)}</span>
            {entityLinksEnabled && (
              <StoryBibleLinkRowActions
                label={link.label ?? ''}
                onUpdateLabel={group !== 'manuscript' && link.label?.trim() ? updateLabel(link) : undefined}
                onDelete={() => remove(link)}
              />
            )}
          </p>
        ))}
      </div>
    </li>
  );
}

const isPreset = (label: string) => (RELATIONSHIP_PRESETS as readonly string[]).includes(label);

function linkText(
  group: CharacterConnectionGroup,
  link: LinkRecord,
  target: CharacterConnectionRow['target'],
  t: Translator,
): string {
  if (group === 'manuscript') return t('storyBible.entity.appearsIn');
  const label = link.label ?? '';
  if (group === 'relationships' && isPreset(label)) return t(`storyBible.relationshipPresets.${label}`);
  return label || t(relationLabel(link, target));
}
