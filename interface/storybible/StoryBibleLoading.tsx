import { Waiting } from '../ui';
import styles from './lists.module.css';

/** In the place of a page of the story bible while its lists are on their way. */
export const StoryBibleLoading = ({ label }: { label: string }) => (
  <Waiting className={styles.loading}>{label}</Waiting>
);
