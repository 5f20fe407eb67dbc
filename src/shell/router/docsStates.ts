import type { Transition } from '@uirouter/angularjs';
import { pick } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import type { DialogName } from '../contracts';
import { makeDialogSlot } from './dialogSlot';
import { resolvePartials } from './routerService';
import { dialogPage, lazyLoad, type OpenerOfState } from './screens';

const docsModule = 'tavrin.apiDocumentation';
const containerKey = 'tavrin-api-documentation-container';

/** A page of the documentation, shown next to the master dialog of the parent state. */
function detailState(name: string, url: string, dialogName: DialogName, parameters: string[]) {
  const slot = makeDialogSlot();
  let current: Transition | null = null;

  return {
    url,
    views: {},
    onEnter: inject(
      ['$state', '$transition$', 'tavrinLazyLoad', 'mainDialogDeferred'],
      ($state, $transition$, tavrinLazyLoad, mainDialogDeferred) => {
        current = $transition$;
        let exists = true;
        const fetched = mainDialogDeferred.promise.then(async () => {
          const page = await (tavrinLazyLoad.makeDialog(docsModule, dialogName) as OpenerOfState)(pick($transition$.params(), parameters));
          exists = Boolean(page);
          return page;
        });
        void ignoreCancel(slot.open(fetched, { containerKey, useAsDetails: true })).then(() => {
          // The user has closed it, and a link to the active state would not open it again. Instead of a missing page, the first one opens.
          if (current === $transition$) void $state.go('apiDocumentation', {}, { location: 'replace', reload: !exists });
        });
      },
    ),
    onExit: inject([], () => {
      current = null;
      slot.close(`apiDocumentation.${name}:onExit`);
    }),
  };
}

export function declareDocsStates($stateProvider: TypedStateProvider) {
  $stateProvider
    .state('apiDocumentation', {
      url: '/docs/api',
      views: {
        '@': dialogPage({
          from: docsModule,
          name: 'ApiDocumentationDialog',
          containerKey,
          onOpen: (transition: Transition) => transition.injector().get('mainDialogDeferred').resolve(),
        }),
      },
      resolve: {
        ...resolvePartials.setTitle,
        lazyLoad: lazyLoad(docsModule),
        mainDialogDeferred: inject(['$q'], ($q) => $q.defer<void>()),
      },
      onEnter: inject(
        ['$injector', '$state', '$state$', '$transition$', 'tavrinIsOnMobilePhone'],
        ($injector, $state, $state$, $transition$, tavrinIsOnMobilePhone) => {
          // phones have no space for a page next to the table of contents
          if (tavrinIsOnMobilePhone || $transition$.to().name !== $state$.name) return;
          const [firstPage] = $injector.get('apiDocumentationOverviewPages');
          $state.go('apiDocumentation.overview', { page: firstPage.id });
        },
      ),
    })
    .state('apiDocumentation.overview', detailState('overview', '/overview/:page', 'ApiDocumentationIntroductionDialog', ['page']))
    .state('apiDocumentation.type', detailState('type', '/type/:typeId', 'ApiDocumentationTypeDialog', ['typeId']))
    .state('apiDocumentation.route', detailState('route', '/:group/:route', 'ApiDocumentationRouteDialog', ['group', 'route']));
}
