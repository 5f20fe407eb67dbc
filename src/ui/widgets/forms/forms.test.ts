/*
 * Tests form fields by drawing them as markup and reading the rendered page. The observables
 * passed to the page act as the caller's state: the tests change them, run a digest, and compare
 * the messages, the validity and the label with what is expected. Each test releases its page at
 * the end.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import '../inputs';
import '../list';
import './later';

/**
 * Only what the fields ask for is faked. The key listener functions are empty mocks, so no real
 * key handling takes part.
 */
const makeInjector = () =>
  kitInjector({
    EventKeyCodes: { Enter: 13, ESC: 27 },
    ShortcutService: { isGlobalSearch: () => false },
    TavrinGlobalEventService: { requestExclusiveKeyListenerAccess: vi.fn(), releaseExclusiveKeyListenerAccess: vi.fn() },
  });

// The columns are attributes, value and expected message. The number 0 counts as content for a
// required field. A missing value is reported before the field's own message, limits apply only to
// number fields, and an empty number field is valid unless it is required. The text 0 is still
// compared as a number with the minimum 1.
test.each<[string, unknown, string]>([
  ['required', '', 'VALUE_IS_REQUIRED'],
  ['required', 0, ''],
  ['required error-message="own$"', undefined, 'VALUE_IS_REQUIRED'],
  ['required error-message="own$"', 'x', 'own'],
  ['type="number" min="1"', '0', 'AGGREGATION_MODI.MIN: 1'],
  ['type="number" min="1" max="5"', 7, 'AGGREGATION_MODI.MAX: 5'],
  ['type="number" min="1"', '', ''],
  ['min="1"', '0', ''],
])('a field with %s and the value %j shows the error "%s"', (attributes, value, expected) => {
  const injector = makeInjector();
  const values = { model$: ObservableValue(value), own$: ObservableValue('own'), isValid$: ObservableValue(true) };
  const { element, release } = draw(
    injector,
    `<tavrin-ui-list-section tavrin-form is-valid="isValid$">
      <tavrin-ui-list-row-input tav-model="model$" placeholder="'Seats'" ${attributes}></tavrin-ui-list-row-input>
    </tavrin-ui-list-section>`,
    values,
  );
  expect(element.find('.tavrin-form-error-message').text()).toBe(expected);
  // The form has one field, so it is valid exactly when no message is expected.
  expect(values.isValid$.getValue()).toBe(expected === '');
  release();
});

test('a form is valid if all its fields are valid, also after one was removed', () => {
  const injector = makeInjector();
  const values = {
    name$: ObservableValue(''),
    hasSecond$: ObservableValue(true),
    isValid$: ObservableValue(true),
    showErrors$: ObservableValue(false),
    clash$: ObservableValue<string | null>('Ends before it starts'),
  };
  const { element, digest, release } = draw(
    injector,
    `<tavrin-ui-list-section tavrin-form is-valid="isValid$" show-errors="showErrors$">
      <tavrin-ui-list-row-input tav-model="name$" required icon="'tvi tvi-text'"></tavrin-ui-list-row-input>
      <tavrin-ui-list-row-input tav-if="hasSecond$" required></tavrin-ui-list-row-input>
      <tavrin-form-error-message message="clash$"></tavrin-form-error-message>
    </tavrin-ui-list-section>`,
    values,
  );
  const messages = () =>
    element
      .find('.tavrin-form-error-message')
      .toArray()
      .map((message) => message.textContent!.trim());

  // Validity is known from the start, but no message is shown while showErrors$ is false.
  expect([values.isValid$.getValue(), messages()]).toEqual([false, []]);
  expect(element.find('.tvi-text').is('.tavrin-color-dangerzone')).toBe(false);
  values.showErrors$.setValue(true);
  digest();
  // The messages follow the order in the page: two empty required fields, then the separate
  // message that belongs to no field.
  expect(messages()).toEqual(['VALUE_IS_REQUIRED', 'VALUE_IS_REQUIRED', 'Ends before it starts']);

  values.name$.setValue('x');
  values.clash$.setValue(null);
  digest();
  // The first field is filled and the clash is gone, so only the empty second field keeps the form
  // invalid.
  expect(values.isValid$.getValue()).toBe(false);
  // Takes the second field out of the page. Its error must no longer count, otherwise the form
  // could never become valid again.
  values.hasSecond$.setValue(false);
  digest();
  expect([values.isValid$.getValue(), messages()]).toEqual([true, []]);
  release();
});

test('the label moves up if the field has content, and the clear button removes the content', () => {
  const injector = makeInjector();
  const model$ = ObservableValue<any>('');
  const { element, digest, release } = draw(
    injector,
    `<tavrin-ui-list-section>
      <tavrin-ui-list-row-input tav-model="model$" placeholder="'Your name'" placeholder-active="'Name'" clearable></tavrin-ui-list-row-input>
    </tavrin-ui-list-section>`,
    { model$ },
  );
  const row = element.find('.tavrin-ui-list__row');
  const input = element.find('input')[0] as HTMLInputElement;
  // Whether the label is raised, its text, and the name for screen readers, which has to change
  // along with the label.
  const state = () => [
    row.is('.tavrin-ui-list__row-input--active'),
    element.find('.tavrin-ui-list__row__input-label').text(),
    input.ariaLabel,
  ];

  expect(state()).toEqual([false, 'Your name', 'Your name']);
  // A click anywhere on the row has to focus the input. Focus alone raises the label, although the
  // field is still empty.
  row[0].click();
  digest();
  expect(document.activeElement).toBe(input);
  expect(state()).toEqual([true, 'Name', 'Name']);
  model$.setValue('Ada');
  digest();
  element.find('button')[0].click();
  // The model and the visible input are both checked, since clearing one of them would not be
  // enough.
  expect([model$.getValue(), input.value]).toEqual(['', '']);
  // For the number 0, no clear button is expected.
  model$.setValue(0);
  digest();
  expect(element.find('button')).toHaveLength(0);
  release();
});
