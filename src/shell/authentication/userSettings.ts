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

/** The user's settings, merged over the edition's defaults. A visitor's settings last as long as the browser tab. */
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

  /** On their way to the data SDK. The next choice builds on them: many settings are records of which a screen changes one member. */
  const sent$ = ObservableValue<readonly Partial<UserSettings>[]>([]);

  const userSettings$: ReadOnlyObservableValue<UserSettings> = computed(
    $rootScope,
    [currentUser$, guestSettings$, language$, sent$],
    (user, guestSettings, language, sent) =>
      utils.getUserSettingsForAppWithDefaults({
        // a copy, since it is completed in place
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
        sent$.setValue([...sent$.getValue(), settings]);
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
