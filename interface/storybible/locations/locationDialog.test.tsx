// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { answerQuestion, button, click, drawPage, enter, field } from '../../standIn/testPage';
import { LocationDialog } from './LocationDialog';
import { testLocations } from './testLocations';

test('"Cancel" in the notice about a parent of another book gives up what was typed only after a question', async () => {
  const onClose = vi.fn();
  await drawPage(
    <LocationDialog
      open
      projectId="p"
      fixedManuscriptId="A"
      defaultManuscriptId="A"
      defaultParentId="world"
      locations={testLocations('world', 'town@A')}
      {...{ manuscripts: [], mediaAssets: [], onClose }}
      onBusyChange={() => {}}
      onCreated={() => {}}
    />,
  );
  await enter(field('Description'), 'Low houses of black stone.');
  for (const isGivenUp of [false, true]) {
    await click(button('Cancel'));
    expect(onClose).not.toHaveBeenCalled();
    expect(field('Description').value).toBe('Low houses of black stone.');
    await answerQuestion(isGivenUp);
  }
  expect(onClose).toHaveBeenCalledOnce();
});
