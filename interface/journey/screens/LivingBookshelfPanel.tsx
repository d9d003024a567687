import type { DocumentRecord } from '../../../shared/records';

/** Every book as a spine, the higher the longer it is. */
export function LivingBookshelfPanel(_: { documents: DocumentRecord[]; className?: string }) {
  return <div />;
}
