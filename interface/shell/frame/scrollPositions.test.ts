// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest';
import { pushNavFrame, stepThroughHistory } from '../../session/navigation/history';
import { createSessionStore, type SectionId } from '../../session/store';
import { restoreScrollPositions } from './scrollPositions';

test('Back and Forward restore the scroll position, and a new visit starts at the top', async () => {
  const store = createSessionStore();
  let page = document.createElement('main');
  onTestFinished(restoreScrollPositions(store, () => page));
  const draw = () => {
    page = document.createElement('main');
  };
  const visit = (activeSection: SectionId) => {
    pushNavFrame(store);
    store.setState({ activeSection });
    draw();
  };
  const step = (direction: 'back' | 'forward') => {
    stepThroughHistory(store, direction);
    draw();
  };
  visit('notes');
  page.scrollTop = 700;
  visit('research');
  page.scrollTop = 300;
  step('back');
  await expect.poll(() => page.scrollTop).toBe(700);
  step('forward');
  await expect.poll(() => page.scrollTop).toBe(300);
  step('back');
  await expect.poll(() => page.scrollTop).toBe(700);
  visit('characters');
  await new Promise(requestAnimationFrame);
  expect(page.scrollTop).toBe(0);
});
