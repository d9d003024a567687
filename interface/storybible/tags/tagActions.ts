import { Palette, Pencil, Trash2 } from 'lucide-react';

/** The actions in a tag's menu in the list, and on its page. */
export const TAG_ACTIONS = [
  { kind: 'rename', icon: Pencil },
  { kind: 'recolor', icon: Palette },
  { kind: 'delete', icon: Trash2 },
] as const;
