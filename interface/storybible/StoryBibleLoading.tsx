import { Waiting } from '../ui';
import styles from './lists.module.css';

/** Stands in for a page of the story bible while its lists are loading. */
export const StoryBibleLoading = ({ label }: { label: string }) => (
  <Waiting className={styles.loading}>{label}</Waiting>
);
