import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import type { DialogName } from '../contracts';
import { resolvePartials } from './routerService';
import { dialogPage, lazyLoad, screen } from './screens';

const debugModule = 'tavrin.debug';
const adminModule = 'tavrin.admin';

const debugDialog = (name: DialogName) => ({ '@': dialogPage({ from: debugModule, name }) });

/** Pages for developers of the client. */
function declareDebugStates($stateProvider: TypedStateProvider) {
  $stateProvider
    .state('debug', {
      url: '/debug',
      views: { '@': { templateUrl: '/templates/debug/debug-index' } },
      resolve: { ...resolvePartials.setTitle, lazyLoad: lazyLoad(debugModule) },
    })
    .state('debug.tavrinUiList', {
      url: '/tavrin-ui-list',
      views: { '@': { templateUrl: '/templates/debug/tavrin-ui-list', controller: 'DebugTavrinUiListController' } },
    })
    .state('debug.tavrinUiDialog', {
      url: '/tavrin-ui-dialog',
      views: { '@': { templateUrl: '/templates/debug/tavrin-ui-dialog', controller: 'DebugTavrinUiDialogController' } },
    })
    .state('debug.tavrinIcons', { url: '/icons', views: debugDialog('DebugTavrinIconsDialog') })
    .state('debug.connection', { url: '/connection', views: debugDialog('DebugConnectionDialog') })
    .state('debug.routes', { url: '/routes', views: debugDialog('DebugRoutesDialog') });
}

/** Pages of the operators' console that have a template: state, template and controller, and title. */
const adminScreens = [
  ['summary', '/summary', 'AdminControllerSummary', 'Summary'],
  ['statistics', '/statistics', 'AdminControllerStatistics', 'Statistics'],
  ['retention', '/retention', 'AdminControllerRetention', 'Retention'],
  ['userSearch', '/user-search', 'AdminControllerUserSearch', 'Users'],
  ['activeUsers', '/active-users', 'AdminControllerActiveUsers', 'Active Users'],
  ['coldStorage', '/cold-storage', 'AdminControllerColdStorage', 'Cold Storage'],
  ['backgrounds', '/backgrounds', 'AdminControllerBackgrounds', 'Backgrounds'],
  ['oauth', '/oauth', 'AdminOAuthController', 'OAuth'],
  ['automations', '/automations', 'AdminControllerAutomations', 'Automations'],
] as const;

const title = (text: string) => ({
  setTitle: inject(['TavrinTitleService'], (TavrinTitleService) => TavrinTitleService.setTitle(text)),
});

function declareAdminStates($stateProvider: TypedStateProvider) {
  $stateProvider.state('admin', {
    abstract: true,
    url: '/admin',
    views: {
      '@': screen(
        '/templates/admin/admin-layout',
        inject(['$scope', 'TavrinUrlService'], ($scope, TavrinUrlService) => {
          expose($scope, { state$: TavrinUrlService.state$ });
        }),
      ),
    },
    resolve: {
      checkSuperAdmin: inject(['$q', 'TavrinErrorCodes', 'authenticatedUser'], ($q, TavrinErrorCodes, authenticatedUser) => {
        if (authenticatedUser?.isSuperAdmin === true) return true;
        return $q.reject(authenticatedUser ? TavrinErrorCodes.FORBIDDEN : TavrinErrorCodes.UNAUTHENTICATED);
      }),
      // the console is only loaded for operators
      lazyLoad: lazyLoad(adminModule, ['checkSuperAdmin']),
      navigationParams: inject(['NavigationBarParameterService', 'checkSuperAdmin'], (NavigationBarParameterService) =>
        NavigationBarParameterService.setParams({ title: 'Admin' }),
      ),
    },
  });

  for (const [name, url, controller, text] of adminScreens) {
    $stateProvider.state(`admin.${name}`, {
      url: name === 'automations' ? `${url}?durationUnit&startDate&endDate` : url,
      views: { 'adminContent@admin': screen(`/templates/admin/admin-${url.slice(1)}`, controller) },
      resolve: title(text),
    });
  }

  $stateProvider
    .state('admin.organizations', {
      url: '/organizations',
      views: { 'adminContent@admin': dialogPage({ from: adminModule, name: 'AdminOrganizationsDialog', closesTo: 'admin.summary' }) },
      resolve: title('Organizations'),
    })
    .state('admin.registrations', {
      url: '/registrations',
      views: { 'adminContent@admin': dialogPage({ from: adminModule, name: 'AdminRegistrationsDialog', closesTo: 'admin.summary' }) },
      resolve: title('Registrations'),
    })
    .state('admin.organizationDetails', {
      url: '/organizations/:organizationId?appType',
      views: {
        'adminContent@admin': dialogPage({
          from: adminModule,
          name: 'AdminOrganizationDetailsDialog',
          closesTo: 'admin.organizations',
          getParameters: (transition) => ({
            organization: transition.injector().get('organization'),
          }),
        }),
      },
      resolve: {
        ...title('Organization Details'),
        // this service is loaded with the admin console
        organization: inject(['$injector', '$transition$', 'lazyLoad'], ($injector, $transition$) =>
          $injector.get('AdminOrganizationService').getOrganization($transition$.params().organizationId),
        ),
      },
    });
}

export function declareOperatorStates($stateProvider: TypedStateProvider) {
  declareDebugStates($stateProvider);
  declareAdminStates($stateProvider);
}
