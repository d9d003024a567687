import { Palette, Pencil, Trash2 } from 'lucide-react';

/** The same three, in the same order, in a row's menu and on the tag's page. */
export const TAG_ACTIONS = [
  { kind: 'rename', icon: Pencil },
  { kind: 'recolor', icon: Palette },
  { kind: 'delete', icon: Trash2 },
] as const;
