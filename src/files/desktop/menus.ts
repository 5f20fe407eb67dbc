import { type Injector, inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { getDesktopBridge, type MenuEntry } from '../../shell/contracts/desktopBridge';

/** Loaded on demand, since only the desktop app has menus. */
const loadEntries = () => import('./menuEntries/menuEntries');

/** All windows share one menu, so only the focused one sets it. */
function keepMenuCurrent($injector: Injector, build: () => Promise<MenuEntry[] | null>, setMenu: (template: MenuEntry[]) => void) {
  let latest = 0;
  function update() {
    if (!document.hasFocus()) return;
    const request = ++latest;
    build()
      .then((template) => template && request === latest && setMenu(template))
      .catch((error) => console.error('Failed to set the menu:', error));
  }
  function start() {
    update();
    if ($injector.get('appConfig').get('supportsDesktopWorkspaceListsMenu')) $injector.get('WorkspacesAndListsLiveCache').onChange(update);
    $injector.get('AuthenticationService').onChange(update);
    window.addEventListener('focus', update);
  }
  $injector.get('TavrinLanguageService').isReady().then(start, start);
}

runBlock(
  'tavrin.desktop',
  'applicationMenu',
  inject(['$injector'], ($injector) => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    keepMenuCurrent(
      $injector,
      async () => (await loadEntries()).buildApplicationMenu($injector, bridge),
      (template) => bridge.menu?.setMenu?.(template),
    );
  }),
);

runBlock(
  'tavrin.desktop',
  'dockMenu',
  inject(['$injector'], ($injector) => {
    const bridge = getDesktopBridge();
    if (!bridge?.is?.macos) return;
    keepMenuCurrent(
      $injector,
      async () => (await loadEntries()).buildDockMenu($injector),
      (template) => bridge.dock?.setMenu?.(template),
    );
  }),
);

/** Enables the context menu. The desktop app provides it, but waits for this call. */
runBlock(
  'tavrin.desktop',
  'contextMenu',
  inject([], () => {
    try {
      getDesktopBridge()?.menu?.setContextMenu?.();
    } catch (error) {
      console.error('Failed to set context menu:', error);
    }
  }),
);
