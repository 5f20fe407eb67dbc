/*
 * Draws two components with fake services and checks what a click on their rows leads to. The
 * first test clears the entry, list and workspace one after the other and reads which link is
 * opened each time. The second lets the transfer dialog fail and then succeed, and records the
 * order in which dialogs open.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw } from '../../../framework/testing';
import { apps } from '../../../shared/editions';
import { kitInjector } from '../../../ui/testing/kit';
import '../../../ui/testing/allWidgets';
import './generalAppSettingSection.dialogs';
import './later';

test('opens the displayed resource in another edition by its URL', () => {
  const openInApp = vi.fn();
  // `JSON.stringify` leaves out undefined properties, so `absolute` disappears and the parsed link
  // contains only the ids that were passed.
  const getHref = (target: object) => JSON.stringify({ ...target, absolute: undefined });
  const provide = {
    AuthenticationService: { currentUser$: ObservableValue({}) },
    SharedAppLogic: { getAppShortName: (type: string) => type },
    TavrinUrlService: { openInApp, getAppIconPath: () => '', getEntryHref: getHref, getListHref: getHref, getWorkspaceHref: getHref },
    // The entry plays no part here, so a row exists as long as there is a list or a workspace.
    getOpenInAppOptions: ({ list, workspace }: any) => (list || workspace ? [apps.pemmo] : []),
  };
  const injector = kitInjector(provide, ['tavrin.apps']);
  const values = {
    entry$: ObservableValue<any>({ shortId: 'ent' }),
    list$: ObservableValue<any>({ shortId: 'lst' }),
    workspace$: ObservableValue<any>({ shortId: 'wsp' }),
  };
  const page = draw(
    injector,
    `<tavrin-ui-list><tavrin-ui-list-section>
      <tavrin-open-in-app-rows list-entry="entry$" list="list$" workspace="workspace$"></tavrin-open-in-app-rows>
    </tavrin-ui-list-section></tavrin-ui-list>`,
    values,
  );
  // Clicks the row and decodes the link of the latest call, so it can be used again after each
  // change.
  const opened = () => {
    page.element.find('.tavrin-ui-list__row').trigger('click');
    return JSON.parse(openInApp.mock.lastCall![0]);
  };
  expect(opened()).toEqual({ listShortId: 'lst', entryAllId: 'ent' });
  values.entry$.setValue(null);
  // No digest is needed after clearing the entry, because the link is put together from the
  // current values at the time of the click.
  expect(opened()).toEqual({ listShortId: 'lst' });
  values.list$.setValue(null);
  page.digest();
  expect(opened()).toEqual({ workspaceShortId: 'wsp' });
  values.workspace$.setValue(null);
  page.digest();
  // With neither list nor workspace the options are empty, and so there is no row left to click.
  expect(page.element.find('.tavrin-ui-list__row')).toHaveLength(0);
  page.release();
});

test("an edition can be removed only after the user's resources were transferred", async () => {
  const steps: string[] = [];
  let transfer: Promise<unknown> = Promise.reject(new Error('closed'));
  // Imitates a dialog factory: calling it gives a promise of an object with `open`. The result is
  // a function so that `transfer` is read on opening, which lets the test replace the promise
  // between two clicks.
  const dialog = (name: string, result: () => Promise<unknown>) => async () => ({
    open() {
      steps.push(name);
      return result();
    },
  });
  const currentUser$ = ObservableValue({ appInstances: [{}] });
  const provide = {
    AuthenticationService: { currentUser$ },
    SharedAppLogic: { getCurrentAppName: () => 'Tavrin Pemmo' },
    TavrinDesktopService: { isDesktopApp: () => false },
    TavrinMobileService: { hasAppVersion: () => true, getAppVersion: () => '4.5.6' },
    TavrinUrlService: {
      marketingPageIds: { privacyPolicy: 'privacy' },
      getAbsoluteMarketingPath: (id: string) => `https://a.example/${id}`,
    },
    appConfig: { getInContext: () => dialog('transfer', () => transfer) },
    globals: { version: '1.2.3' },
    tavrinLazyLoad: { makeDialog: (_module: string, name: string) => dialog(name, async () => null) },
  };
  const injector = kitInjector(provide, ['tavrin.dialogs' as any]);
  const page = draw(injector, '<tavrin-ui-list><tavrin-general-app-setting-section></tavrin-general-app-setting-section></tavrin-ui-list>');
  const rows = () => page.element.find('.tavrin-ui-list__row');
  expect(page.element.text()).toContain('1.2.3');
  expect(page.element.text()).toContain('4.5.6');
  expect(rows().filter('a').first().attr('href')).toBe('https://a.example/privacy');
  // The count is taken while the user has a single edition, for which `canUninstall$` is false.
  expect(rows()).toHaveLength(4);

  // A second instance makes `canUninstall$` true, and the last row is then the one that
  // uninstalls.
  currentUser$.setValue({ appInstances: [{}, {}] });
  page.digest();
  rows().last().trigger('click');
  // The rejected transfer ends the process, so `UninstallAppDialog` must not be among the steps.
  await vi.waitFor(() => expect(steps).toEqual(['transfer']));
  transfer = Promise.resolve();
  rows().last().trigger('click');
  // The second click starts again with the transfer, and only its success leads on to the
  // uninstall dialog.
  await vi.waitFor(() => expect(steps).toEqual(['transfer', 'transfer', 'UninstallAppDialog']));
  page.release();
});
