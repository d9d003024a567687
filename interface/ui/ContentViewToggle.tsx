import { Grid2x2, List } from 'lucide-react';
import { useTranslation } from '../i18n';
import { SegmentedControl } from './';

type ContentView = 'grid' | 'list';

export function ContentViewToggle({
  value,
  onChange,
}: {
  value: ContentView;
  onChange(view: ContentView): void;
}) {
  const t = useTranslation();
  return (
    <SegmentedControl
      iconsOnly
      label={t('misc.documentsTab.view')}
      value={value}
      onChange={onChange}
      options={[
        { value: 'grid', label: t('misc.documentsTab.grid'), icon: Grid2x2 },
        { value: 'list', label: t('misc.documentsTab.list'), icon: List },
      ]}
    />
  );
}
