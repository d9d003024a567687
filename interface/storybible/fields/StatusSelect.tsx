import { CHARACTER_ROLES, CHARACTER_STORY_STATUSES, PLACE_STATUSES } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Select, type SelectProps } from '../../ui';

const LISTS = {
  role: { label: 'storyBible.shared.role', texts: 'storyBible.roles', values: CHARACTER_ROLES },
  storyStatus: {
    label: 'storyBible.fields.storyStatus',
    texts: 'storyBible.storyStatus',
    values: CHARACTER_STORY_STATUSES,
  },
  placeStatus: {
    label: 'storyBible.fields.placeStatus',
    texts: 'storyBible.placeStatus',
    values: PLACE_STATUSES,
  },
} as const;

type StatusList = keyof typeof LISTS;
type StatusValue<List extends StatusList> = (typeof LISTS)[List]['values'][number];

/** Selects a character's role or status, or a location's status, depending on `list`. */
export function StatusSelect<List extends StatusList>({
  list,
  ...select
}: { list: List } & Omit<SelectProps<StatusValue<List>>, 'label' | 'options'>) {
  const t = useTranslation();
  const { label, texts, values } = LISTS[list];
  const options = (values as readonly StatusValue<List>[]).map((value) => ({
    value,
    label: t(`${texts}.${value}`),
  }));
  return <Select<StatusValue<List>> {...select} label={t(label)} options={options} />;
}
