/*
 * Tests the organization dialog by running its controller and template without a real dialog
 * around them. The open helper supplies fake services, captures the options that the factory
 * passes to createDialog, and draws the template from the cache. The fake selection service keeps
 * its state in observables, so a click on a row can be followed through to the new selection. Each
 * test opens its own page, reads the titles and then chooses a row, which also releases the page.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import type { Organization } from '../../shared/records';
import type { DialogOptions } from '../../ui/contracts';
import '../../ui/testing/allWidgets';
import './organizationSelectionDialog.dialogs';

/**
 * Shared by all calls of open. The first one, 8, is also the initial selection there, so 3 is the
 * only other organization.
 */
const organizations$ = ObservableValue([8, 3].map((id) => ({ id, name: `Organization ${id}` }) as Organization));

function open({ isOnPhone = false } = {}) {
  const selectedOrganizationId$ = ObservableValue<number | null>(8);
  const selectedOrganization$ = ObservableValue<Organization | null>(organizations$.getValue()[0]);
  const go = vi.fn();
  const submit = vi.fn();
  // Filled by the fake createDialog, and so usable only after the factory below has been called.
  let options!: DialogOptions;
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.globals', 'kelbro.utils', 'tavrin.shortcut', 'tavrin.ui', 'tavrin.localization', 'tavrin.organizations'],
    provide: {
      $state: { go },
      SessionStorageService: {},
      tavrinIsOnMobile: false,
      tavrinIsOnTouchScreen: false,
      tavrinIsOnMobilePhone: isOnPhone,
      TavrinOrganizationService: { organizationSettingTabs: { users: 'users' }, canCurrentUserManageOrganization: async () => false },
      tavrinLazyLoad: { makeDialog: () => () => {} },
      TavrinUiDialogService: {
        createDialog(given: DialogOptions) {
          options = given;
        },
      },
      SelectedOrganizationService: {
        selectedOrganizationId$,
        selectedOrganization$,
        // The real contract is a function that writes into an observable and returns its own
        // cleanup. Here it reports that the permission is missing.
        setupOrganizationPermissions: () => (isPermitted$: Observable<boolean>) => {
          isPermitted$.setValue(false);
          return () => {};
        },
        getOrganizationInfos: (organization?: Organization) => (organization ? '1 member' : ''),
        // Keeps the id and the organization in step. For null no organization is found, so both
        // end up null.
        setSelectedOrganizationId(id: number | null) {
          selectedOrganizationId$.setValue(id);
          selectedOrganization$.setValue(organizations$.getValue().find((each) => each.id === id) ?? null);
        },
      },
    },
  });
  injector.get('OrganizationSelectionDialog')({ organizations$ });
  const $scope = injector.get('$rootScope').$new();
  // Invokes the controller on a scope of its own, with submit as the only thing the fake dialog
  // offers. This has to come before the drawing, because the template reads what the controller
  // exposes.
  injector.invoke(options.controller as any, null, { $scope, $dialog: { submit } });
  // The wrapping element matters because find searches descendants only and would miss rows at the
  // top level of the template.
  const page = draw(injector, `<div>${injector.get('$templateCache').get(options.templateUrl!)}</div>`, $scope);
  const titles = () =>
    page.element
      .find('.tavrin-ui-list__row__title')
      .get()
      .map(({ textContent }) => textContent?.trim());
  // Rows are counted from 0 in the order shown. The page is released right after the click, so
  // titles must be read before.
  const choose = (row: number) => {
    page.element.find('.tavrin-ui-list__row').get(row)?.click();
    page.digest();
    page.release();
  };
  return { titles, choose, go, submit, selectedOrganizationId$ };
}

test('selecting another organization closes the dialog and opens the home screen, except on a phone', () => {
  const desktop = open();
  expect(desktop.titles()).toEqual(['Organization 8', 'Organization 3', 'ALL_ORGANIZATIONS']);
  // Row 1 is Organization 3, which differs from the selected 8, so the id changes and the home
  // screen opens once.
  desktop.choose(1);
  expect(desktop.selectedOrganizationId$.getValue()).toBe(3);
  expect([desktop.go.mock.calls, desktop.submit.mock.calls.length]).toEqual([[['index']], 1]);

  const phone = open({ isOnPhone: true });
  // Row 2 is the entry for all organizations. It sets the selection to null and closes the dialog,
  // but does not navigate.
  phone.choose(2);
  expect(phone.selectedOrganizationId$.getValue()).toBeNull();
  expect([phone.go.mock.calls.length, phone.submit.mock.calls.length]).toEqual([0, 1]);
});
