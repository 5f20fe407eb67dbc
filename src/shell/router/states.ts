/*
 * Registers the client's states with the router while AngularJS is being configured, before any
 * URL is handled. The declarations are spread over one function per area, which receive the state
 * provider and, where the layout depends on it, a flag about the device or frame. The states for
 * Teams have a block of their own, because they need a different flag.
 */
import { inject } from '../../framework/injectables';
import { configBlock } from '../../framework/runBlocks';
import { declareAccountStates } from './accountStates';
import { declareOperatorStates } from './adminStates';
import { browserNotSupportedState } from './browserNotSupportedState';
import { declareContentStates } from './contentStates';
import { declareDocsStates } from './docsStates';
import { declareLegacyStates } from './legacyStates';
import { decorateStateRegistration } from './resolves';
import { declareTeamsStates } from './teamsStates';

configBlock(
  'tavrin.router',
  'states',
  inject(
    ['$stateProvider', '$uiRouterProvider', '$urlRouterProvider', 'tavrinIsOnMobilePhone'],
    ($stateProvider, $uiRouterProvider, $urlRouterProvider, tavrinIsOnMobilePhone) => {
      // errors are reported by the handler for the router's event
      $uiRouterProvider.stateService.defaultErrorHandler(() => {});
      decorateStateRegistration($stateProvider);

      $stateProvider.state('browserNotSupported', browserNotSupportedState);
      declareContentStates($stateProvider, { isOnMobilePhone: tavrinIsOnMobilePhone });
      declareOperatorStates($stateProvider);
      declareDocsStates($stateProvider);
      declareAccountStates($stateProvider);
      declareLegacyStates($stateProvider);
      // Applies when no state matches: '/nowhere/at/all' is handled like '/', which ends at index
      // for users and at register for visitors.
      $urlRouterProvider.otherwise('/');
    },
  ),
);

configBlock(
  'tavrin.router',
  'teamsStates',
  inject(['$stateProvider', 'tavrinIsInsideAnIframe'], ($stateProvider, tavrinIsInsideAnIframe) =>
    declareTeamsStates($stateProvider, { isInsideAFrame: tavrinIsInsideAnIframe }),
  ),
);
