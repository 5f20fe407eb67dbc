import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { CurrentUser, UserSettings } from '../../shared/records';
import { getLocalizedUserSettings } from '../../shared/utils/regionalSettings';
import type { AuthenticationService } from '../contracts';

interface Options {
  currentUser$: ReadOnlyObservableValue<CurrentUser | null>;
  isGuest(): boolean;
  triggerChange(): void;
}

/**
 * Returns the user's settings, with the edition's defaults for missing ones. A visitor's settings are kept until the browser tab is
 * closed.
 */
export function makeUserSettings($injector: Injector, { currentUser$, isGuest, triggerChange }: Options) {
  const $rootScope = $injector.get('$rootScope');
  const getSelectedLanguage = $injector.get('getSelectedLanguage');
  const TavrinStore = $injector.get('TavrinStore');
  const utils = $injector.get('utils');

  const guestSettings$ = $rootScope.PersistedObservableValue<Partial<UserSettings>>({
    key: 'tavrin-guest-user-settings',
    value: {},
    storage: $injector.get('SessionStorageService'),
  });
  const language$ = ObservableValue(getSelectedLanguage()?.key);
  $rootScope.$on('$translateChangeSuccess', () => language$.setValue(getSelectedLanguage()?.key));

  /**
   * Settings that are being sent to the data SDK. Later changes must be based on them, because screens often change a single property
   * of a setting. Those that wait for the server's response are not shown before.
   */
  const sent$ = ObservableValue<readonly Partial<UserSettings>[]>([]);

  const userSettings$: ReadOnlyObservableValue<UserSettings> = computed(
    $rootScope,
    [currentUser$, guestSettings$, language$, sent$],
    (user, guestSettings, language, sent) =>
      utils.getUserSettingsForAppWithDefaults({
        // copied, because the defaults are added in place
        userSettings: user
          ? Object.assign({}, user.settings, ...sent)
          : { ...(language ? getLocalizedUserSettings(language, navigator.languages) : {}), ...guestSettings },
      }),
  );

  return {
    userSettings$,
    getUserSettings: () => userSettings$.getValue(),
    updateUserSettings(settings, options) {
      if (!isGuest()) {
        if (!options?.waitForServerResponse) sent$.setValue([...sent$.getValue(), settings]);
        return TavrinStore.dispatch(TavrinStore.currentUser().updateSettings(settings), { addToUndoStack: false, ...options }).finally(() =>
          sent$.setValue(sent$.getValue().filter((other) => other !== settings)),
        );
      }
      guestSettings$.setValue({ ...guestSettings$.getValue(), ...settings });
      triggerChange();
      return $injector.get('$q').resolve(null);
    },
  } satisfies Partial<AuthenticationService>;
}
