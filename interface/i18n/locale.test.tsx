// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import {
  getDateLocale,
  hasStoredLocalePreference,
  LocaleProvider,
  type Translator,
  useLocale,
} from './index';
import { loadLocale } from './translate';

// React expects this flag where `act` is used, and warns about updates without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('the language is stored, and the translator changes exactly when the language does', async () => {
  // French is not a language of the interface, so this stored value counts as no preference and
  // the provider starts in English.
  localStorage.setItem('lorewick-locale', 'fr');
  expect(hasStoredLocalePreference()).toBe(false);

  // A set keeps each function once, so its size tells how many different translators the view has
  // received.
  const translators = new Set<Translator>();
  let context: ReturnType<typeof useLocale> | undefined;
  function View() {
    context = useLocale();
    translators.add(context.t);
    return null;
  }
  const root = createRoot(document.body);
  const draw = () =>
    act(() =>
      root.render(
        <LocaleProvider>
          <View />
        </LocaleProvider>,
      ),
    );
  draw();
  draw();
  expect([context?.locale, translators.size]).toEqual(['en', 1]);

  // With the texts loaded beforehand, the load inside `setLocale` has nothing left to fetch and
  // settles while `act` is waiting.
  await loadLocale('el');
  await act(async () => context?.setLocale('el'));
  expect(context?.locale).toBe('el');
  expect([context?.dateLocale, translators.size]).toEqual(['el-GR', 2]);
  // `getDateLocale` reads the storage and not the context, so this also shows that the choice was
  // stored. Greek separates thousands with dots.
  expect((2_194_319).toLocaleString(getDateLocale())).toBe('2.194.319');
  expect(document.documentElement.lang).toBe('el');
  expect(localStorage.getItem('lorewick-locale')).toBe('el');
  act(() => root.unmount());
});
