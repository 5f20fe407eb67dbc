import { afterEach, expect, test } from 'vitest';
import { dialogKit } from '../testing/dialogs';
import '../testing/allWidgets';
import '../shortcuts';
import './index';

afterEach(() => document.body.replaceChildren());

const texts: Record<string, string> = { 'BUTTONS.DELETE': 'Delete', 'BUTTONS.CANCEL': 'Cancel', 'BUTTONS.OK': 'OK' };

function start() {
  const kit = dialogKit();
  kit.injector.get('$translate').instant = (id) => texts[id] ?? id;
  const follow = (promise: angular.IPromise<unknown>) => {
    const outcome: { result?: unknown; reason?: any } = {};
    promise.then(
      (result) => {
        outcome.result = result;
      },
      (reason) => {
        outcome.reason = reason;
      },
    );
    return outcome;
  };
  return { ...kit, follow, confirm: kit.injector.get('TavrinConfirmService') };
}

test('Enter on the Cancel button cancels; elsewhere it confirms', async () => {
  const { confirm, follow, settle, closed, boxes, press } = start();
  const first = follow(confirm.confirmDelete({ title: 'Delete “Wall texts”?', text: 'All 23.' }));
  await settle();
  expect(boxes().attr('role')).toBe('alertdialog');
  expect(boxes().attr('aria-label')).toBe('Delete “Wall texts”?');
  expect(document.getElementById(boxes().attr('aria-describedby')!)?.textContent).toBe('All 23.');
  const cancel = boxes().find('button:contains("Cancel")')[0];
  cancel.focus();
  // the browser also clicks the button unless the default action of the key is prevented
  expect(press('Enter', 13, cancel)).toBe(true);
  await settle();
  expect(first).toEqual({});
  cancel.click();
  await closed();
  expect(first).toEqual({ reason: 'cancel button clicked' });

  const second = follow(confirm.prompt({ title: 'Name', inputValue: 'Autumn' }));
  await settle();
  const field = boxes().find('input').val('Winter').trigger('input')[0];
  press('Enter', 13, field);
  await closed();
  expect(second).toEqual({ result: 'Winter' });
});

test('Enter answers a question only once it is visible', async () => {
  const { confirm, follow, settle, closed, boxes, press } = start();
  const answer = follow(confirm.confirm({ title: 'Archive 3 entries?' }));
  await settle();
  boxes().css({ transition: 'none', opacity: 0.9 });
  press('Enter', 13);
  await settle();
  expect(answer).toEqual({});
  boxes().css({ opacity: 1 });
  press('Enter', 13);
  await closed();
  expect(answer).toEqual({ result: true });
});

test('a confirmation stays open after clicks outside and navigation, and Escape cancels it', async () => {
  const { confirm, follow, settle, closed, boxes, press, injector } = start();
  const outcome = follow(confirm.confirmAsBoolean({ title: 'Really?' }));
  await settle();
  injector.get('$rootScope').$emit('$stateChangeStart', { name: 'list' }, {}, { name: 'index' }, {});
  await settle();
  expect(outcome).toEqual({});
  expect(boxes().length).toBe(1);
  press('Escape', 27);
  await closed();
  expect(outcome).toEqual({ result: false });

  const answer = follow(confirm.confirmAsBoolean({ title: 'Discard your text?', ignoresEscape: true }));
  await settle();
  press('Escape', 27);
  await settle();
  expect([answer, boxes().length]).toEqual([{}, 1]);
});

test.each([
  ['123456789012345678', '123456', 'column'],
  ['12345678901234', '123456', 'row'],
])('buttons with the texts %s and %s are placed in a %s', async (okButtonText, cancelButtonText, direction) => {
  const { confirm, settle, boxes } = start();
  confirm.confirm({ okButtonText, cancelButtonText }).catch(() => {});
  await settle();
  expect(boxes().find(`.tavrin-ui-confirm-dialog__footer--${direction}`).length).toBe(1);
});

test('the spinner is only shown for slow operations, and its Cancel button stops waiting', async () => {
  const { confirm, follow, settle, closed, boxes } = start();
  expect(follow(confirm.cancelableSpinner({ promise: Promise.resolve('quick'), minTime: 100 }))).toEqual({});
  await settle(200);
  expect(boxes().length).toBe(0);

  let finish = (_result: string) => {};
  const work = new Promise<string>((resolve) => {
    finish = resolve;
  });
  const slow = follow(confirm.cancelableSpinner({ promise: work, minTime: 20 }));
  await settle(50);
  expect(boxes().find('.tvi-spinner').length).toBe(1);
  finish('slow');
  await closed();
  expect(slow).toEqual({ result: 'slow' });
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);

  const given = follow(confirm.cancelableSpinner({ promise: new Promise(() => {}) }));
  await settle();
  boxes().find('button')[0].click();
  await settle();
  expect(given.reason).toEqual(new Error('cancel button clicked'));
});

test('the question whether to save names the dialog in which the user has typed', async () => {
  const { confirm, open, settle, boxes } = start();
  open({ title: 'Boiler', template: '<input id="notes">' });
  await settle();
  document.getElementById('notes')?.focus();
  void confirm.askToSave();
  await settle();
  expect(boxes().find('.tavrin-ui-confirm-dialog__text').text()).toMatch(/^Boiler: /);
});

test('the question before archiving a field opens at once, and names the forms that ask for it when they have loaded', async () => {
  const { confirm, injector, settle, boxes } = start();
  injector.get('$translate').instant = (id, values?: any) => values?.forms ?? id;
  const question = () => boxes().last().find('.tavrin-ui-confirm-dialog__text').text();
  let finish = (_forms: { name: string }[]) => {};
  void confirm.confirmDeprecateElement({ name: 'Menu' }, new Promise((resolve) => (finish = resolve)));
  await settle();
  expect(question()).toBe('CONFIRM_DELETION.DEPRECATE_ELEMENT.TEXT');
  finish([{ name: 'R&D <b>' }, { name: 'Feedback' }]);
  await settle();
  expect(question()).toBe('CONFIRM_DELETION.DEPRECATE_ELEMENT.TEXT R&D <b>, Feedback');
});
