import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import '../account/profileIntegrationsDialog.dialogs';
import './oAuthClientCredentialsDialog.dialogs';
import './userInstalledAppsDialog.dialogs';

// Empties the page, so that the selectors of the next test cannot match elements left by this one.
afterEach(() => document.body.replaceChildren());

// Tries Escape and then a state change. The outcome must stay an empty object, which means that
// the dialog has neither resolved nor rejected. Only the primary button may add a `result`.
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

// The instances are passed in the order quillory (3rd), fendra (2nd), pemmo (1st). Fendra is
// running and moves to the top; the other two follow by creation date, so pemmo precedes quillory.
// Its row has no button, so the first button belongs to pemmo.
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

test('a connection that fails is reported, unless the user has closed its pop-up', async () => {
  const openTrelloPopup = vi.fn();
  const create = vi.fn((_toast: object) => ({ dismiss() {} }));
  const kit = lazyDialogKit({
    AuthenticationService: { currentUser$: ObservableValue({ tokens: {} }) },
    $state: { href: () => '' },
    tavrinIsOnMobile: false,
    TavrinStore: { getOAuthClientsWithAccessToSelf: async () => [] },
    TavrinUrlService: { getAbsoluteMarketingPath: () => '', marketingPageIds: {} },
    ToastService: { create },
    TrelloService: { openTrelloPopup },
  });
  kit.follow(kit.get('ProfileIntegrationsDialog')().open());
  await kit.until(() => expect(kit.texts('.tavrin-ui-list__row__title')).toContain('Trello'));
  const connect = async (error: Error) => {
    openTrelloPopup.mockRejectedValueOnce(error);
    kit.click('.tavrin-ui-list__row:first');
    await kit.settle();
  };
  // The flag `isPopupClosed` marks the failure as the user's own choice, so no toast may appear.
  await connect(Object.assign(new Error('Popup has been closed.'), { isPopupClosed: true }));
  expect(openTrelloPopup).toHaveBeenCalledOnce();
  expect(create).not.toHaveBeenCalled();
  await connect(new Error('No token sent from Trello!'));
  expect(create).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: 'error' }));
});
