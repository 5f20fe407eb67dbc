import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, testInjector } from '../../../framework/testing';
import { CODES } from '../../../shared/records';
import { kitInjector } from '../../../ui/testing/kit';
import { makeDefaultFlags } from '../flags';
import { configureFendra, installFendra } from './configuration';
import '../../../binding/testing/all';
import '../../../ui/dialogs/dialogToggle';
import '../../../ui/testing/allWidgets';
import '../editions/index';
import './index';

test('the general edition has its own layout, and all views except the outline', () => {
  // The provider below writes into these default flags and keeps the component transforms by name,
  // so that the test can invoke them later. Values set in a context are dropped.
  const flags: any = makeDefaultFlags();
  const components = new Map<string, any>();
  configureFendra({
    assign: (values) => Object.assign(flags, values),
    set: () => {},
    setInContext: () => {},
    transformComponent: (name, transform) => void components.set(name, transform),
  });
  const { OUTLINE, KANBAN } = CODES.viewTypes;
  // KANBAN stands for the types that are not excluded, OUTLINE is the one exception.
  expect([OUTLINE, KANBAN].map(flags.isListViewTypeSupported)).toEqual([false, true]);

  // The stub returns this same object on every call, so changing it below acts like the user
  // switching off the add-on.
  const isEnabled = { enabled: true };
  const injector = testInjector({ modules: ['kelbro.utils'], provide: { TavrinAddonService: { getUserAddon: () => isEnabled } } });
  // Invokes the stored transform anew each time, which lets the second call for the tags control
  // see the changed add-on.
  const draws = (name: string) => injector.invoke(components.get(name));
  expect(draws('tavrin-navigation-sidebar')).toBe('tavrin-fendra-navigation-sidebar');
  expect(draws('tavrin-user-tags-control')).toBe('tavrin-user-tags-control');
  isEnabled.enabled = false;
  expect(draws('tavrin-user-tags-control')).toBeNull();
});

// The list returned by the setup decides about the tour: { id: 5 } is passed on as { list: { id: 5
// } }, while undefined leaves the record of tours empty. The result is null in both cases.
test.each([
  ['a first list is explained', { id: 5 }, [{ list: { id: 5 } }]],
  ['without one nothing follows', undefined, []],
])('first steps: %s', async (_name, list, explained) => {
  const flows: object[] = [];
  const FendraPreAppSetupService = { startPreAppSetup: async () => list };
  const tavrinLazyLoad = { load: async () => ({ FendraPreAppSetupService, FendraOnboardingFlow: (flow: object) => flows.push(flow) }) };
  // Invoking the injectable only yields the function that installs, which is called in the next
  // line.
  const install = testInjector({ modules: ['kelbro.utils'], provide: { tavrinLazyLoad } }).invoke(installFendra as any) as () => unknown;
  expect(await install()).toBeNull();
  expect(flows).toEqual(explained);
});

/** Renders the sidebar. `dockMode` says whether the navigation is docked there. */
function drawSidebar({ dockMode = 'none', isVisible = false } = {}) {
  // These two observables are returned to the tests, which use them to read the navigation's
  // visibility and to sign the user out.
  const isNavigationDialogVisible$ = ObservableValue(isVisible);
  const isAuthenticated$ = ObservableValue(true);
  const updateDockSettings = vi.fn();
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.utils', 'tavrin.apps'],
    provide: {
      AuthenticationService: {
        isAuthenticated$,
        currentUser$: ObservableValue({}),
        userSettings$: ObservableValue({ userCalendarSettings: {} }),
      },
      GlobalSearchService: { isDialogOpen$: ObservableValue(false) },
      NavigationBarParameterService: {
        isNavigationDialogVisible$,
        workspace$: ObservableValue(null),
        list$: ObservableValue(null),
        view$: ObservableValue({ type: CODES.viewTypes.USER_CALENDAR }),
      },
      NavigationDialog: () => {},
      TavrinUrlService: { getStaticPath: () => '' },
      TavrinOrganizationService: { organizationOfCurrentUser$: ObservableValue(null) },
      appConfig: { get: (key: string) => key === 'navigationUserViews' && [], getInContext: () => null },
      globals: { appType: 'fendra' },
      TavrinLanguageService: { isReady$: ObservableValue(true) },
      TavrinUiDialogService: {
        dockModes: { none: 'none', outerLeft: 'outerLeft' },
        // The dock mode stays fixed, even after updateDockSettings, which is a mere spy here.
        // Tests therefore check its calls and not a changed mode.
        getDockSettingsForKey: () => ({ dockMode }),
        // Reports the state once, immediately, and never again. The returned function has nothing
        // to unsubscribe but is needed because the sidebar registers it for the end of its scope.
        streamIsDockedAndOpenForKey: (_key: string, callback: (isDocked: boolean) => void) => {
          callback(dockMode !== 'none' && isVisible);
          return () => {};
        },
        updateDockSettings,
      },
      tavrinIsInsideAnIframe: false,
      tavrinIsOnMobile: false,
      tavrinLazyLoad: { makeDialog: () => () => {} },
    },
  });
  const page = draw(injector, '<div><tavrin-fendra-navigation-sidebar></tavrin-fendra-navigation-sidebar></div>');
  return { ...page, injector, isNavigationDialogVisible$, isAuthenticated$, updateDockSettings };
}

