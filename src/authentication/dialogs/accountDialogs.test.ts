import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './oAuthClientCredentialsDialog.dialogs';
import './userInstalledAppsDialog.dialogs';

afterEach(() => document.body.replaceChildren());

test('the dialog with a secret that is shown only once closes only with its button', async () => {
  const kit = lazyDialogKit();
  const dialog = kit.get('OAuthClientCredentialsDialog')({ clientId: 'abc', clientSecret: 'hidden' });
  const outcome = kit.follow(dialog.open());
  await kit.until(() => expect([...kit.box().find('input')].map(({ value }: any) => value)).toEqual(['abc', 'hidden']));
  kit.press('Escape', 27);
  dialog.cancel(kit.get('TavrinControlsShared').reasonsToCloseDialog.stateChange);
  await kit.settle();
  expect(outcome).toEqual({});
  kit.click('.tavrin-button-primary');
  await kit.until(() => expect(outcome).toHaveProperty('result'));
});

test('the current edition comes first and has no button; the others keep their order', async () => {
  const openApp = vi.fn();
  const instance = (appType: string, day: number) => ({ uuid: appType, appType, created_at: `2026-01-0${day}T10:00:00.000Z` });
  const currentUser$ = ObservableValue({ appInstances: [instance('quillory', 3), instance('fendra', 2), instance('pemmo', 1)] });
  const kit = lazyDialogKit({
    AuthenticationService: { currentUser$, getUserSettings: () => ({}) },
    SharedAppLogic: { getAppIconClassNames: () => '', getAppShortName: (type: string) => type },
    TavrinUrlService: { openApp },
    globals: { isMobileApp: false, appType: 'fendra' },
  });
  kit.follow(kit.get('UserInstalledAppsDialog')().open());
  await kit.until(() => expect(kit.texts('.tavrin-ui-list__row__title')).toEqual(['fendra', 'pemmo', 'quillory']));
  expect(kit.box().find('.tavrin-ui-list__row button').length).toBe(2);
  kit.click('.tavrin-ui-list__row button');
  expect(openApp.mock.calls[0]?.[0].type).toBe('pemmo');
});
