/*
 * Checks that a search row and the input placed inside it share one query. Text flows from the
 * input to the observable, and the clear button empties both.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector, wait } from '../../testing/kit';
import '../list';
import './index';

test('the input inside a search row is bound to the query', async () => {
  const injector = kitInjector();
  const values = { query$: ObservableValue(''), loading$: ObservableValue(false) };
  const { element, digest, release } = draw(
    injector,
    '<div><tavrin-ui-search tav-model="query$" loading="loading$"><input placeholder="Find a list" /></tavrin-ui-search></div>',
    values,
  );
  // Gives the row time to connect to the input.
  await wait(10);
  const input = element.find('input')[0] as HTMLInputElement;
  // An empty query shows the search icon and no button.
  expect([input.placeholder, element.find('button').length, element.find('.tvi-search').length]).toEqual(['Find a list', 0, 1]);
  input.value = 'har';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  values.loading$.setValue(true);
  // The changed loading state reaches the page with this digest.
  digest();
  expect([values.query$.getValue(), element.find('.tvi-spinner').length]).toEqual(['har', 1]);
  element.find('button')[0].click();
  expect([values.query$.getValue(), input.value]).toEqual(['', '']);
  release();
});

test('text that is typed before the row is initialized is used as the query', async () => {
  const injector = kitInjector();
  const query$ = ObservableValue('');
  const { element, release } = draw(injector, '<div><tavrin-ui-search tav-model="query$"><input /></tavrin-ui-search></div>', { query$ });
  // Sets the text without an input event and before the row is ready, so the row has to read the
  // existing value itself instead of overwriting it with the empty query.
  const input = element.find('input').val('har');
  await vi.waitFor(() => expect(query$.getValue()).toBe('har'));
  expect(input.val()).toBe('har');
  release();
});
