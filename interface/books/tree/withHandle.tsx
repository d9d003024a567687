import { GripVertical, type LucideIcon } from 'lucide-react';
import pages from './bookPages.module.css';

/** The icon of a page that can be dragged: under the pointer it gives way to a handle. */
export const withHandle = (Icon: LucideIcon) =>
  function Handle() {
    return (
      <span className={pages.handle}>
        <Icon />
        <GripVertical />
      </span>
    );
  };
