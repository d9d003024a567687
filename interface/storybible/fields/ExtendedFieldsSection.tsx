import type {
  CharacterStoryStatus,
  DocumentRecord,
  LocationRecord,
  PlaceStatus,
  TimelineEventRecord,
} from '../../../shared/records';
import { CHARACTER_FIELDS, LOCATION_FIELDS, type StoryField } from '../../../shared/storybible/recordFields';
import { useTranslation } from '../../i18n';
import { Chip, TextArea, TextField } from '../../ui';
import styles from './fields.module.css';
import { storyBibleFieldLabel, storyBibleFieldPlaceholder } from './fieldTexts';
import { PointerSelect } from './PointerSelect';
import { StatusSelect } from './StatusSelect';
import { StoryBibleCollapsibleSection } from './StoryBibleCollapsibleSection';
import { StoryBibleCustomFieldsSection } from './StoryBibleCustomFieldsSection';
import { byName, byTitle, manuscriptDocuments } from './sorting';

type Kind = 'character' | 'location';

interface FieldGroup {
  title: string;
  fields: [name: string, field: StoryField][];
}

/** The groups of a form, in the order of their first fields. */
function groupsOf(fields: Record<string, StoryField>): FieldGroup[] {
  const groups = new Map<string, FieldGroup>();
  for (const [name, field] of Object.entries(fields)) {
    if (!field.group) continue;
    const group = groups.get(field.group) ?? { title: field.group, fields: [] };
    group.fields.push([name, field]);
    groups.set(field.group, group);
  }
  return [...groups.values()];
}

const GROUPS: Record<Kind, FieldGroup[]> = {
  character: groupsOf(CHARACTER_FIELDS),
  location: groupsOf(LOCATION_FIELDS),
};

const DEFAULT_VALUES: unknown[] = ['', 'alive', 'intact'];

type Form = Record<string, unknown>;

const isEmptyGroup = ({ fields }: FieldGroup, form: Form): boolean =>
  fields.every(([name]) => {
    const value = form[name];
    return Array.isArray(value) ? value.length === 0 : DEFAULT_VALUES.includes(value);
  });

/** The records that the form's selects and chips offer. */
interface Offers {
  locations?: readonly LocationRecord[];
  documents?: readonly DocumentRecord[];
  timelineEvents?: readonly TimelineEventRecord[];
}

interface Section {
  projectId: string;
  updateField(field: string, value: unknown): void;
  /** Called when a field loses the focus, or a timeline event is selected or deselected. */
  onBlur?(): void;
}

type FormOf<Fields> = Record<keyof Fields, unknown> & { customFields: Record<string, unknown> };

interface CharacterExtendedFieldsSectionProps extends Section {
  form: FormOf<typeof CHARACTER_FIELDS>;
  /** The documents offered as first and last appearance. */
  documents: readonly DocumentRecord[];
  /** The locations offered as the character's home. */
  locations: readonly LocationRecord[];
}

interface LocationExtendedFieldsSectionProps extends Section {
  form: FormOf<typeof LOCATION_FIELDS>;
  timelineEvents: readonly TimelineEventRecord[];
}

/** More fields of a character, in collapsible groups. The last group holds the project's custom fields. */
export const CharacterExtendedFieldsSection = ({
  documents,
  locations,
  ...section
}: CharacterExtendedFieldsSectionProps) => (
  <Groups {...section} kind="character" offers={{ documents, locations }} />
);

/** More fields of a location, in collapsible groups like those of a character. */
export const LocationExtendedFieldsSection = ({
  timelineEvents,
  ...section
}: LocationExtendedFieldsSectionProps) => <Groups {...section} kind="location" offers={{ timelineEvents }} />;

interface GroupsProps extends Section {
  kind: Kind;
  form: Form & { customFields: Record<string, unknown> };
  offers: Offers;
}

function Groups({ kind, form, offers, projectId, updateField, onBlur }: GroupsProps) {
  const t = useTranslation();
  return (
    <div>
      {GROUPS[kind].map((group) => (
        <StoryBibleCollapsibleSection
          key={group.title}
          title={t(`storyBible.sections.${group.title}`)}
          empty={isEmptyGroup(group, form)}
        >
          <div className={styles.columns}>
            {group.fields.map(([name, field]) => (
              <FieldControl key={name} {...{ kind, name, field, form, offers, updateField, onBlur }} />
            ))}
          </div>
        </StoryBibleCollapsibleSection>
      ))}
      <StoryBibleCustomFieldsSection
        projectId={projectId}
        scope={kind}
        values={form.customFields}
        onChange={(values) => updateField('customFields', values)}
        onBlur={onBlur}
      />
    </div>
  );
}

function FieldControl({
  kind,
  name,
  field: { control, wide: isWide },
  form,
  offers,
  updateField,
  onBlur,
}: Omit<GroupsProps, 'projectId'> & { name: string; field: StoryField }) {
  const t = useTranslation();
  const placeholder = storyBibleFieldPlaceholder(name, kind);
  const common = {
    label: t(storyBibleFieldLabel(name)),
    value: String(form[name] ?? ''),
    onChange: (value: string) => updateField(name, value),
    onBlur,
    className: isWide ? styles.wide : undefined,
  };
  switch (control) {
    case 1:
      return <TextField {...common} placeholder={placeholder && t(placeholder)} />;
    case 'status':
      return kind === 'character' ? (
        <StatusSelect {...common} list="storyStatus" value={form.storyStatus as CharacterStoryStatus} />
      ) : (
        <StatusSelect {...common} list="placeStatus" value={form.placeStatus as PlaceStatus} />
      );
    case 'location': {
      const places = [...(offers.locations ?? [])].sort(byName);
      return (
        <PointerSelect {...common} offered={places.map((place) => ({ id: place.id, label: place.name }))} />
      );
    }
    case 'document': {
      const documents = manuscriptDocuments(offers.documents ?? []);
      return (
        <PointerSelect
          {...common}
          noneLabel={t('storyBible.shared.notSet')}
          offered={documents.map(({ id, title }) => ({ id, label: title }))}
        />
      );
    }
    case 'events':
      return (
        <EventChips
          label={common.label}
          events={offers.timelineEvents ?? []}
          chosen={form[name] as string[]}
          onChange={(ids) => {
            updateField(name, ids);
            onBlur?.();
          }}
        />
      );
    default:
      return <TextArea {...common} rows={control} placeholder={placeholder && t(placeholder)} />;
  }
}

function EventChips({
  label,
  events,
  chosen,
  onChange,
}: {
  label: string;
  events: readonly TimelineEventRecord[];
  chosen: string[];
  onChange(ids: string[]): void;
}) {
  if (events.length === 0) return null;
  return (
    <fieldset className={styles.chips}>
      <legend>{label}</legend>
      {[...events].sort(byTitle).map(({ id, title }) => {
        const isChosen = chosen.includes(id);
        return (
          <Chip
            key={id}
            pressed={isChosen}
            onClick={() => onChange(isChosen ? chosen.filter((other) => other !== id) : [...chosen, id])}
          >
            {title}
          </Chip>
        );
      })}
    </fieldset>
  );
}
