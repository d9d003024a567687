/*
 * Renders a part of a book in the writing sidebar: a draggable row for the part itself and, below
 * it, a nested list of its chapters. The outer element, the row and the chapter list are separate
 * drop zones with the same id, so a page dropped on them can be handled differently by `kind`. The
 * component keeps no state of its own: expansion and drop position come in as props, and clicks
 * leave through `actions` and `onToggle`.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { Children, type ReactNode } from 'react';
import { getPartPresentation } from '../../../shared/books/bookStructure';
import pages from '../../books/tree/bookPages.module.css';
import type { DropPosition } from '../../books/tree/bookTree';
import { moveKeys } from '../../books/tree/useBookMoves';
import { useTranslation } from '../../i18n';
import { IconButton, List, Row, tooltip } from '../../ui';
import { DeleteButton, dropZoneAttributes, getNodeIcon, type PageRowProps } from './PageRow';

/**
 * The values are the last segment of a translation key: a `drop` of 'inside' gives
 * `book.writingSidebar.dropIntoPart`. The `Record` type makes the compiler demand a label for each
 * drop position.
 */
const DROP_LABELS: Record<DropPosition, string> = {
  before: 'dropAbovePart',
  inside: 'dropIntoPart',
  after: 'dropBelowPart',
};

interface PartBlockProps extends Omit<PageRowProps, 'part'> {
  /** Whether the part or one of its chapters is open. */
  holdsCurrent: boolean;
  /**
   * While this is false, or the part has no chapters, the 'part chapters' drop zone isn't rendered
   * either.
   */
  isExpanded: boolean;
  onToggle: () => void;
  /** The rows of the part's chapters. */
  children: ReactNode;
}

/** The row of a part, and below it those of its chapters. */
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
  // Without a title, the row shows a general subtitle as its detail, and the tooltip is the label
  // alone.
  const { label, title } = getPartPresentation(document);
  return (
    <div
      {...dropZoneAttributes({ kind: 'part', id })}
      className={pages.part}
      data-drop={drop}
      data-drop-label={drop && t(`book.writingSidebar.${DROP_LABELS[drop]}`)}
    >
      <Row
        {...dropZoneAttributes({ kind: 'part header', id })}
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
        <div {...dropZoneAttributes({ kind: 'part chapters', id })}>
          <List nested>{children}</List>
        </div>
      )}
    </div>
  );
}
