import { GitFork } from 'lucide-react';
import { useTranslation } from '../i18n';
import { Button, tooltip } from '../ui';

interface StoryBibleGraphJumpProps {
  entityType: string;
  entityId: string;
  className?: string;
  iconSize?: number;
  /** Shows the record in the graph. Without this callback, the button is not rendered. */
  onOpenGraph?(entityType: string, entityId: string): void;
}

/** The button that shows a record in the graph. */
export function StoryBibleGraphJump({
  entityType,
  entityId,
  className,
  iconSize = 13,
  onOpenGraph,
}: StoryBibleGraphJumpProps) {
  const t = useTranslation();
  if (!onOpenGraph) return null;
  const label = t('storyBible.shared.viewInGraph');
  return (
    <Button
      tone="plain"
      aria-label={label}
      {...tooltip(label)}
      onClick={() => onOpenGraph(entityType, entityId)}
      className={className}
    >
      <GitFork style={{ width: iconSize, height: iconSize }} />
      <span>{label}</span>
    </Button>
  );
}
