/*
 * Builds the page's single client of the data SDK and connects it to AngularJS. The factory passes
 * browser facts and a few lookup functions to `makeSDK`, and since a factory runs once per
 * injector, both registered names yield the same object. Two run blocks then use it: one passes
 * its events on to the root scope, the other tells it after each state change how to get back
 * there.
 */
import { detectBrowser } from '../../binding/browser';
import { translateError } from '../../binding/translateError';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { runBlock } from '../../framework/runBlocks';
import { makeSDK } from './makeSdk';

module('tavrin.sdk')
  .factory(
    'tavrin',
    inject(
      [
        '$injector',
        '$q',
        'globals',
        'LocalStorageService',
        'tavrinIsInsideAnIframe',
        'tavrinIsInsideElectron',
        'tavrinIsInLegacyBrowser',
        'tavrinLazyLoad',
      ],
      ($injector, $q, globals, storage, isInsideAnIframe, isInsideElectron, isInLegacyBrowser, tavrinLazyLoad) => {
        const browser = detectBrowser();
        return makeSDK({
          $q,
          globals,
          storage,
          // Looked up at each call instead of being injected, because AngularJS refuses circular
          // dependencies, which would arise if that service needed the client. An undefined id
          // becomes null.
          getUserId: () => $injector.get('AuthenticationService').getCurrentUserId() ?? null,
          surroundings: {
            isInsideAnIframe,
            isInsideElectron,
            isInternetExplorer: browser.name === 'msie',
            isOnIos: browser.system === 'iOS',
          },
          isInLegacyBrowser,
          loadIntoPage: () => tavrinLazyLoad.load('tavrin.sdk.mainThreadWorker'),
          translateError: (error) => translateError($injector.get('$translate'), error),
          filterListEntries: (params) => $injector.get('utils').filterListEntries(params),
        });
      },
    ),
  )
  .factory(
    'TavrinStore',
    inject(['tavrin'], (tavrin) => tavrin),
  );

/** The first block that injects the client, which starts the data SDK. */
runBlock(
  'tavrin.sdk',
  'sdkClient',
  inject(['$rootScope', 'TavrinStore'], ($rootScope, TavrinStore) => {
    // The event `['a', 1, 2]` becomes `$emit('a', 1, 2)`. `$applyAsync` runs it in a digest,
    // shared by events that arrive close together. `$emit` on the root scope reaches only
    // listeners registered there, not those of child scopes.
    TavrinStore.onLegacyEvent(([name, ...values]) => {
      $rootScope.$applyAsync(() => {
        ($rootScope as angular.IScope).$emit(name, ...values);
      });
    });
  }),
);

/** Undoing a change returns to the screen on which it was made. */
runBlock(
  'tavrin.sdk',
  'undoContext',
  inject(['$rootScope', '$state', 'TavrinStore'], ($rootScope, $state, TavrinStore) => {
    $rootScope.$on('$stateChangeSuccess', (_event, state, params) => {
      TavrinStore.setUndoContext(() => {
        $state.go(state, params);
      });
    });
  }),
);
