/*
 * Checks that config and run blocks execute in the order of the tables in `runBlocks.ts`. It
 * registers a dummy block for each listed place, lets `applyBlocks` attach them to their modules,
 * and creates an injector, which executes them. Each dummy only records its place, so the result
 * can be compared with the two lists.
 */
import { expect, test } from 'vitest';
import { inject } from './injectables';
import type { ModuleName } from './modules';
import { applyBlocks, configBlock, runBlock } from './runBlocks';
import { testInjector } from './testing';

/** Excludes the promise utilities, which AngularJS registers itself. */
const configured = [
  'tavrin.router/states',
  'tavrin.router/teamsStates',
  'tavrin.apps/appConfig',
  'tavrin.apps/editionStates',
  'tavrin.localization/translations',
  'kelbro/root',
];
/**
 * Table names that are absent here get no block in this test, and `applyBlocks` skips them.
 */
const started = [
  'tavrin.sdk/sdkClient',
  'tavrin.sdk/undoContext',
  'tavrin.sdk/socketRooms',
  'tavrin.sdk/versionUpdates',
  'tavrin.sdk/releaseNotes',
  'tavrin.sdk/workerErrors',
  'tavrin.sdk/failedActions',
  'tavrin.apps/appConfigOnScope',
  'tavrin.apps/offlineFirst',
  'tavrin.mobile/iosTextInputs',
  'tavrin.mobile/appShortcuts',
  'tavrin.mobile/sharedContent',
  'tavrin.mobile/phonePlugins',
  'tavrin.mobile/accessTokenCookie',
  'tavrin.desktop/applicationMenu',
  'tavrin.desktop/dockMenu',
  'tavrin.desktop/badgeIcon',
  'tavrin.desktop/contextMenu',
  'kelbro.utils/scriptingObject',
  'kelbro.utils/scrollFocusedIntoView',
  'tavrin.shortcut/globalShortcuts',
  'kelbro.authentication/errorReporting',
  'kelbro.authentication/userFeedback',
  'tavrin.notifications/notificationToasts',
  'tavrin.notifications/desktopNotifications',
  'tavrin.ui/tappedClass',
  'tavrin.ui/dockedDialogsDragging',
  'tavrin.localization/language',
  'kelbro/loadingScreen',
  'kelbro/teamChatFrame',
  'kelbro/secondPart',
  'kelbro/pageTransitions',
  'kelbro/initServices',
  'kelbro/bodyClasses',
  'kelbro/stateErrors',
  'kelbro/scopeFlags',
  'kelbro/crossFrameMessages',
];

test('the client starts in a fixed order, regardless of the order of its files', () => {
  const order: string[] = [];
  const register = (kind: typeof runBlock, places: readonly string[]) => {
    // Backwards, so `kelbro/root` is registered before `tavrin.router/states`, and a result in
    // registration order would fail.
    for (const place of places.toReversed()) {
      const [moduleName, name] = place.split('/') as [ModuleName, string];
      (kind as any)(
        moduleName,
        name,
        inject([], () => order.push(place)),
      );
    }
  };
  register(configBlock as any, configured);
  register(runBlock, started);
  // Must follow both registrations, because it attaches only the blocks that it finds now.
  applyBlocks();
  testInjector();

  // AngularJS runs config blocks while it loads modules and run blocks afterwards, so `configured`
  // comes first.
  expect(order).toEqual([...configured, ...started]);
});
