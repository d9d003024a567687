import type {
  CharacterStoryStatus,
  DocumentRecord,
  LocationRecord,
  PlaceStatus,
  TimelineEventRecord,
} from '../../../shared/records';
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

/** A line takes half the width; the number is the height of a larger field in lines. */
type Control = 'line' | 'status' | 'location' | 'document' | 'events' | 2 | 3;

interface FieldRow {
  name: string;
  control: Control;
  /** Takes the whole width. */
  wide?: boolean;
}

interface FieldGroup {
  title: string;
  fields: FieldRow[];
  /** The fields that decide whether the group starts closed, where they are not its own. */
  emptyWithout?: string[];
}

const lines = (...names: string[]): FieldRow[] => names.map((name) => ({ name, control: 'line' }));
const areas = (...names: string[]): FieldRow[] => names.map((name) => ({ name, control: 3 }));
const wide = (name: string, control: Control = 3): FieldRow => ({ name, control, wide: true });

const GROUPS: Record<Kind, FieldGroup[]> = {
  character: [
    {
      title: 'identityStatus',
      fields: [
        ...lines('age', 'pronouns', 'gender', 'occupation', 'affiliation'),
        { name: 'storyStatus', control: 'status' },
      ],
    },
    {
      title: 'motivationStack',
      fields: [wide('need', 2), ...areas('wound', 'lie', 'strengths', 'secrets')],
    },
    { title: 'writingReference', fields: [wide('dialogueSample'), ...areas('mannerisms', 'wardrobe')] },
    {
      title: 'worldContinuity',
      fields: [
        { name: 'homeLocationId', control: 'location' },
        ...lines('languagesCulture'),
        { name: 'firstAppearanceDocId', control: 'document' },
        { name: 'lastAppearanceDocId', control: 'document' },
        wide('continuityNotes'),
      ],
    },
  ],
  location: [
    {
      title: 'placeIdentity',
      fields: [
        ...lines('scale', 'population', 'climateTerrain', 'timeOfDayMood'),
        { name: 'placeStatus', control: 'status' },
        ...lines('mapCoordinates'),
      ],
      emptyWithout: ['scale', 'population', 'climateTerrain', 'timeOfDayMood', 'placeStatus'],
    },
    {
      title: 'storyFunction',
      fields: [wide('storyFunction', 'line'), ...areas('threats', 'accessRequirements')],
    },
    {
      title: 'worldbuilding',
      fields: [
        ...lines('rulerFaction', 'economy'),
        wide('pointsOfInterest'),
        wide('interiorLayout'),
        wide('realWorldInspiration', 'line'),
        wide('timelineEventIds', 'events'),
        wide('continuityNotes'),
      ],
      emptyWithout: [
        ...['rulerFaction', 'economy', 'pointsOfInterest', 'interiorLayout', 'realWorldInspiration'],
        ...['mapCoordinates', 'timelineEventIds', 'continuityNotes'],
      ],
    },
  ],
};

const STANDS_FOR_NOTHING: unknown[] = ['', 'alive', 'intact'];

type Form = Record<string, unknown>;

const isEmptyGroup = ({ fields, emptyWithout }: FieldGroup, form: Form): boolean =>
  (emptyWithout ?? fields.map(({ name }) => name)).every((name) => {
    const value = form[name];
    return Array.isArray(value) ? value.length === 0 : STANDS_FOR_NOTHING.includes(value);
  });

/** What the selects and chips of the groups offer. */
interface Offers {
  locations?: readonly LocationRecord[];
  documents?: readonly DocumentRecord[];
  timelineEvents?: readonly TimelineEventRecord[];
}

interface Section {
  projectId: string;
  updateField(field: string, value: unknown): void;
  /** A field was left, or a choice made. */
  onBlur?(): void;
}

interface CharacterExtendedFieldsSectionProps extends Section {
  form: Texts<
    | 'age'
    | 'pronouns'
    | 'gender'
    | 'occupation'
    | 'affiliation'
    | 'need'
    | 'wound'
    | 'lie'
    | 'strengths'
    | 'secrets'
    | 'dialogueSample'
    | 'mannerisms'
    | 'wardrobe'
    | 'homeLocationId'
    | 'languagesCulture'
    | 'firstAppearanceDocId'
    | 'lastAppearanceDocId'
    | 'continuityNotes'
  > & { storyStatus: CharacterStoryStatus; customFields: Record<string, unknown> };
  /** Where the character may appear. */
  documents: readonly DocumentRecord[];
  /** Where it may have its home. */
  locations: readonly LocationRecord[];
}

interface LocationExtendedFieldsSectionProps extends Section {
  form: Texts<
    | 'scale'
    | 'population'
    | 'climateTerrain'
    | 'timeOfDayMood'
    | 'mapCoordinates'
    | 'storyFunction'
    | 'threats'
    | 'accessRequirements'
    | 'rulerFaction'
    | 'economy'
    | 'pointsOfInterest'
    | 'interiorLayout'
    | 'realWorldInspiration'
    | 'continuityNotes'
  > & { placeStatus: PlaceStatus; timelineEventIds: string[]; customFields: Record<string, unknown> };
  timelineEvents: readonly TimelineEventRecord[];
}

type Texts<Names extends string> = Record<Names, string>;

/** The further fields of a character, in groups that fold; the last one holds the project's own fields. */
export const CharacterExtendedFieldsSection = ({
  documents,
  locations,
  ...section
}: CharacterExtendedFieldsSectionProps) => (
  <Groups {...section} kind="character" offers={{ documents, locations }} />
);

/** The same for a location. */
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
            {group.fields.map((row) => (
              <FieldControl key={row.name} {...{ kind, row, form, offers, updateField, onBlur }} />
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
  row: { name, control, wide: isWide },
  form,
  offers,
  updateField,
  onBlur,
}: Omit<GroupsProps, 'projectId'> & { row: FieldRow }) {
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
    case 'line':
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
