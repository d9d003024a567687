/*
 * Supplies the choices that the image toolbar maps to buttons.
 */
import { type LucideIcon, Maximize2, TextAlignCenter, TextAlignEnd, TextAlignStart } from 'lucide-react';
import type { AuthorImageAlign } from '../../../shared/text/authorImage';

/** An image's alignments, in the order of their buttons. */
export const imageAlignOptions: readonly { value: AuthorImageAlign; icon: LucideIcon }[] = [
  { value: 'left', icon: TextAlignStart },
  { value: 'center', icon: TextAlignCenter },
  { value: 'right', icon: TextAlignEnd },
  { value: 'full', icon: Maximize2 },
];

/**
 * Percentages, in the order of their buttons. `as const` keeps the type to these four numbers
 * instead of any number.
 */
export const imageWidthPresets = [25, 50, 75, 100] as const;
