import { expect, test } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw } from '../../framework/testing';
import '../../ui/testing/allWidgets';
import { controlInjector, makeField } from '../testing/controlKit';

test('a link is set without the blanks around it', async () => {
  await import('virtual:tavrin:folder:/src/controls/setValue');
  const injector = controlInjector({ ShortcutService: { isGlobalSearch: () => false }, TextDrafts: {} });
  (injector as any).loadNewModules(['tavrin.controls.setValue']);
  const value$ = ObservableValue<unknown>(null);
  const markup =
    '<tavrin-ui-list-section><kelbro-ui-link-set-value tav-model="value$" list-element="element$"></kelbro-ui-link-set-value></tavrin-ui-list-section>';
  const page = draw(injector, markup, { value$, element$: ObservableValue(makeField('Link')) });
  const input = page.element.find('input')[0] as HTMLInputElement;
  input.value = ' https://example.com/a ';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  expect(value$.getValue()).toBe('https://example.com/a');
});
