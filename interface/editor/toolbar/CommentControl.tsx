import { MessageSquarePlus } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { IconButton, MenuItem } from '../../ui';
import type { ToolbarOffers } from './offers';
import type { MenuVariant } from './ToolbarMenu';

/** Opens the composer for a new comment: a button of the toolbar, or an item of its "More" menu. */
export function CommentControl({
  editor,
  canAddComment,
  onAddComment,
  variant = 'toolbar',
}: Pick<ToolbarOffers, 'editor' | 'canAddComment' | 'onAddComment'> & { variant?: MenuVariant }) {
  const t = useTranslation();
  const disabled = !editor || !canAddComment;
  const label = t(`editor.comments.${disabled ? 'selectText' : 'add'}`);
  return variant === 'toolbar' ? (
    <IconButton icon={MessageSquarePlus} label={label} disabled={disabled} onClick={onAddComment} />
  ) : (
    <MenuItem icon={MessageSquarePlus} disabled={disabled} onSelect={() => onAddComment?.()}>
      {label}
    </MenuItem>
  );
}