test('the sidebar is shown to signed-in users, with the views that they have enabled', () => {
  const { element, digest, isAuthenticated$, release } = drawSidebar();
  // Finds the links again on each call and tells for each whether it is marked as the current
  // view.
  const views = () =>
    element
      .find('[ui-state]')
      .get()
      .map((link) => link.className.includes('--active'));
  // The stubbed settings contain only userCalendarSettings and the edition has no navigation
  // views, so a single link is expected. It is active because view$ has the type USER_CALENDAR.
  expect(views()).toEqual([true]);
  isAuthenticated$.setValue(false);
  // The page follows the changed observable only after a digest.
  digest();
  expect(element.find('nav')).toHaveLength(0);
  release();
});

// The navigation stays open only if it was both visible and docked at outerLeft when the drag
// began. Either condition alone is not enough, as the first and the third row show.
test.each([
  ['hidden before', { dockMode: 'outerLeft', isVisible: false }, false],
  ['docked and open before', { dockMode: 'outerLeft', isVisible: true }, true],
  ['open without being docked', { dockMode: 'none', isVisible: true }, false],
])('dragging an entry shows the lists: %s, the navigation is visible afterwards: %s', async (_name, options, expected) => {
  const { injector, isNavigationDialogVisible$, release } = drawSidebar(options);
  const $rootScope = injector.get('$rootScope');
  $rootScope.$emit('tavrin-move-entry-to-list:drag');
  expect(isNavigationDialogVisible$.getValue()).toBe(true);
  $rootScope.$emit('tavrin-move-entry-to-list:dragend');
  // Dropping does not hide the navigation at once, because the sidebar waits 300 ms so that users
  // can see the result.
  expect(isNavigationDialogVisible$.getValue()).toBe(true);
  // If the navigation should stay open, the check below would succeed immediately and prove
  // nothing. Waiting 400 ms exceeds the sidebar's delay of 300 ms, so an unwanted hiding would be
  // noticed.
  if (expected) await new Promise((resolve) => setTimeout(resolve, 400));
  await vi.waitFor(() => expect(isNavigationDialogVisible$.getValue()).toBe(expected));
  release();
});

test('clicking the empty part of the sidebar hides or shows the navigation permanently', () => {
  const { element, isNavigationDialogVisible$, updateDockSettings, release } = drawSidebar({ dockMode: 'outerLeft', isVisible: true });
  const space = element.find('.tavrin-navigation-sidebar__space');
  space.trigger('click');
  expect(isNavigationDialogVisible$.getValue()).toBe(false);
  // Hiding also sets the dock mode to none, which is what makes it permanent.
  expect(updateDockSettings).toHaveBeenCalledExactlyOnceWith({ key: 'navigationPanel', dockMode: 'none' });
  space.trigger('click');
  expect(isNavigationDialogVisible$.getValue()).toBe(true);
  // Still one call in total: showing the navigation again does not change the dock settings.
  expect(updateDockSettings).toHaveBeenCalledOnce();
  release();
});

test('each row of the settings opens its page; help is available on phones, and other editions have an archive', () => {
  const opened: string[] = [];
  // Records the name when a dialog is made. The promise never settles, so no dialog is actually
  // displayed and only the request counts.
  const dialog = (name: string) => () => {
    opened.push(name);
    return new Promise(() => {});
  };
  const drawSettings = (isOnPhone: boolean, appType = 'fendra') => {
    const provide = {
      SharedAppLogic: { getCurrentAppShortName: () => 'Fendra', getCurrentAppIconClassNames: () => '' },
      globals: { appType },
      TavrinProfileTabs: { appSettings: { id: 'app-settings' } },
      TavrinUiDialogService: {
        modes: {},
        dockSettings$: ObservableValue({}),
        isThereEnoughSpaceForMasterAndDetails: () => true,
      },
      appConfig: { getInContext: dialog },
      mobileAppIsPaused$: ObservableValue(false),
      tavrinIsOnMobilePhone: isOnPhone,
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => dialog(name) },
    };
    const injector = kitInjector(provide, ['tavrin.apps']);
    // Matches the id of TavrinProfileTabs.appSettings above, so the general settings are the row
    // that is open at first.
    const tab = `initial-tab-id="'app-settings'" dialog-container-key="'key'"`;
    return draw(injector, `<tavrin-ui-list><tavrin-fendra-app-settings ${tab}></tavrin-fendra-app-settings></tavrin-ui-list>`);
  };
  const pages = [drawSettings(false), drawSettings(true), drawSettings(false, 'pemmo')];
  // Six rows on a computer, seven on a phone because of the help, and for pemmo just the theme and
  // the archive.
  expect(pages.map(({ element }) => element.find('.tavrin-ui-list__row').length)).toEqual([6, 7, 2]);
  expect(pages[2].element.text()).toContain('GLOBAL_SEARCH.ARCHIVE');
  // One request for each of the two pages of the general edition. The page for pemmo has no row
  // that is open at first, so it adds none.
  expect(opened).toEqual(['FendraGeneralAppSettingsDialog', 'FendraGeneralAppSettingsDialog']);
  for (const page of pages) page.release();
});
