// @vitest-environment jsdom
import { act } from 'react';
import { expect, test } from 'vitest';
import { button, drawPage } from '../standIn/testPage';
import { Button, useOnce } from '.';

test('a button creates only one record if it is clicked several times', async () => {
  let made = 0;
  let fail = () => {};
  const work = () => {
    made += 1;
    return new Promise((_, reject) => {
      fail = () => reject(new Error('The disk is full.'));
    });
  };
  const Add = () => <Button onClick={useOnce(work)}>Add</Button>;
  await drawPage(<Add />);
  const press = async (detail: number) => {
    await act(
      async () => void button('Add').dispatchEvent(new MouseEvent('click', { detail, bubbles: true })),
    );
    return made;
  };
  expect([await press(1), await press(1)]).toEqual([1, 1]);
  await act(async () => fail());
  expect([await press(2), await press(1)]).toEqual([1, 2]);
});
