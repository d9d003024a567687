import { ChevronDown, ChevronRight } from 'lucide-react';
import { Children, type ReactNode } from 'react';
import { getPartPresentation } from '../../../shared/books/bookStructure';
import pages from '../../books/tree/bookPages.module.css';
import type { DropPosition } from '../../books/tree/bookTree';
import { moveKeys } from '../../books/tree/useBookMoves';
import { useTranslation } from '../../i18n';
import { IconButton, List, Row, tooltip } from '../../ui';
import { DeleteButton, getNodeIcon, type PageRowProps, placeAttributes } from './PageRow';

const DROP_LABELS: Record<DropPosition, string> = {
  before: 'dropAbovePart',
  inside: 'dropIntoPart',
  after: 'dropBelowPart',
};

interface PartBlockProps extends Omit<PageRowProps, 'part'> {
  /** The part or one of its chapters is open. */
  holdsCurrent: boolean;
  isExpanded: boolean;
  onToggle: () => void;
  /** The rows of its chapters. */
  children: ReactNode;
}

/** A part with the chapters that stand in it. */
export function PartBlock({
  document,
  isCurrent,
  holdsCurrent,
  isDragged,
  drop,
  actions,
  isExpanded,
  onToggle,
  children,
}: PartBlockProps) {
  const t = useTranslation();
  const { id } = document;
  const { label, title } = getPartPresentation(document);
  return (
    <div
      {...placeAttributes({ kind: 'part', id })}
      className={pages.part}
      data-drop={drop}
      data-drop-label={drop && t(`book.writingSidebar.${DROP_LABELS[drop]}`)}
    >
      <Row
        {...placeAttributes({ kind: 'part header', id })}
        draggable
        icon={getNodeIcon(document)}
        detail={title ?? t('book.writingSidebar.partSubtitle')}
        current={isCurrent}
        className={pages.page}
        data-holds-current={holdsCurrent || undefined}
        data-dragged={isDragged || undefined}
        button={{
          ...moveKeys,
          ...tooltip(title ? `${label} · ${title}` : label),
          'aria-current': isCurrent ? 'page' : undefined,
        }}
        onClick={() => actions.open(id)}
        actions={
          <>
            <DeleteButton document={document} actions={actions} />
            <IconButton
              size="small"
              icon={isExpanded ? ChevronDown : ChevronRight}
              label={t(`book.writingSidebar.${isExpanded ? 'collapsePart' : 'expandPart'}`, { part: label })}
              onClick={onToggle}
            />
          </>
        }
      >
        {label}
      </Row>
      {isExpanded && Children.count(children) > 0 && (
        <div {...placeAttributes({ kind: 'part chapters', id })}>
          <List nested>{children}</List>
        </div>
      )}
    </div>
  );
}
