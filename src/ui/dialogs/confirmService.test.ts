import { afterEach, expect, test } from 'vitest';
import { dialogKit } from '../testing/dialogs';
import '../widgets';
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

test('Enter on Cancel cancels; elsewhere it answers the question', async () => {
  const { confirm, follow, settle, boxes, press } = start();
  const first = follow(confirm.confirmDelete({ title: 'Delete “Wall texts”?' }));
  await settle();
  expect(boxes().attr('role')).toBe('alertdialog');
  expect(boxes().attr('aria-label')).toBe('Delete “Wall texts”?');
  const cancel = boxes().find('button:contains("Cancel")')[0];
  cancel.focus();
  // the browser clicks the button by itself unless the key's default is prevented
  expect(press('Enter', 13, cancel)).toBe(true);
  await settle();
  expect(first).toEqual({});
  cancel.click();
  await settle(500);
  expect(first).toEqual({ reason: 'cancel button clicked' });

  const second = follow(confirm.prompt({ title: 'Name', inputValue: 'Autumn' }));
  await settle();
  const field = boxes().find('input').val('Winter').trigger('input')[0];
  press('Enter', 13, field);
  await settle(500);
  expect(second).toEqual({ result: 'Winter' });
});

test('a question survives clicks outside and changes of the screen, and Escape says no', async () => {
  const { confirm, follow, settle, boxes, press, injector } = start();
  const outcome = follow(confirm.confirmAsBoolean({ title: 'Really?' }));
  await settle();
  injector.get('$rootScope').$emit('$stateChangeStart', {}, {}, {}, {});
  await settle();
  expect(outcome).toEqual({});
  expect(boxes().length).toBe(1);
  press('Escape', 27);
  await settle(500);
  expect(outcome).toEqual({ result: false });
});

test.each([
  ['123456789012345678', '123456', 'column'],
  ['12345678901234', '123456', 'row'],
])('buttons with the texts %s and %s stand in a %s', async (okButtonText, cancelButtonText, direction) => {
  const { confirm, settle, boxes } = start();
  confirm.confirm({ okButtonText, cancelButtonText }).catch(() => {});
  await settle();
  expect(boxes().find(`.tavrin-ui-confirm-dialog__footer--${direction}`).length).toBe(1);
});

test('the spinner shows only while slow work runs, and its Cancel gives up waiting', async () => {
  const { confirm, follow, settle, boxes } = start();
  const after = <Value>(milliseconds: number, value: Value) =>
    new Promise<Value>((resolve) => setTimeout(() => resolve(value), milliseconds));

  const quick = follow(confirm.cancelableSpinner({ promise: after(20, 'quick'), minTime: 100 }));
  await settle(150);
  expect(boxes().length).toBe(0);
  expect(quick).toEqual({ result: 'quick' });

  const slow = follow(confirm.cancelableSpinner({ promise: after(200, 'slow'), minTime: 50 }));
  await settle(100);
  expect(boxes().find('.tvi-spinner').length).toBe(1);
  await settle(600);
  expect(slow).toEqual({ result: 'slow' });
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);

  const given = follow(confirm.cancelableSpinner({ promise: after(2000, 'late') }));
  await settle(50);
  boxes().find('button')[0].click();
  await settle(50);
  expect(given.reason).toEqual(new Error('cancel button clicked'));
});
