import { GripVertical, type LucideIcon } from 'lucide-react';
import pages from './bookPages.module.css';

/** The icon of a draggable page. On hover, a drag handle replaces it. */
export const withHandle = (Icon: LucideIcon) =>
  function Handle() {
    return (
      <span className={pages.handle}>
        <Icon />
        <GripVertical />
      </span>
    );
  };
