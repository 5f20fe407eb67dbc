/*
 * Draws the value controls one at a time with stubbed services and checks what they show and which
 * writes they send. The setup loads the control modules into one injector, which the tests share.
 * Each test places a control on its own observables, drives it through an edit, a click or a
 * direct call, and compares the collected writes. A write goes no further than that shared list
 * and does not flow back into the observed entry, so a test that needs a changed entry sets it
 * itself. The list starts empty with every placed control, while the permission observable is
 * shared and has to be put back by a test that changes it.
 */
import { uniqueId } from 'lodash-es';
import { beforeAll, expect, test } from 'vitest';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import '../../entries/arrowNavigation';
import { draw } from '../../framework/testing';
import type { ElementCategoryName } from '../../shared/records';
import { notANumber } from '../../shared/utils/entries/formulaErrors';
import '../../ui/testing/allWidgets';
import '../controlService';
import '../dateControlService';
import '../tavrinUiCategoriesEdit.dialogs';
import { controlInjector, makeField } from '../testing/controlKit';
import type { ValueControl } from './valueControl';

/**
 * Holds every dispatched action in order. It is emptied in place and never reassigned, because the
 * dispatch stub pushes to this very array.
 */
const saved: object[] = [];
let injector: ReturnType<typeof controlInjector>;
/**
 * Can be reassigned, since the permission stub reads the variable when it is called. A control set
 * up earlier keeps following the observable it was given then.
 */
let mayEdit$ = ObservableValue<boolean>(true);

beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/grid');
  await import('virtual:tavrin:folder:/src/controls/valueControls');
  // Passes the current permission and its later changes on to the control's own observable, so
  // that a test can withdraw the right while a control is on the page.
  const permissions = { setupObservablePermissions: () => (permitted$: any) => mayEdit$.stream((mayEdit) => permitted$.setValue(mayEdit)) };
  injector = controlInjector({
    TavrinStore: {
      getEcMap: () => ecMap,
      // Own changes are not simulated, so the controls read their stored values straight from the
      // observed entry.
      withOwnChanges: (entry: object) => entry,
      currentUser: () => permissions,
      // The push happens before the promise is returned, so an action is in the list as soon as
      // dispatch has been called.
      dispatch: async (action: object) => saved.push(action),
      addUndo() {},
      // The ids are ignored and update returns its argument, so a dispatched write appears in the
      // list as a plain object of entry keys and values.
      entry: () => ({ update: (values: object) => values }),
    },
    ToastService: {},
    TextDrafts: { getKeys: () => [], set() {}, remove() {} },
    TavrinUrlService: {
      getAttributesForLink: ({ url }: any) => ({ href: url, target: '_blank' }),
    },
    ElementsTextTemplates: { Created_by: ({ listEntry }: any) => `User ${listEntry.created_by}` },
    ReminderService: {
      getReminders: () => [],
      onChange: () => () => {},
      buildActionForReminderUpdate: ({ updatedReminder }: any) => updatedReminder,
    },
    ReminderTemplateService: { getReminderTemplate: () => null, onChange: () => () => {} },
    ShortcutService: { isGlobalSearch: () => false },
    tavrinLazyLoad: { makeDialog: () => async (parameters: object) => parameters },
  });
  (injector as any).loadNewModules(['tavrin.controls.grid', 'tavrin.controls.values']);
});

/**
 * The ids follow the order: red is 1, green is 2 and blue is 3.
 */
const categories = ['red', 'green', 'blue'].map((name, index) => ({ id: index + 1, uuid: name, name, colorHex: name }));

