import { expect, test } from 'vitest';
import { draw, testInjector } from '../framework/testing';
import type { ValueControlScope } from './contracts';
import './arrowNavigation';

test('value controls start in read mode and are found through their element', () => {
  const injector = testInjector({ modules: ['tavrin.collection.entry'] });
  const navigation = injector.get('EntryServiceArrowNavigation');
  const page = draw(injector, '<div><p class="tavrin-control"></p><i></i></div>');
  const control = page.scope as unknown as ValueControlScope;

  navigation.initControl(control, page.element, { hasEditMode: false });
  expect(control.controlMode$.getValue()).toBe('read');
  expect(control.controlOptions).toEqual({
    handlesVertical: true,
    handlesEnter: false,
    hasEditMode: false,
    setToReadWhenKeyboardWillHideOnIOS: false,
  });
  expect(page.element.find('.tavrin-control').data(navigation.DATA_SCOPE)).toBe(control);
  page.release();
});
