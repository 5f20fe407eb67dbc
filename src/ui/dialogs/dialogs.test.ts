import { afterEach, expect, test } from 'vitest';
import { inject } from '../../framework/injectables';
import { dialogKit } from '../testing/dialogs';
import '../widgets';
import '../shortcuts';
import './index';

afterEach(() => {
  document.body.replaceChildren();
});

test('a modal dialog shows, is submitted with its controls and gives the result of its handler', async () => {
  const { open, settle, boxes } = dialogKit();
  const { outcome } = open({
    title: 'New workspace',
    resolve: { answer: () => 42 },
    controller: inject(['$dialog', 'answer' as '$log'], ($dialog, answer) =>
      $dialog.setCloseHandler(({ isSubmit, resolve }) => isSubmit && resolve(answer)),
    ),
  });
  await settle();
  expect(boxes().text()).toContain('New workspace');
  expect(boxes().attr('role')).toBe('dialog');
  boxes().find('.tavrin-ui-dialog__header__left button').trigger('click');
  await settle();
  expect(outcome).toEqual({});
  boxes().find('.tavrin-button-primary').trigger('click');
  await settle(600);
  expect(outcome).toEqual({ result: 42 });
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);
});
