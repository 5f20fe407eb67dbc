/*
 * Registers the factory of the main API documentation dialog and its data constant in a lazy
 * module. The controller turns the search text into menu sections, decides what closing does, and
 * scrolls the open menu row into view after a change of state. The scrolling runs on a timer,
 * which gives the menu time to be drawn before the row is looked up.
 */
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { apiDocumentationData } from './data/build';
import { searchMenu } from './menu';
import { containerKey } from './pages/page';

const scrollDelay = 100;

const controller = inject(
  [
    '$dialog',
    '$element',
    '$rootScope',
    '$scope',
    '$state',
    'apiDocumentationData',
    'apiDocumentationOverviewPages',
    'tavrinIsOnMobilePhone',
    'utils',
  ],
  ($dialog, $element, $rootScope, $scope, $state, data, pages, tavrinIsOnMobilePhone, utils) => {
    const query$ = ObservableValue('');
    expose($scope, { query$, sections$: computed($scope, [query$], (query) => searchMenu(pages, data, query ?? '')) });

    // A submit just changes the state and does not call `resolve`; that happens when the container
    // is destroyed.
    $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
      if (reasonToClose === $dialog.reasonsToClose.submitButtonClicked) void $state.go('index');
      else if (reasonToClose === $dialog.reasonsToClose.inlineContainerDestroyed) resolve();
    });

    if (tavrinIsOnMobilePhone) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    /** Retries while the menu is still being drawn. */
    function scrollToActiveRow() {
      // A second state change within 100 ms replaces the pending attempt, so at most one timer is
      // waiting.
      clearTimeout(timer);
      timer = setTimeout(() => {
        const element = $element.find('.tavrin-ui-dialog-toggle--open');
        if (element.length) utils.scrollIntoView({ element });
        else scrollToActiveRow();
      }, scrollDelay);
    }
    // `$on` returns the function that removes the listener. `$rootScope` outlives this scope, so a
    // listener left on it would keep running for a closed dialog.
    onScopeEnd($scope, $rootScope.$on('$stateChangeSuccess', scrollToActiveRow), () => clearTimeout(timer));
    // the state of a deep link was entered before this controller started
    scrollToActiveRow();
  },
);

lazyModule('tavrin.apiDocumentation')
  .constant('apiDocumentationData', apiDocumentationData)
  .factory(
    'ApiDocumentationDialog',
    inject(
      ['TavrinUiDialogService'],
      (TavrinUiDialogService) => () =>
        TavrinUiDialogService.createDialog({
          title: 'API Documentation',
          containerKey,
          windowClassNames: [containerKey],
          useAsMaster: true,
          templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-dialog',
          controller,
        }),
    ),
  );
