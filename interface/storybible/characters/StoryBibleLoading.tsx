import { LoaderCircle } from 'lucide-react';
import styles from './characters.module.css';

/** In the place of a page of the story bible while its lists are on their way. */
export const StoryBibleLoading = ({ label }: { label: string }) => (
  <p role="status" className={styles.loading}>
    <LoaderCircle />
    {label}
  </p>
);
