/*
 * Exercises both field directives on one small form, with real DOM events instead of direct calls
 * to their handlers.
 */
import { expect, test, vi } from 'vitest';
import { draw, testInjector } from '../framework/testing';
import './fields';

test('clicking a row focuses its field, and typing removes the error message', async () => {
  const page = draw(
    testInjector({ modules: ['kelbro.authentication'] }),
    `<form name="form"><p class="row"><span>Name</span><input ng-model="name" name="name" focus-input-field=".row" hide-errors-on-input></p></form>`,
  );
  const input = page.element.find('input');
  page.element.find('span').trigger('click');
  // The directive sets the focus in a timeout, so it is not there right after the click.
  await vi.waitFor(() => expect(document.activeElement).toBe(input[0]));

  const { name } = page.scope.form;
  name.$setValidity('taken', false);
  const press = (key: string) => {
    input[0]!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    return [name.$error, page.scope.form.$invalid];
  };
  // Tab leaves the text unchanged, so the error has to survive it.
  expect(press('Tab')).toEqual([{ taken: true }, true]);
  expect(press('a')).toEqual([{}, false]);
  page.release();
});
