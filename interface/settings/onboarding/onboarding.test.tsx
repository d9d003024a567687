// @vitest-environment jsdom
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { OnboardingInput } from '../../../shared/records';
import { createStandIn } from '../../standIn/standIn';
import { button, click, drawPage, field } from '../../standIn/testPage';
import { ChangelogMarkdown } from './ChangelogMarkdown';
import { OnboardingDialog } from './OnboardingDialog';

/**
 * Shared by all tests, so that each can check which consent was stored.
 */
const setConsent = vi.fn();

// Each test starts without a stored language and with a fresh mock host, whose analytics report
// that the choice hasn't been shown yet.
beforeEach(() => {
  localStorage.clear();
  // Without the reset, calls from an earlier test would count in the check for exactly one call.
  setConsent.mockReset();
  const analytics = {
    getConsent: async () => ({ enabled: false, choiceShown: false, activeThisSession: false }),
    setConsent,
  };
  Object.assign(window, { lorewick: createStandIn(undefined, { analytics }) });
});

describe('the first run', () => {
  const finished = vi.fn<(input: OnboardingInput) => Promise<void>>();
  const open = async () => {
    // Has to run before a test queues a failure, because `mockReset` would drop it.
    finished.mockReset().mockResolvedValue();
    await drawPage(<OnboardingDialog open onComplete={finished} />);
  };

  test('passes on the selected options, and stores that usage statistics were declined', async () => {
    await open();
    // Controls are looked up by all their text joined without a space, here the language's own
    // name and its English one.
    await click(button('ΕλληνικάGreek'));
    // The language changes even if the Greek texts haven't been loaded yet.
    expect(document.documentElement.lang).toBe('el');
    // Goes back to English before the dialog is drawn again, because the labels below and the
    // expected `locale` are English.
    localStorage.setItem('lorewick-locale', 'en');
    await open();
    await click(button('Continue'));
    await click(button('Custom'));
    // "Custom" starts with all available plugins selected, so this click and the next switch one
    // off each.
    await click(field('MediaKeep covers, portraits and reference images together.'));
    await click(field('BlogWrite posts, group them into series and keep your ideas beside them.'));
    expect(document.activeElement?.getAttribute('role')).toBe('switch');
    await click(button('Continue'));
    await click(button('AtlanticInk navy, warm paper, and restrained blue accents'));
    await click(button('Get started'));
    // The ids are split off because only a few of them are checked, while the other fields must
    // match exactly.
    const [{ enabledPluginIds, ...rest }] = finished.mock.lastCall as [OnboardingInput];
    expect(rest).toEqual({ choosesTools: true, locale: 'en', theme: 'atlantic' });
    expect(enabledPluginIds).toContain('feature:newsletter-issues');
    expect(enabledPluginIds).not.toContain('media');
    expect(enabledPluginIds).not.toContain('blog');
    // No click above touches the choice about usage statistics, yet `false` must be stored, and
    // only once.
    expect(setConsent).toHaveBeenCalledExactlyOnceWith(false);
  });

  test('stays open and keeps the selected options if they cannot be stored', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    localStorage.setItem('lorewick-locale', 'en');
    await open();
    // Only the next call fails: the first "Get started" shows the alert, and the second succeeds
    // with the same empty selection.
    finished.mockRejectedValueOnce(new Error('disk'));
    await click(button('Continue'));
    await click(button('Disable All'));
    await click(button('Continue'));
    await click(button('Get started'));
    expect(document.querySelector('[role="alert"]')?.textContent).toBe('Could not save.');
    await click(button('Get started'));
    expect(finished.mock.lastCall?.[0].enabledPluginIds).toEqual([]);
  });
});

// Each row holds a Markdown text and the exact HTML expected for it. The web link becomes an
// anchor, whereas mail, relative and script links leave just their label. HTML tags, quotes and
// pictures stay visible as plain text.
test.each([
  [
    '## New\n\n- **Bold** and *soft*\n- `code`',
    '<h3>New</h3><ul><li><strong>Bold</strong> and <em>soft</em></li><li><code>code</code></li></ul>',
  ],
  ['#### Small\n\n1. one\n2. two', '<h4>Small</h4><ol><li>one</li><li>two</li></ol>'],
  [
    '[site](HTTPS://a.example/x)',
    '<p><a href="HTTPS://a.example/x" target="_blank" rel="nofollow noopener">site</a></p>',
  ],
  ['[mail](mailto:a@b.c) [file](../x) [run](javascript:x)', '<p>mail file run</p>'],
  ['<b onclick="x">no</b>', '<p>&lt;b onclick="x"&gt;no&lt;/b&gt;</p>'],
  ['> quote and ![picture](x.png)', '<p>&gt; quote and ![picture](x.png)</p>'],
])('release notes: %j', async (markdown, html) => {
  await drawPage(<ChangelogMarkdown markdown={markdown} />);
  // The container is found as the parent of the first heading or paragraph, so its whole content
  // can be compared.
  const notes = document.querySelector('h3, h4, p')?.parentElement;
  expect(notes?.innerHTML).toBe(html);
});
