import { Plus, Tag } from 'lucide-react';
import { type KeyboardEvent, useContext, useEffect, useRef, useState } from 'react';
import type { TagApiResult, TagAssignmentState, TagOwner, TagRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { TagsEnabledContext, TagWorkspaceContext } from '../../shell/session/tagContexts';
import { Button, Chip, List, Popup, Row, TextField } from '../../ui';
import styles from './TagAssignmentField.module.css';

/** The tags of a record. Each one put on or taken off is stored at once. */
export function TagAssignmentField({ owner }: { owner: TagOwner }) {
  const isEnabled = useContext(TagsEnabledContext);
  const workspacePath = useContext(TagWorkspaceContext);
  if (!isEnabled || !workspacePath) return null;
  return <AssignedTags key={`${workspacePath} ${owner.entityId}`} owner={owner} />;
}

function AssignedTags({ owner }: { owner: TagOwner }) {
  const t = useTranslation();
  const [state, setState] = useState<TagAssignmentState | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [picker, setPicker] = useState<Element | null>(null);
  const turns = useRef(Promise.resolve());

  /** One after another, each upon what the one before has stored. */
  const inTurn = (work: () => Promise<void>) => {
    turns.current = turns.current.then(work).then(
      () => setHasFailed(false),
      () => setHasFailed(true),
    );
  };
  const read = async () => given(await window.lorewick.tags.assignment.state(owner));
  const change = (choose: (stored: TagAssignmentState) => string[] | Promise<string[]>) =>
    inTurn(async () => {
      const stored = await read();
      const { workspacePath, assignedIds: expectedIds } = stored;
      const tagIds = await choose(stored);
      given(await window.lorewick.tags.assignment.save({ workspacePath, owner, expectedIds, tagIds }));
      setState(await read());
      const detail = { workspacePath };
      window.dispatchEvent(new CustomEvent('lorewick:canonical-tags-changed', { detail }));
    });
  useEffect(() => inTurn(async () => setState(await read())), []);

  const add = (tag: TagRecord | string) => {
    setPicker(null);
    change(async ({ workspacePath, assignedIds }) => {
      const { id } =
        typeof tag === 'string'
          ? given(await window.lorewick.tags.create({ workspacePath, name: tag, colorKey: 'neutral' }))
          : tag;
      return [...new Set([...assignedIds, id])];
    });
  };
  const { tags = [], assignedIds = [] } = state ?? {};
  const isAssigned = ({ id }: TagRecord) => assignedIds.includes(id);
  return (
    <section aria-label={t('tags.title')} className={styles.field}>
      <div>
        {tags.filter(isAssigned).map(({ id, name }) => (
          <Chip
            key={id}
            onRemove={() => change((stored) => stored.assignedIds.filter((assigned) => assigned !== id))}
            removeLabel={`${t('tags.removeAssignment')}: ${name}`}
          >
            {name}
          </Chip>
        ))}
        <Button
          tone="plain"
          size="small"
          icon={Plus}
          aria-haspopup="dialog"
          aria-expanded={picker !== null}
          disabled={!state}
          onClick={(event) => setPicker(picker ? null : event.currentTarget)}
        >
          {t('tags.addTag')}
        </Button>
      </div>
      {hasFailed && <p role="alert">{t('tags.assignmentFailed')}</p>}
      {picker && (
        <Popup anchor={picker} label={t('tags.addTag')} width={240} onClose={() => setPicker(null)}>
          <TagPicker tags={tags} isAssigned={isAssigned} onPick={add} />
        </Popup>
      )}
    </section>
  );
}

function TagPicker({
  tags,
  isAssigned,
  onPick,
}: {
  tags: TagRecord[];
  isAssigned(tag: TagRecord): boolean;
  /** A tag, or the name of one to be made. */
  onPick(tag: TagRecord | string): void;
}) {
  const t = useTranslation();
  const [name, setName] = useState('');
  const [index, setIndex] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    list.current?.querySelector('[data-current]')?.scrollIntoView({ block: 'nearest' });
  }, [index]);
  const newName = name.trim().normalize('NFC');
  const needle = newName.toUpperCase().toLowerCase().normalize('NFC');
  const isKnown = tags.some(({ normalizedName }) => normalizedName === needle);
  const offered: (TagRecord | string)[] = tags.filter(
    (tag) => !isAssigned(tag) && tag.normalizedName.includes(needle),
  );
  if (newName && !isKnown) offered.push(newName);

  const onKeyDown = (event: KeyboardEvent) => {
    const chosen = offered[index];
    const to = { ArrowDown: index + 1, ArrowUp: index - 1 }[event.key];
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && to === undefined)) return;
    event.preventDefault();
    if (to !== undefined) setIndex(Math.max(0, Math.min(to, offered.length - 1)));
    else if (chosen) onPick(chosen);
  };
  return (
    <div ref={list} className={styles.picker}>
      <TextField
        hideLabel
        label={t('tags.search')}
        placeholder={t('tags.search')}
        value={name}
        onChange={(text) => {
          setName(text);
          setIndex(0);
        }}
        onKeyDown={onKeyDown}
      />
      <List>
        {offered.map((tag, at) => (
          <Row
            key={typeof tag === 'string' ? 'new' : tag.id}
            icon={typeof tag === 'string' ? Plus : Tag}
            current={at === index}
            onClick={() => onPick(tag)}
          >
            {typeof tag === 'string' ? t('tags.createInline', { name: tag }) : tag.name}
          </Row>
        ))}
      </List>
    </div>
  );
}

function given<Value>(answer: TagApiResult<Value>): Value {
  if (!answer.ok) throw new Error(answer.error);
  return answer.value;
}
