import { expect, test } from 'vitest';
import { beginningOf, checkGrammar } from './grammar';
import { checkPacing } from './pacing';

const words = (count: number) => Array.from({ length: count }, (_, at) => `w${at}`).join(' ');

test.each([
  // text, issues: message, excerpt, suggestion
  ['', []],
  [' \n ', []],
  ['It was the the tide', [['repeatedWord', 'the the', 'the']]],
  ['The the the tide', [['repeatedWord', 'The the', 'The']]],
  ['the theme', []],
  ['Chapter One\n\nOne day', [['repeatedWord', 'One\n\nOne', 'One']]],
  ['a     b', [['extraSpaces', '', ' ']]],
  ['a\t\tb\u00a0\u00a0c', []],
  [
    'word  ,',
    [
      ['extraSpaces', '', ' '],
      ['removeSpaceBeforePunctuation', ',', ','],
    ],
  ],
  ['one\n?', [['removeSpaceBeforePunctuation', '?', '?']]],
  ['Could of been', [['informalPhrasing', 'Could of', 'could have']]],
  ['They could of course, or could of coursed.', [['informalPhrasing', 'could of', 'could have']]],
  ["I'm gonna", [['informalPhrasing', 'gonna', undefined]]],
  ['in order to go', [['tighterPhrase', 'in order to', 'to']]],
  ['In order to go', [['tighterPhrase', 'In order to', undefined]]],
  [
    'It was red, he is tired',
    [
      ['passiveVoice', 'was red', undefined],
      ['passiveVoice', 'is tired', undefined],
    ],
  ],
  ['Für Rückkehr und Gefahr rät er. Was jedöfter war, größte te.', []],
  ['Η παλίρροια γύρισε; Και και η καμπάνα.', []],
  [words(50), []],
  [`${words(40)}.`, []],
  [`Aye.\n\n* * *\n\n${words(40)}.`, []],
  [`Aye. ${words(41)}!`, [['longSentence', beginningOf(words(41)), undefined]]],
])('grammar: "%s"', (text, found) => {
  const issues = checkGrammar(text);
  expect(issues.map(({ messageKey, excerpt, suggestion }) => [messageKey, excerpt, suggestion])).toEqual(
    found,
  );
});

test.each([
  ['', []],
  [`${words(31)}.`, []],
  [`It was over at once.\n\n* * *\n\n${words(31)}.`, []],
  [words(32), [['longSentence', beginningOf(words(32))]]],
  [
    'He ran. She hid. It fell. We saw it there.',
    [['rapidShortSentences', 'She hid. It fell. We saw it there.']],
  ],
  ['“Go,” he said. “Go!” It fell. “Why?”\n\n“Where?”', [['rapidShortSentences', '“Go!” It fell. “Why?”']]],
  ['Τότε έτρεξε; Τότε κρύφτηκε; Τότε έμεινε.', [['repeatedOpenings', 'Τότε έμεινε.']]],
  [`A b. C d. E f. ${words(7)}. G h. I j. K l.`, []],
  ['He ran on. He hid. He waited.', []],
  ['She ran. She hid. She waited.', [['repeatedOpenings', 'She waited.']]],
  ['Then, he ran. Then he hid. Then he waited.', []],
  [
    'The end.\n\nReally?\n\nGo on!\n\n* * *\n\n\nIt was seven words long, no less.',
    [['fragmentParagraph', 'The end.']],
  ],
])('pacing: "%s"', (text, found) => {
  expect(checkPacing(text).map(({ messageKey, excerpt }) => [messageKey, excerpt])).toEqual(found);
});

test('the lists end, and quote no more than a few lines', () => {
  const grammar = checkGrammar('the the x '.repeat(50));
  expect(grammar).toHaveLength(40);
  expect(grammar.at(-1)).toMatchObject({
    id: 'grammar-39',
    messageKey: 'repeatedWord',
    messageParams: { word: 'the' },
  });
  const pacing = checkPacing('Aye.\n\n'.repeat(50));
  expect(pacing).toHaveLength(30);
  expect(pacing.at(-1)?.id).toBe('pace-29');
  const [long] = checkPacing(`${'a'.repeat(200)} ${words(40)}.`);
  expect(long).toMatchObject({ excerpt: `${'a'.repeat(100)}…`, messageParams: { count: 41 } });
});
