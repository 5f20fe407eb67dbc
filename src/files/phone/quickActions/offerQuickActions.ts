/*
 * Builds the list of supported actions, sets them through the iOS or the Android plugin, and runs
 * the one the user chooses. Both platforms report only an id, which is matched against the same
 * list, so the ids set and the ids received have to stay equal. An action chosen by a guest waits
 * for the sign-in.
 */
import { compact } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
import type { TextId } from '../../../shared/textIds';
import { getPhoneShell } from '../../../shell/contracts/phoneShell';

/**
 * Written as the key of the intent extra and later matched as a suffix, so both uses must share
 * this value.
 */
const intentKey = 'TAVRIN_SHORTCUT_ID';

interface QuickAction {
  id: string;
  icon: string;
  title: TextId;
  run(): unknown;
}

function getOfferedActions($injector: Injector): QuickAction[] {
  const shortcuts = $injector.get('GlobalShortcutsService');
  // An unsupported shortcut evaluates to a falsy value, which compact removes.
  return compact([
    shortcuts.isAddEntrySupported() && {
      id: 'GLOBAL_ADD_ENTRIES',
      icon: 'Add',
      title: 'SHORTCUTS.GLOBAL_ADD_ENTRIES.ADD_ENTRY',
      run: () => shortcuts.openAddEntryDialog(),
    },
    shortcuts.isSearchSupported() && {
      id: 'GLOBAL_SEARCH',
      icon: 'Search',
      title: 'SHORTCUTS.GLOBAL_SEARCH.SEARCH_ENTRIES',
      run: () => shortcuts.openSearchDialog(),
    },
  ]);
}

/** Offers quick actions at the app's icon on the home screen: adding an entry, and searching. */
export async function offerQuickActions($injector: Injector) {
  const actions = getOfferedActions($injector);
  if (actions.length === 0) return;
  const phone = $injector.get('TavrinMobileService');
  const quickActions = phone.isIOS() ? getPhoneShell().quickActions : undefined;
  const shortcuts = phone.isAndroid() ? getPhoneShell().shortcuts : undefined;
  // On other platforms, or without the plugin, both constants are undefined and the optional call
  // ends the setup here.
  if (!(await (quickActions ?? shortcuts)?.isSupported())) return;
  // The instant lookup does not wait for translations, so titles taken earlier could be
  // untranslated.
  await $injector.get('TavrinLanguageService').isReady();
  const translate = (id: TextId) => $injector.get('$translate').instant(id);

  function runOnceSignedIn(id: unknown) {
    const action = actions.find((offered) => offered.id === id);
    if (!action) return;
    const AuthenticationService = $injector.get('AuthenticationService');
    if (!AuthenticationService.isGuest()) return action.run();
    const unsubscribe = AuthenticationService.onChange(() => {
      if (AuthenticationService.isGuest()) return;
      // Unsubscribing before the run keeps later authentication changes from repeating the action.
      unsubscribe();
      action.run();
    });
  }

  if (quickActions) {
    quickActions.onChosen(({ type }) => runOnceSignedIn(type));
    await quickActions.set(actions.map(({ id, title, icon }) => ({ type: id, title: translate(title), iconType: icon })));
    return;
  }
  // An intent without the key gives an undefined id, which matches no action and is ignored.
  $injector.get('TavrinMobileIntentService').registerListener((intent) => {
    // Android adds the app's package name before the key.
    runOnceSignedIn(Object.entries(intent?.extras ?? {}).find(([key]) => key.endsWith(intentKey))?.[1]);
  });
  // The icon name is derived from the shared one, so 'Search' becomes 'ic_shortcut_search'.
  await shortcuts?.set(
    actions.map(({ id, title, icon }) => ({
      id,
      shortLabel: translate(title),
      icon: `ic_shortcut_${icon.toLowerCase()}`,
      intent: { extras: { [intentKey]: id } },
    })),
  );
}
