import { type DragEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { type BookStructureNode, buildBookStructure } from '../../../shared/books/bookStructure';
import { filterWritingSidebarNodes, getBookWritingRegions } from '../../../shared/books/writingOrder';
import pages from '../../books/tree/bookPages.module.css';
import { type DropTarget, findBookNode, getManuscriptRootInsertionTargets } from '../../books/tree/bookTree';
import { useBookMoves } from '../../books/tree/useBookMoves';
import { useTranslation } from '../../i18n';
import { List } from '../../ui';
import type { BookWritingSidebarProperties } from './BookWritingSidebar';
import styles from './BookWritingSidebar.module.css';
import { dropZoneAttributes, GeneratedTitlePageRow, type PageActions, PageRow } from './PageRow';
import { PartBlock } from './PartBlock';
import { getSidebarDropTarget, type SidebarDropZone } from './sidebarDropTargets';

interface SidebarTarget extends DropTarget {
  isSlot: boolean;
}

const rules = {
  getTarget(element: HTMLElement, dragged: Parameters<typeof getSidebarDropTarget>[1], ratio: number) {
    const zone = element.dataset as unknown as SidebarDropZone;
    const target = zone.kind ? getSidebarDropTarget(zone, dragged, ratio) : null;
    return target && { ...target, isSlot: zone.kind === 'slot' };
  },
  getNeighbours: (structure: BookStructureNode[], id: string) =>
    Object.values(getBookWritingRegions(structure)).find((region) => findBookNode(region, id)) ?? [],
};

const SCROLL_BAND_PX = 40;
const SCROLL_STEP_PX = 12;

/** Scrolls the list while a chapter is dragged near its upper or lower edge. */
function scrollAtEdge({ currentTarget: list, clientY }: DragEvent<HTMLElement>): void {
  const { top, bottom } = list.getBoundingClientRect();
  if (clientY < top + SCROLL_BAND_PX) list.scrollTop -= SCROLL_STEP_PX;
  else if (clientY > bottom - SCROLL_BAND_PX) list.scrollTop += SCROLL_STEP_PX;
}

type BookPagesProps = Pick<
  BookWritingSidebarProperties,
  | 'activeDocument'
  | 'documents'
  | 'generatedTitlePageSelected'
  | 'onDeleteDocument'
  | 'onDocumentsChanged'
  | 'onSelectDocument'
  | 'onSelectGeneratedTitlePage'
> & {
  bookId: string;
  closedParts: ReadonlySet<string>;
  onTogglePart: (id: string) => void;
};

/** Front matter, manuscript and back matter of the book that is open. */
export function BookPages(properties: BookPagesProps) {
  const { activeDocument, bookId, documents, closedParts, onDocumentsChanged, onTogglePart } = properties;
  const t = useTranslation();
  const regions = useMemo(
    () => getBookWritingRegions(buildBookStructure(bookId, documents)),
    [bookId, documents],
  );
  const book = { projectId: activeDocument.projectId, bookId, documents, onDocumentsChanged };
  const { dragged, target, listeners } = useBookMoves<SidebarTarget>(book, rules, closedParts);
  const actions = usePageActions(properties);
  const list = useRef<HTMLElement>(null);
  const currentId = properties.generatedTitlePageSelected ? null : activeDocument.id;
  useEffect(() => {
    if (currentId) list.current?.querySelector('[data-current]')?.scrollIntoView({ block: 'nearest' });
  }, [currentId]);

  const propertiesOf = ({ id, document }: BookStructureNode) => ({
    document,
    actions,
    isCurrent: id === currentId,
    isDragged: id === dragged?.id,
    drop: target?.id === id && !target.isSlot ? target.position : undefined,
  });
  const drawPage = (node: BookStructureNode) =>
    node.document.type === 'part' ? (
      <PartBlock
        key={node.id}
        {...propertiesOf(node)}
        holdsCurrent={[node, ...node.children].some(({ id }) => id === currentId)}
        isExpanded={!closedParts.has(node.id)}
        onToggle={() => onTogglePart(node.id)}
      >
        {filterWritingSidebarNodes(node.children).map((child) => (
          <PageRow key={child.id} {...propertiesOf(child)} part={node.id} />
        ))}
      </PartBlock>
    ) : (
      <PageRow key={node.id} {...propertiesOf(node)} />
    );

  const hasSlots = dragged?.type === 'chapter' || dragged?.type === 'part';
  const slots = hasSlots ? getManuscriptRootInsertionTargets(regions.manuscript) : [];
  const drawSlots = (id: string) =>
    slots
      .filter((slot) => slot.id === id)
      .map(({ position }) => {
        const isTarget = target?.isSlot && target.id === id && target.position === position;
        return (
          <div
            key={position}
            {...dropZoneAttributes({ kind: 'slot', id, position })}
            className={pages.slot}
            data-target={isTarget || undefined}
            data-drop-label={
              isTarget ? t(`book.writingSidebar.${slotLabel(position, dragged?.type)}`) : undefined
            }
          />
        );
      });

  return (
    <nav
      ref={list}
      aria-label={t('book.writingSidebar.manuscript')}
      className={styles.pages}
      {...listeners}
      onDragOver={(event) => {
        listeners.onDragOver(event);
        if (dragged?.type === 'chapter') scrollAtEdge(event);
      }}
    >
      <Region name="frontMatter">
        <GeneratedTitlePageRow
          isCurrent={properties.generatedTitlePageSelected}
          onClick={properties.onSelectGeneratedTitlePage}
        />
        {regions.front.map(drawPage)}
      </Region>
      <Region name="manuscript">
        {regions.manuscript.map((node) => (
          <div key={node.id} className={pages.place}>
            {drawPage(node)}
            {drawSlots(node.id)}
          </div>
        ))}
      </Region>
      {regions.back.length > 0 && <Region name="backMatter">{regions.back.map(drawPage)}</Region>}
    </nav>
  );
}

const slotLabel = (position: DropTarget['position'], dragged: string | undefined) => {
  if (dragged === 'chapter') return 'dropOutsidePart';
  return position === 'before' ? 'dropAbovePart' : 'dropBelowPart';
};

function Region({ name, children }: { name: string; children: ReactNode }) {
  const t = useTranslation();
  return (
    <section>
      <h3 className="caps">{t(`book.writingSidebar.${name}`)}</h3>
      <List>{children}</List>
    </section>
  );
}

function usePageActions(properties: Pick<BookPagesProps, 'onSelectDocument' | 'onDeleteDocument'>) {
  const latest = useRef(properties);
  useEffect(() => {
    latest.current = properties;
  });
  const [actions] = useState<PageActions>(() => ({
    open: (id) => latest.current.onSelectDocument(id),
    remove: (id) => void latest.current.onDeleteDocument(id),
  }));
  return actions;
}
