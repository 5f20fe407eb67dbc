import { compact } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
import type { TextId } from '../../../shared/textIds';
import type { DesktopBridge, MenuEntry } from '../../../shell/contracts/desktopBridge';

const separator: MenuEntry = { type: 'separator' };
const role = (name: string): MenuEntry => ({ role: name });

/** Returns the entries that the application menu and the dock menu share, for the current user and language. */
function readMenuParts($injector: Injector) {
  const translate = (id: TextId, values?: object) => $injector.get('$translate').instant(id, values);
  // The desktop app calls these functions outside AngularJS.
  const inDigest = (run: () => unknown) => () => $injector.get('$rootScope').$evalAsync(() => void run());
  const entry = (id: TextId, run: () => unknown, accelerator?: string, values?: object): MenuEntry => ({
    label: translate(id, values),
    click: inDigest(run),
    ...(accelerator && { accelerator }),
  });
  const shortcuts = $injector.get('GlobalShortcutsService');
  const isSignedIn = !$injector.get('AuthenticationService').isGuest();
  const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList();

  return {
    translate,
    entry,
    isSignedIn,
    home: entry($injector.get('globals').appType === 'pemmo' ? 'INBOX' : 'NAVIGATION.HOME', () => $injector.get('$state').go('index')),
    addEntry: (accelerator?: string) =>
      shortcuts.isAddEntrySupported() && entry('LIST_ENTRIES.ADD_ENTRY', () => shortcuts.openAddEntryDialog(), accelerator, entryWords),
    search: shortcuts.isSearchSupported() && entry('GLOBAL_SEARCH.SEARCH', () => shortcuts.openSearchDialog(), 'CommandOrControl+F'),

    /** Returns one submenu per workspace. Null if the edition has no such menu, or if the workspaces fail to load. */
    async loadWorkspaces(): Promise<MenuEntry[] | null> {
      if (!isSignedIn || !$injector.get('appConfig').get('supportsDesktopWorkspaceListsMenu')) return null;
      try {
        return (await $injector.get('WorkspacesAndListsLiveCache').getWorkspacesWithLists()).map(({ name, lists }) => ({
          label: name,
          submenu: lists.map((list) => ({
            label: list.name,
            click: inDigest(() => $injector.get('TavrinUrlService').goToListState({ listShortId: list.shortId })),
          })),
        }));
      } catch (error) {
        console.error('Failed to load the lists for the menu:', error);
        return null;
      }
    },
  };
}

export async function buildApplicationMenu($injector: Injector, bridge: DesktopBridge): Promise<MenuEntry[]> {
  const { translate, entry, isSignedIn, home, addEntry, search, loadWorkspaces } = readMenuParts($injector);
  const urls = $injector.get('TavrinUrlService');
  const isMac = bridge.is?.macos === true;
  const menu = (id: TextId, entries: (MenuEntry | false)[]): MenuEntry => ({ label: translate(id), submenu: compact(entries) });
  const serverPage = (path: string) => () => bridge.openUrl?.(urls.getAbsolutePath(path));
  const marketingPage = (name: string) => () => bridge.openUrl?.(urls.getAbsoluteMarketingPath(urls.marketingPageIds[name]!));
  const openSettings = () =>
    $injector.get('AuthenticationService').openProfileDialog({ initialTab: $injector.get('TavrinProfileTabs').appSettings });
  const settings = isSignedIn && entry('BUTTONS.SETTINGS', openSettings, 'CommandOrControl+,');
  const workspaces = await loadWorkspaces();

  return compact([
    isMac && {
      label: 'Tavrin',
      submenu: compact([
        role('about'),
        separator,
        settings,
        separator,
        role('services'),
        separator,
        ...['hide', 'hideothers', 'unhide'].map(role),
        separator,
        role('quit'),
      ]),
    },
    isSignedIn &&
      menu('FILE', [
        entry('NEW_WINDOW', () => bridge.openWindow?.('/login'), 'CommandOrControl+N'),
        search,
        addEntry('CommandOrControl+Shift+Space'),
        separator,
        !isMac && settings,
        entry('BUTTONS.LOGOUT', () => $injector.get('$state').go('logout')),
        separator,
        role(isMac ? 'close' : 'quit'),
      ]),
    role('editMenu'),
    menu('VIEW', [
      role('reload'),
      bridge.is?.development === true && role('toggleDevTools'),
      separator,
      ...['resetZoom', 'zoomIn', 'zoomOut'].map(role),
      separator,
      role('toggleFullScreen'),
    ]),
    menu('WIKI_VIEW.NAVIGATION', [
      ...(isSignedIn ? [home, separator] : []),
      entry('BUTTONS.BACK', () => history.back()),
      entry('NAVIGATION.FORWARD', () => history.forward()),
    ]),
    workspaces && menu('QUOTAS.LISTS', workspaces),
    {
      role: 'help',
      ...menu('USER_NAVIGATION_DROPDOWN.HELP.LABEL', [
        entry('USER_NAVIGATION_DROPDOWN.HELP.DOCUMENTATION', serverPage('documentation'), 'F1'),
        entry('USER_NAVIGATION_DROPDOWN.HELP.TUTORIALS', marketingPage('tutorials')),
        separator,
        entry('USER_NAVIGATION_DROPDOWN.HELP.INTEGRATIONS', marketingPage('integrations')),
        separator,
        entry('OAUTH.CLIENT_DETAILS.CLIENT_PRIVACY_TITLE', marketingPage('privacyPolicy')),
        entry('ABOUT_US', serverPage('about-us')),
      ]),
    },
  ]);
}

/** Returns null while nobody is signed in. The dock then keeps its current menu. */
export async function buildDockMenu($injector: Injector): Promise<MenuEntry[] | null> {
  const { isSignedIn, home, addEntry, loadWorkspaces } = readMenuParts($injector);
  return isSignedIn ? compact([home, addEntry(), ...((await loadWorkspaces()) ?? [])]) : null;
}
