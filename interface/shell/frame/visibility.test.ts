import { describe, expect, test } from 'vitest';
import type { DocumentType } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { initialSessionState, type SectionId, type SessionState } from '../../session/store';
import { getTerminology } from '../../session/terminology';
import { newDocument, sampleProjects } from '../../standIn/sample';
import { initialFrameState } from './frameStore';
import { type FrameFacts, frameVisibility, readSessionFacts } from './visibility';

const terms = getTerminology('novel', createTranslator('en'));
const beside = (type: DocumentType | null, change: Partial<SessionState> = {}): Partial<FrameFacts> => {
  const document = type && newDocument({ id: type, projectId: 'varnmoor', type, title: type });
  const state = {
    ...initialSessionState,
    activeSection: 'editor' as const,
    project: sampleProjects()[0] ?? null,
    activeBookId: 'book',
    documents: document ? [document] : [],
    selectedDocumentId: type,
    enabledPluginIds: ['ollama-assistant'],
    ...change,
  };
  return readSessionFacts(state, terms);
};

const railPreferences = { assistant: true, analysis: true, preview: true, comments: true, notes: true };
const writing = {
  ...beside('chapter'),
  frame: initialFrameState,
  railPreferences,
  layout: { left: 268, right: 360, leftCollapsed: false, rightCollapsed: false },
  viewportWidth: 1440,
} as FrameFacts;
const see = (change: Partial<FrameFacts>) => frameVisibility({ ...writing, ...change });
const note = { noteId: 'tides', sequence: 1 };

test.each<[string, Partial<FrameFacts>, string]>([
  ['a chapter', {}, 'assistant analysis preview comments notes'],
  ['a note', beside('note'), 'assistant analysis'],
  ['a blog post', beside('article'), 'assistant analysis comments'],
  ['no document', beside(null), 'assistant analysis preview'],
  ['a chapter without a book', { activeBookId: null }, 'assistant analysis comments notes'],
  ['a chapter without an assistant', { enabledPluginIds: [] }, 'analysis preview comments notes'],
  [
    'a chapter, with tabs switched off',
    { railPreferences: { ...railPreferences, assistant: false, notes: false } },
    'analysis preview comments',
  ],
  ["a book's page", { activeSection: 'project' }, 'assistant preview'],
  ['the settings', { activeSection: 'settings' }, ''],
  ['the notes without a project', beside(null, { activeSection: 'notes', project: null }), ''],
  [
    "a character's note",
    {
      activeSection: 'characters',
      frame: {
        ...initialFrameState,
        noteOpenRequest: note,
        characterConnectionScope: { characterId: 'mara', manuscriptId: null },
      },
    },
    'assistant notes',
  ],
])('the rail beside %s', (_, change, expected) => {
  expect(see(change).railTabs.join(' ')).toBe(expected);
});

describe('the frame', () => {
  const shown = (change: Partial<FrameFacts>) => {
    const { leftSidebarShown, rightSidebarShown } = see(change);
    return [leftSidebarShown && 'left', rightSidebarShown && 'right'].filter(Boolean).join(' ');
  };
  const inFrame = (frame: Partial<FrameFacts['frame']>) => ({ frame: { ...initialFrameState, ...frame } });
  const collapsed = { layout: { ...writing.layout, rightCollapsed: true } };
  const on = (activeSection: SectionId) => ({ activeSection });

  test.each<[string, Partial<FrameFacts>, string]>([
    ['shows both sidebars', {}, 'left right'],
    ['leaves only the text in focus mode', inFrame({ editorFocusMode: true }), ''],
    [
      'shows a note that was asked for in focus mode',
      inFrame({ editorFocusMode: true, noteOpenRequest: note }),
      'right',
    ],
    [
      'ignores focus mode outside the editor',
      { ...on('home'), ...inFrame({ editorFocusMode: true }) },
      'left right',
    ],
    ['keeps the rail hidden when the author hid it', collapsed, 'left'],
    [
      'shows a quick view all the same',
      {
        ...collapsed,
        ...inFrame({
          quickView: { ref: { type: 'item', id: 'lamp' }, returnTab: 'notes', returnFocus: null },
        }),
      },
      'left right',
    ],
    ['gives the graph the whole width', on('graph'), 'left'],
    [
      'opens the rail of the graph by hand',
      { ...on('graph'), ...inFrame({ graphRailOpen: true }) },
      'left right',
    ],
    ['has no rail where there is nothing to show', on('settings'), 'left'],
  ])('%s', (_, change, expected) => {
    expect(shown(change)).toBe(expected);
  });

  test.each<[string, number, Partial<FrameFacts['layout']>, [number, number]]>([
    ['a wide window keeps the widths', 1440, {}, [268, 360]],
    ['a narrow one takes from the rail first', 1120, {}, [268, 324]],
    ['the sidebars stop at their minimums', 900, {}, [200, 280]],
    ['one sidebar alone gives way entirely', 700, { rightCollapsed: true }, [176, 0]],
  ])('%s', (_, viewportWidth, layout, expected) => {
    const { widths } = see({ viewportWidth, layout: { ...writing.layout, ...layout } });
    expect([widths.left, widths.right]).toEqual(expected);
  });

  test('shows the first tab while the selected one is not available', () => {
    const frame = { ...initialFrameState, rightSidebarTab: 'comments' as const };
    expect(see({ ...beside('note'), frame }).railTab).toBe('assistant');
    expect(see({ frame }).railTab).toBe('comments');
  });
});