/** Shows a control with the stored values, as in the entry details. */
function place(tag: string, category: ElementCategoryName, values: Record<string, unknown>, field: object = {}, entry: object = {}) {
  saved.length = 0;
  const listElement = makeField(category, { name: 'Field', ...field });
  // Entry keys consist of the field's uuid, an underscore and the suffix, as in field-link_link.
  const keys = Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${listElement.uuid}_${suffix}`, value]));
  const page = draw(
    injector,
    `<div><tavrin-ui-list><tavrin-ui-list-section><${tag} list="list$" list-element="listElement$" list-entry="listEntry$" list-elements="elements$"></${tag}></tavrin-ui-list-section></tavrin-ui-list></div>`,
    {
      list$: ObservableValue({ id: 1, workspaceId: 1, resourceTags: [] }),
      listElement$: ObservableValue(listElement),
      listEntry$: ObservableValue({ uuid: uniqueId('entry'), id: 5, listId: 1, ...entry, ...keys }),
      elements$: ObservableValue([listElement]),
    },
  );
  const control = page.element.find('.tavrin-control').data('control-scope') as ValueControl;
  return {
    ...page,
    control,
    text: () => page.element.text().replace(/\s+/g, ' ').trim(),
    /** Starts an edit, lets the user change the value, and ends the edit. */
    async edit(change: () => void = () => {}, isDiscarded = false) {
      // The digest after the mode change renders the edit view, so that the change can find its
      // input or buttons.
      control.controlMode$.setValue('edit');
      page.digest();
      change();
      // Update follows even after a reset, as it does at the end of an ordinary edit. A control
      // that restores its stored value on reset then has nothing left to write.
      if (isDiscarded) await control.reset?.();
      await control.update?.();
      control.controlMode$.setValue('read');
      page.digest();
      // Returns all writes since the control was placed, not just those of this edit. The uuid is
      // cut off at the first underscore: field-number_number becomes number. This relies on uuids
      // and suffixes without underscores.
      return saved.map((updates) => Object.fromEntries(Object.entries(updates).map(([key, value]) => [key.split('_')[1], value])));
    },
    type(text: string) {
      const input = page.element.find('input')[0] as HTMLInputElement;
      input.value = text;
      // Setting the value from code fires no event, so the input event is sent by hand for the
      // control to notice the text.
      input.dispatchEvent(new Event('input', { bubbles: true }));
    },
  };
}

test.each<[stored: number | null, shownInput: string, typed: string | null, written: object[], field?: object]>([
  // unchanged values are never saved, however they are displayed
  [0.125, '0,125', null, []],
  [1234.5, '1234,5', null, []],
  [null, '', null, []],
  [1234.5, '1234,5', '1.234,75', [{ number: 1234.75 }]],
  [3, '3', '3,0', []],
  [3, '3', '', [{ number: null }]],
  [3, '3', 'three', []],
  [3, '3', '€ 7', [{ number: 7 }], { elementData: { format: { name: 'currency' }, currencyFormat: { symbol: '€' } } }],
])('the number %j is edited as %j; after typing %j, %j is stored', async (stored, shownInput, typed, written, field) => {
  const number = place('kelbro-ui-numbertextfield', 'Number', { number: stored }, field);
  let shown: unknown;
  const updates = await number.edit(() => {
    // Read before typing, so this is the text with which the edit starts. It has all decimals:
    // 0.125 appears as 0,125.
    shown = number.element.find('input').val();
    if (typed !== null) number.type(typed);
  });
  expect([shown, updates]).toEqual([shownInput, written]);
  number.release();
});

test('a text that is no number is kept, marked as not saved, until it is corrected or discarded', async () => {
  const number = place('kelbro-ui-numbertextfield', 'Number', { number: 3 });
  expect(await number.edit(() => number.type('1:30'))).toEqual([]);
  expect(number.text()).toContain('1:30');
  expect(number.element.find('[role="alert"]')).toHaveLength(1);
  // The callback runs before the reset, so the input still holds the rejected text here. Only
  // afterwards does the field return to the stored 3.
  await number.edit(() => expect(number.element.find('input').val()).toBe('1:30'), true);
  expect(number.text()).toBe('3,00');
  await number.edit(() => number.type('half'));
  // The rejected text wrote nothing, so the corrected number is the only write in the list.
  expect(await number.edit(() => number.type('0,5'))).toEqual([{ number: 0.5 }]);
  expect(number.text()).not.toContain('half');
  number.release();
});

test('numbers are shown in the format of the field', () => {
  const show = (number: number, name: string) => {
    const control = place(
      'kelbro-ui-numbertextfield',
      'Number',
      { number },
      { elementData: { format: { name }, currencyFormat: { symbol: '€' } } },
    );
    control.release();
    return control.text();
  };
  // The integer format does not round: 3.7 stays 3,7. The other two fill up to two decimals.
  expect([show(3.7, 'integer'), show(1234.5, 'decimal'), show(2, 'currency')]).toEqual(['3,7', '1.234,50', '€ 2,00']);
});

test('a link is saved if it has changed, and cancelling restores the stored one', async () => {
  const link = place('kelbro-ui-link', 'Link', { link: 'x.test' });
  expect(link.element.find('a').attr('href')).toBe('http://x.test');
  expect(await link.edit()).toEqual([]);
  expect(await link.edit(() => link.type('y.test'), true)).toEqual([]);
  expect(await link.edit(() => link.type('y.test'))).toEqual([{ link: 'y.test' }]);
  // The write of y.test would otherwise be returned again by the edits that follow.
  saved.length = 0;
  const changeElsewhere = () => {
    const listEntry$ = link.control.listEntry$ as ReturnType<typeof ObservableValue>;
    listEntry$.setValue({ ...link.control.listEntry$.getValue(), 'field-link_link': 'z.test' });
  };
  // The stored link changes during the edit, but the user typed nothing. Nothing may be written
  // then, or the older link would replace z.test.
  expect(await link.edit(changeElsewhere)).toEqual([]);
  // A link of nothing but spaces counts as empty and is stored as null.
  expect(await link.edit(() => link.type(' '))).toEqual([{ link: null }]);
  link.release();

  const mail = place('kelbro-ui-link', 'Link', { link: 'ada@example.com' });
  expect(mail.element.find('a').attr('href')).toBe('mailto:ada@example.com');
  mail.release();

  const empty = place('kelbro-ui-link', 'Link', {});
  expect(await empty.edit()).toEqual([]);
  empty.release();
});

test('categories are shown in the order of the field, and an empty field without a change is not saved', async () => {
  const field = { elementData: { predefinedCategories: categories } };
  const chosen = place('tavrin-ui-categories', 'Categories', { categories: [3, 9, 1] }, field);
  // The stored order 3, 9, 1 is shown as 1, 3. Id 9 matches no category of the field and is left
  // out.
  expect(chosen.text()).toBe('redblue');
  // Escape does not discard what was chosen
  const chooseGreen = () => chosen.element.find('button:contains(green)')[0].click();
  // The new id goes to the end of the shown ones, which gives 1, 3, 2, and the unknown 9 is
  // dropped with this write.
  expect(await chosen.edit(chooseGreen, true)).toEqual([{ categories: [1, 3, 2] }]);
  chosen.release();

  // somebody else selects green in the meantime
  const { element, release, edit, control } = place('tavrin-ui-categories', 'Categories', { categories: [1] }, field);
  const addGreen = () => {
    const entry = control.listEntry$.getValue();
    const key = `${control.listElement$.getValue().uuid}_categories`;
    (control.listEntry$ as ReturnType<typeof ObservableValue>).setValue({ ...entry, [key]: [1, 2] });
  };
  expect(await edit(addGreen)).toEqual([]);
  // The choice builds on the entry as it is now, so green from the other user stays: 1, 2 and then
  // 3.
  expect(await edit(() => element.find('button:contains(blue)')[0].click())).toEqual([{ categories: [1, 2, 3] }]);
  release();

  const empty = place('tavrin-ui-categories', 'Categories', {}, field);
  expect(await empty.edit()).toEqual([]);
  empty.release();
});

test('a checkbox is toggled with one click, but not in archived entries or without permission', () => {
  const clickOn = (entry: object = {}) => {
    const box = place('kelbro-ui-checkbox', 'Checkbox', {}, {}, entry);
    box.element.find('.tavrin-ui-list__row')[0].click();
    box.release();
    // A copy is needed because placing the next control empties the shared array.
    return [...saved];
  };
  expect(clickOn()).toEqual([{ 'field-checkbox_checked': true }]);
  expect(clickOn({ deprecated_at: '2024-01-01' })).toEqual([]);
  // Replaced before the next checkbox is placed, so that this one starts without the permission.
  mayEdit$ = ObservableValue<boolean>(false);
  expect(clickOn()).toEqual([]);
  mayEdit$ = ObservableValue<boolean>(true);
});

test('the date dialog opens with the current value, and its result is saved before the reminder', async () => {
  const date = place('kelbro-ui-date', 'Date', { date: '2024-05-01' });
  expect(date.text()).toBe('01.05.2024');
  // The dialog stub resolves to its own parameters, so this is what the dialog would be opened
  // with.
  const parameters = await (date.control as any).getDateEditDialog();
  expect([parameters.title, parameters.date.format('L'), parameters.hasTime, parameters.endDate]).toEqual([
    'Field',
    '05/01/2024',
    false,
    null,
  ]);

  const cleared = { date: null, endDate: null, hasTime: null, duration: null, reminder: null };
  await (date.control as any).setDateEditResult(cleared);
  // Without a reminder in the result, the cleared date is the only write.
  expect(saved).toHaveLength(1);
  await (date.control as any).setDateEditResult({ ...cleared, date: parameters.date, reminder: { offset: '1 day' } });
  // The second result adds two writes, first the date and then the reminder, so the list now has
  // three.
  expect(saved.slice(1)).toEqual([expect.objectContaining({ 'field-date_date': '2024-05-01' }), { offset: '1 day' }]);
  await (date.control as any).setDateEditResult({ ...cleared, date: parameters.date, reminder: { offset: '2 days' }, isDateKept: true });
  // With isDateKept the date is not written again, and the reminder is the fourth and last write.
  expect(saved.slice(3)).toEqual([{ offset: '2 days' }]);
  date.release();

  const empty = place('kelbro-ui-date', 'Date', {}, { businessData: { hasTime: true } });
  expect([empty.text(), (await (empty.control as any).getDateEditDialog()).hasTime]).toEqual(['CONTROLS.DATE.DATE_PLACEHOLDER', true]);
  empty.release();
});

test.each([
  ['several people, each once', true, [1, 2], [1, 2, 3], [1, 2]],
  ['one person, who gives way to the next', false, [1], [3], []],
])('a field holds %s', (_what, multiple, persons, withThird, withoutThird) => {
  const people = persons.map((id) => ({ id, displayname: `User ${id}` }));
  const field = place('kelbro-ui-persons', 'Persons', { persons, persons_sort: people }, { elementData: { multiple } });
  const control = field.control as any;
  // This person is already assigned, so choosing them again writes nothing.
  control.handleResultOfSelectPersonDialog(people[0]);
  expect(saved).toEqual([]);
  control.handleResultOfSelectPersonDialog({ id: 3 });
  // a person is dropped on the field
  field.element.find('.tavrin-control-persons').trigger('tavrin-assign-user', [{ id: 3 }]);
  field.digest();
  // before the entry contains the third person
  control.removeUser({ id: 3 });
  // without permission nobody is assigned
  mayEdit$.setValue(false);
  field.element.find('.tavrin-control-persons').trigger('tavrin-assign-user', [{ id: 4 }]);
  field.digest();
  // Restored before the check, so that a failure there does not leave later tests without
  // permission.
  mayEdit$.setValue(true);
  // Exactly two writes remain, adding and removing the third person. The drop of person 3 repeats
  // the choice before it and adds none, although the observed entry never received that choice.
  expect(saved.flatMap(Object.values)).toEqual([withThird, withoutThird]);
  field.release();
});

test('computed values are read-only', () => {
  const show = (...place_: Parameters<typeof place>) => {
    const control = place(...place_);
    control.release();
    return control.text();
  };
  expect(show('kelbro-ui-formula', 'Formula', { value: '12.5' })).toBe('12,50');
  expect(show('kelbro-ui-formula', 'Formula', { value: null })).toBe('');
  expect(show('kelbro-ui-formula', 'Formula', { value: null, valueErrorMessage: notANumber })).toMatch(/^ERRORS.FORMULA_NOT_A_NUMBER/);
  // Only the last part of the path is shown, without its leading zeros.
  expect(show('kelbro-ui-hierarchy', 'Hierarchy', { hierarchy: '000001.000003' })).toBe('3');
  // The value comes from the entry's own created_by, not from a key with the field's uuid.
  expect(show('kelbro-ui-static', 'Created_by', {}, {}, { created_by: 7 })).toBe('User 7');
});
