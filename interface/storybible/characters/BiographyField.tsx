import { type ComponentProps, lazy, Suspense, useEffect } from 'react';
import type { RichTextField } from '../../editor/richField/RichTextField';
import styles from './profile.module.css';

const load = () => import('../../editor/richField/RichTextField');
const LoadedField = lazy(async () => ({ default: (await load()).RichTextField }));

/** The text editor is larger than the page around it: the list of characters opens without. */
export const BiographyField = (field: ComponentProps<typeof RichTextField>) => (
  <Suspense fallback={<div className={styles.awaited} />}>
    <LoadedField {...field} />
  </Suspense>
);

/** Fetches the editor while the author still reads. */
export function usePreparedBiographyField(): void {
  useEffect(() => {
    load().catch(() => {}); // asked for again when it is needed
  }, []);
}
