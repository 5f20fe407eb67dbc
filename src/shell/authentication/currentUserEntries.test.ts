/*
 * Tests the navigation bar's current-user component by drawing it against stubbed services. The
 * setup function returns the observables and callbacks behind those stubs, so a test changes one
 * of them and then reads the text below the name again. The steps of the first test build on each
 * other, because state set earlier stays in force until it is reset.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import './currentUserEntries';

function setUp(user: object | null) {
  const openProfileDialog = vi.fn();
  const connection = { onLine: true, status: 200 };
  // Does nothing until the component subscribes while being drawn; then it holds the component's
  // own callback.
  let tell: (current: typeof connection) => void = () => {};
  const showSyncStatus$ = ObservableValue(false);
  const selectedOrganization$ = ObservableValue<{ name: string } | null>({ name: 'Harbour Museum' });
  const dateLocale$ = ObservableValue('en 1');
  const injector = testInjector({
    provide: {
      appConfig: { get: () => true },
      AuthenticationService: {
        currentUser$: ObservableValue(user),
        getFullname: () => 'Ada Lovelace',
        getInitials: () => 'AL',
        isAuthenticated: () => user !== null,
        openProfileDialog,
      },
      SelectedOrganizationService: { selectedOrganization$, isLoading$: ObservableValue(false) },
      SynchronizationService: { showSyncStatus$ },
      TavrinLanguageService: { isReady$: ObservableValue(true), dateLocale$ },
      TavrinStore: {
        getConnection: () => connection,
        onConnectionChanged(callback: typeof tell) {
          tell = callback;
          return () => {};
        },
      },
      tavrinIsOnMobile: false,
      utils: { stringifyConnection: ({ status }: { status: number }) => (status === 200 ? '' : `offline ${status}`) },
    },
  });
  const page = draw(injector, '<div><tavrin-navigation-bar-current-user></tavrin-navigation-bar-current-user></div>');
  // The digest has to come first, since a changed observable reaches the DOM only when the
  // bindings are updated.
  const text = () => {
    page.digest();
    return page.element.find('.tavrin-navigation-bar-current-user__text').text();
  };
  // Mutates the one object that getConnection returned and passes it on again, so the component
  // must react although the reference is unchanged. With -1, onLine becomes false and the text
  // becomes "offline -1".
  const connect = (status: number) => tell(Object.assign(connection, { onLine: status === 200, status }));
  function translate(translated: string) {
    vi.spyOn(injector.get('$translate'), 'instant').mockReturnValue(translated);
    // The mock alone notifies nobody; the new locale value is what makes the component compute its
    // text again.
    dateLocale$.setValue('de 1');
  }
  return { page, text, connect, showSyncStatus$, selectedOrganization$, openProfileDialog, translate };
}

test('the line below the name shows the connection first, then long-running work, then the current place', () => {
  const { page, text, connect, showSyncStatus$, selectedOrganization$, openProfileDialog, translate } = setUp({ id: 1 });
  expect(page.element.find('button').text()).toContain('Ada Lovelace');
  expect(text()).toBe('Harbour Museum');
  showSyncStatus$.setValue(true);
  expect(text()).toBe('SYNCHRONIZING');
  // The sync status is still true here, which proves that a lost connection takes precedence over
  // it.
  connect(-1);
  expect(text()).toBe('offline -1');
  connect(200);
  showSyncStatus$.setValue(false);
  selectedOrganization$.setValue(null);
  expect(text()).toBe('ALL_ORGANIZATIONS');
  translate('Alle Organisationen');
  expect(text()).toBe('Alle Organisationen');
  // The click handler is on the surrounding div, so this also relies on the event bubbling up from
  // the button.
  page.element.find('button').trigger('click');
  expect(openProfileDialog).toHaveBeenCalledTimes(1);
  page.release();
});

test('a visitor is a guest without a profile', () => {
  const { page, openProfileDialog } = setUp(null);
  expect(page.element.find('button').text()).toContain('ORGANIZATION_GUEST');
  page.element.find('button').trigger('click');
  expect(openProfileDialog).not.toHaveBeenCalled();
  page.release();
});
