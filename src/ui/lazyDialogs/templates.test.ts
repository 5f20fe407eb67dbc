import { afterEach, expect, test, vi } from 'vitest';
import '/templates/lazy-modules/tavrin.dialogs/entry-restriction-control.html';
import '/templates/lazy-modules/tavrin.dialogs/tavrin-list-webhooks-provider-dialog.html';
import '/templates/lazy-modules/tavrin.dialogs/tavrin-notification-settings-trigger-dialog.html';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyDialogKit } from '../testing/lazyDialogs';

afterEach(() => document.body.replaceChildren());

/** Renders a template with the values that its dialog would provide. */
async function show(templateUrl: string, values: object) {
  const kit = lazyDialogKit();
  const controller = inject(['$scope'], ($scope) => void Object.assign($scope, values));
  kit.follow(kit.service.createDialog({ templateUrl, controller }).open());
  await kit.until(() => expect(kit.rows().length).toBeGreaterThan(0));
  return kit;
}

test('webhooks can be deleted by their creators', async () => {
  const webhooks$ = ObservableValue([
    { uuid: 'a', url: 'https://example.com/a', created_by: 1 },
    { uuid: 'b', url: 'https://example.com/b', created_by: 2 },
  ]);
  const deleteWebhook = vi.fn();
  const kit = await show('/lazy-modules/tavrin.dialogs/tavrin-list-webhooks-provider-dialog', {
    webhooks$,
    webhooksUsersMap$: ObservableValue({ 1: { displayname: 'Ada' } }),
    getWebhookTitle: ({ uuid }: any) => `Webhook ${uuid}`,
    getWebhookCreatedBy: (user: any) => user?.displayname ?? 'somebody',
    canDeleteWebhook: (webhook: any) => webhook.created_by === 1,
    deleteWebhook,
  });
  expect(kit.rows()).toEqual(['Webhook a https://example.com/a Ada', 'Webhook b https://example.com/b somebody']);
  expect(kit.box().find('.tvi-delete').length).toBe(1);
  kit.click('button:has(.tvi-delete)');
  expect(deleteWebhook).toHaveBeenCalledWith(webhooks$.getValue()[0]);
});

test('each type of notification can be enabled separately', async () => {
  const isOn = Object.fromEntries(['toast', 'email'].map((id) => [id, ObservableValue(id === 'toast')]));
  const kit = await show('/lazy-modules/tavrin.dialogs/tavrin-notification-settings-trigger-dialog', {
    types: ['toast', 'email'].map((id) => ({ id, translateId: id, descriptionTranslateId: `about ${id}`, isOn$: isOn[id] })),
    toggleType: (id: string) => isOn[id].setValue(!isOn[id].getValue()),
  });
  const states = () => [...kit.box().find('.tavrin-ui-switch input')].map((input) => (input as HTMLInputElement).checked);
  // the two lines of a row are separate once the style sheet is loaded
  await kit.until(() => expect(kit.rows()).toEqual(['toast about toast', 'email about email']));
  expect(states()).toEqual([true, false]);
  kit.clickRow('email');
  await kit.until(() => expect(states()).toEqual([true, true]));
});

test('describes the restrictions of an access', async () => {
  const kit = await show('/lazy-modules/tavrin.dialogs/entry-restriction-control', {
    displayText$: ObservableValue('2 terms'),
    getFilterDialog: () => null,
  });
  expect(kit.rows()).toEqual(['FILTER 2 terms']);
});
