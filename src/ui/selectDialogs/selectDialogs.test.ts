/*
 * Opens both dialogs through the injector and drives them as a user would, by clicking rendered
 * rows and typing into the search field. The helper open waits for the first rows and records how
 * the dialog's promise settles in outcome, which the tests then poll. Each test gets a new kit,
 * and its teardown closes whatever is still open.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import '../dialogs';
import '../shortcuts';
import { dialogKit } from '../testing/dialogs';
import '../testing/allWidgets';
import './selectDialogs.dialogs';

/**
 * The groups run against the order of the list: ids 1, 2 and 3 are in groups 10, 9 and 8. Sorting
 * by group therefore reverses the rows, which shows that grouping took effect.
 */
const fruits = ['Plum', 'Apple', 'Joanna'].map((name, index) => ({ id: index + 1, name, group: 10 - index }));
let kit: ReturnType<typeof dialogKit>;

beforeEach(() => {
  kit = dialogKit();
  // The dialog factories belong to a lazy module, so it has to be loaded before open asks the
  // injector for them.
  kit.injector.loadNewModules(['tavrin.dialogs']);
  // Vitest runs the returned function after each test. It cancels the first dialog of each open
  // container and waits until they are closed, so that none is left for the next test.
  return async () => {
    for (const { controller } of kit.service.openDialogContainers$.getValue())
      controller.cancelDialog(controller.allDialogs$.getValue()[0]);
    await kit.closed();
  };
});

/** Opens a dialog. `result` is the value with which it resolves, or "rejected". */
async function open(name: 'TavrinUiSelectDialog' | 'TavrinUiMultiSelectDialog', params: object, options: object = {}) {
  // The params of a test come last and can replace these defaults, such as the list of options.
  const dialog = kit.injector.get(name)({ key: 'id', displayKey: 'name', options: fruits, ...params });
  const outcome: { result?: unknown } = {};
  const opening = dialog.open(options) as PromiseLike<unknown>;
  // The result stays unset while the dialog is open, so comparing outcome with an empty object
  // checks that it has not closed. Handling the rejection here also keeps it from being reported
  // as unhandled.
  opening.then(
    (result) => {
      outcome.result = result;
    },
    () => {
      outcome.result = 'rejected';
    },
  );
  // Rendering takes several rounds, so this settles repeatedly until a row or a placeholder is
  // there.
  await vi.waitFor(async () => {
    await kit.settle(0);
    expect(kit.boxes().find('.tavrin-ui-list__row, .tavrin-ui-content-placeholder').length).toBeGreaterThan(0);
  });
  // The rows are queried anew on each call, because searching and selecting change them.
  const rows = () => kit.boxes().find('.tavrin-ui-list__row');
  return {
    dialog,
    outcome,
    titles: () =>
      rows()
        .get()
        .map((row) => row.querySelector('.tavrin-ui-list__row__title')!.textContent!.trim())
        // the search field is also a row
        .filter(Boolean),
    // Clicks the first row that contains the text, and throws if there is none.
    click: (title: string) =>
      rows()
        .filter((_index, row) => row.textContent!.includes(title))[0]
        .click(),
  };
}

test('a single option is selected immediately in a dropdown, and with the button elsewhere; disabled ones cannot be selected', async () => {
  const toggleElement = document.body.appendChild(document.createElement('button'));
  const isOptionDisabled = ({ id }: { id: number }) => id === 1;
  const dropdown = await open('TavrinUiSelectDialog', { isOptionDisabled, groupBy: 'group' }, { mode: 'dropdown', toggleElement });
  // groups with integer keys are sorted
  expect(dropdown.titles()).toEqual(['Joanna', 'Apple', 'Plum']);
  expect(kit.boxes().find('input')).toHaveLength(0);
  // Plum has id 1 and is disabled, so the dropdown must stay open without a result.
  dropdown.click('Plum');
  await kit.settle();
  expect(dropdown.outcome).toEqual({});
  dropdown.click('Apple');
  await vi.waitFor(() => expect(dropdown.outcome.result).toBe(fruits[1]));
  await kit.closed();
  toggleElement.remove();

  // This opens without a mode, so choosing a row must not close it; the result arrives only after
  // submit.
  const modal = await open('TavrinUiSelectDialog', { nullable: true, initialOption: fruits[0] });
  modal.click('NO_SELECTION');
  await kit.settle();
  expect(modal.outcome).toEqual({});
  modal.dialog.submit();
  await vi.waitFor(() => expect(modal.outcome.result).toBe(null));
  await kit.closed();

  // Nothing is selected and null is not allowed, so submitting rejects.
  const empty = await open('TavrinUiSelectDialog', {});
  empty.dialog.submit();
  await vi.waitFor(() => expect(empty.outcome.result).toBe('rejected'));
});

test('long lists can be searched; creating an option selects it', async () => {
  const made = { id: 99, name: 'Quince' };
  // Eight options bring up the search field, which the three in the first test do not.
  const many = [...fruits, ...[4, 5, 6, 7, 8].map((id) => ({ id, name: `Fruit ${id}`, group: 0 }))];
  const { titles, click, outcome } = await open('TavrinUiSelectDialog', { options: many, createOption: () => Promise.resolve(made) });
  const input = kit.boxes().find('input')[0] as HTMLInputElement;
  input.value = 'ANNA';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  await vi.waitFor(async () => {
    await kit.settle(0);
    // The search ignores case and finds text inside a word. The row for creating an option stays
    // although it does not match.
    expect(titles()).toEqual(['Joanna', 'BUTTONS.CREATE']);
  });
  click('BUTTONS.CREATE');
  await vi.waitFor(() => expect(outcome.result).toBe(made));
});

test('several options: the last one cannot be deselected unless this is allowed, and a click outside confirms', async () => {
  const { click, outcome } = await open('TavrinUiMultiSelectDialog', { initialOptions: [fruits[0]] });
  // Plum is the only selected option, so this click must not remove it. Apple is then added after
  // it.
  click('Plum');
  click('Apple');
  await kit.settle();
  const { controller } = kit.service.openDialogContainers$.getValue()[0];
  controller.cancelDialog(controller.allDialogs$.getValue()[0], 'click outside');
  await vi.waitFor(() => expect(outcome.result).toEqual([fruits[0], fruits[1]]));
});
