import { type ComponentProps, lazy, Suspense, useEffect } from 'react';
import type { RichTextField } from '../../editor/richField/RichTextField';
import styles from './profile.module.css';

const load = () => import('../../editor/richField/RichTextField');
const LoadedField = lazy(async () => ({ default: (await load()).RichTextField }));

/** Lazy loading: the text editor is large, and the list of characters doesn't need it. */
export const BiographyField = (field: ComponentProps<typeof RichTextField>) => (
  <Suspense fallback={<div className={styles.awaited} />}>
    <LoadedField {...field} />
  </Suspense>
);

/** Preloads the text editor while the author still reads the profile. */
export function usePreparedBiographyField(): void {
  useEffect(() => {
    load().catch(() => {}); // a failure is ignored: the field tries again when it is shown
  }, []);
}
