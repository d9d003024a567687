/*
 * Draws a button whose popup menu adds a chapter, part, section or full-page image to a book. A
 * click passes through `guardNavigation`, which holds it back while there is unsaved work, and
 * then through `useCreation`; the answer reaches `openFrom`, which reports the changed documents,
 * selects the new page and closes the popup. The full-page image takes a detour: its item swaps
 * the menu for a dialog that makes the request itself and answers to the same `openFrom`. A single
 * `opened` state covers both menu and dialog, so the two are never shown together.
 */
import {
  Copyright,
  FileText,
  Image,
  Layers,
  LayoutTemplate,
  type LucideIcon,
  Plus,
  Scroll,
} from 'lucide-react';
import { useRef, useState } from 'react';
import { bookSectionDefinitions } from '../../../shared/books/bookSections';
import {
  isBackMatterSectionKind,
  isCopyrightSectionKind,
  isFrontMatterSectionKind,
} from '../../../shared/books/writingOrder';
import type { DocumentRecord, DocumentResult, SectionKind, Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { getLocalizedBookSectionLabel } from '../../i18n/labels/books';
import type { Choice } from '../../session/navigation/lastChoice';
import type { SessionCallbacks } from '../../session/pageProperties';
import { mayLeave } from '../../session/unsavedWork';
import { Button, MenuItem, MenuLabel, MenuSeparator, type PlacePopup, PopupMenu, Submenu } from '../../ui';
import { useCreation } from '../tree/useCreation';
import { useNewPages } from '../tree/useNewPages';
import styles from './BookAddMenu.module.css';
import { FullPageImageDialog } from './FullPageImageDialog';
import { getMainMenuStyle, getSubmenuStyle, SUBMENU_WIDTH } from './menuPlacement';

/** The kinds of sections in the submenus. Full-page images have a menu item; title pages aren't created here. */
const sectionKinds = bookSectionDefinitions
  .map(({ kind }) => kind)
  .filter((kind) => !['title_page', 'copyright', 'full_page_image', 'custom'].includes(kind));
const bookCopyrightSectionKinds = sectionKinds.filter(isCopyrightSectionKind);
const bookLayoutSectionKinds = sectionKinds.filter((kind) => !isCopyrightSectionKind(kind));
/**
 * A kind that neither this test nor the next one accepts appears in no submenu, so a new section
 * kind must pass one of them to be offered.
 */
const bookFrontLayoutSectionKinds = bookLayoutSectionKinds.filter(isFrontMatterSectionKind);
const bookBackLayoutSectionKinds = bookLayoutSectionKinds.filter(isBackMatterSectionKind);

const placeMenu: PlacePopup = (button, menu) =>
  getMainMenuStyle(button.getBoundingClientRect(), menu.offsetHeight);
const placeSubmenu: PlacePopup = (row, menu) =>
  getSubmenuStyle(row.getBoundingClientRect(), menu.offsetHeight);

interface BookAddMenuProps extends Pick<SessionCallbacks, 'onDocumentsChanged' | 'onSelectDocument'> {
  projectId: string;
  manuscriptId: string;
  documents: readonly DocumentRecord[];
  /**
   * Names the chapter item; the labels of the other items come from the translations.
   */
  terms: Terminology;
}

/** Adds a page to the book, and opens it. */
export function BookAddMenu({
  projectId,
  manuscriptId,
  documents,
  terms,
  onDocumentsChanged,
  onSelectDocument,
}: BookAddMenuProps) {
  const t = useTranslation();
  const text = (key: string) => t(`book.writingSidebar.${key}`);
  const button = useRef<HTMLButtonElement>(null);
  const [opened, setOpened] = useState<'menu' | 'image' | null>(null);
  const create = useCreation();
  /** The new page opens at once. So first ask about unsaved forms: if the author stays, no page is created. */
  function guardNavigation(action: () => void): void {
    // The callback repeats the whole check instead of running the action directly, so work that is
    // unsaved by then is asked about too.
    if (mayLeave(() => guardNavigation(action))) action();
  }
  // `openFrom` is declared further down. That works because it is read on a click, when the render
  // has long finished.
  const add = (request: () => Promise<DocumentResult>) =>
    guardNavigation(() => void create(request, openFrom('menu')));
  const { addChapter, addPart, addSection } = useNewPages({ projectId, manuscriptId, documents, terms });

  /** Opens the new page and closes where it was asked for, but not what the author has opened meanwhile. */
  const openFrom =
    (place: 'menu' | 'image') =>
    ({ document, documents: changed }: DocumentResult, choice: Choice) => {
      // The list goes first, so that the parent has been handed the new page before it is told to
      // select it.
      onDocumentsChanged(changed);
      // The page exists whatever the author did in the meantime, so the documents are reported in
      // any case, but a late answer must not pull the author away from a newer choice.
      if (choice.isLast()) onSelectDocument(document.id, document);
      // Needs the updater form, because `opened` in this closure can be out of date when the
      // answer arrives. Example: a chapter is requested from the menu and the author goes on to
      // the image dialog; `now` is 'image' and `place` is 'menu', so the dialog stays.
      setOpened((now) => (now === place ? null : now));
    };
  const book = { projectId, manuscriptId };
  // The items keep the menu open while the request runs. After a failure the author can click
  // again, and after a success `openFrom` closes the menu.
  const sections = (icon: LucideIcon, label: string, kinds: SectionKind[]) => (
    <Submenu icon={icon} label={text(label)} width={SUBMENU_WIDTH} place={placeSubmenu}>
      {kinds.map((sectionKind) => (
        <MenuItem
          key={sectionKind}
          icon={Scroll}
          keepsOpen
          onSelect={() => add(() => addSection(sectionKind))}
        >
          <span className={styles.kind}>{getLocalizedBookSectionLabel(t, sectionKind)}</span>
        </MenuItem>
      ))}
    </Submenu>
  );
  // The menu needs the button's element as its anchor and for its width. As `opened` starts as
  // null, the button is mounted and its ref filled before the menu can be asked for. The image
  // item asks about unsaved work before the dialog opens, since the dialog also ends in opening a
  // page.
  return (
    <div className={styles.add}>
      <Button
        ref={button}
        icon={Plus}
        aria-haspopup="menu"
        aria-expanded={opened === 'menu'}
        onClick={() => setOpened(opened === 'menu' ? null : 'menu')}
      >
        {text('addToBook')}
      </Button>
      {opened === 'menu' && button.current && (
        <PopupMenu
          anchor={button.current}
          label={text('addToBook')}
          width={button.current.offsetWidth}
          place={placeMenu}
          className={styles.menu}
          onClose={() => setOpened(null)}
        >
          <MenuLabel>{text('addManuscript')}</MenuLabel>
          <MenuItem icon={FileText} keepsOpen onSelect={() => add(addChapter)}>
            {terms.newChapter}
          </MenuItem>
          <MenuItem icon={Layers} keepsOpen onSelect={() => add(addPart)}>
            {text('newPart')}
          </MenuItem>
          <MenuSeparator />
          <MenuLabel>{text('addFrontMatter')}</MenuLabel>
          {sections(LayoutTemplate, 'frontMatterItems', bookFrontLayoutSectionKinds)}
          {sections(Copyright, 'copyright', bookCopyrightSectionKinds)}
          <MenuItem icon={Image} keepsOpen onSelect={() => guardNavigation(() => setOpened('image'))}>
            {text('fullPageImage')}
          </MenuItem>
          <MenuSeparator />
          <MenuLabel>{text('addBackMatter')}</MenuLabel>
          {sections(Scroll, 'backMatterItems', bookBackLayoutSectionKinds)}
        </PopupMenu>
      )}
      {opened === 'image' && (
        <FullPageImageDialog {...book} onClose={() => setOpened(null)} onCreated={openFrom('image')} />
      )}
    </div>
  );
}
