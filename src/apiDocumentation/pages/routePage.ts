/*
 * Creates the documentation dialogs for one route or one group, and the detail pages that open on
 * top of a route. The registered factory turns a pair of ids into a dialog or null, without
 * opening it. On the route page, the handlers given to the template build a parameter, request or
 * response page and hand it to pushPage. Those detail pages share one showTypeDetails handler,
 * which leads on from a parameter or message to the page of a type.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type {
  ApiDocumentationGroup,
  ApiDocumentationParameter,
  ApiDocumentationRequest,
  ApiDocumentationResponse,
  ApiDocumentationRoute,
} from '../contracts';
import { findType } from '../data/build';
import { renderCall } from '../data/html';
import { makeShowTypeDetails, pageOptions, pushPage, setPageCloseRule } from './page';
import { describeDefinition } from './typePage';

/**
 * Requests and responses go through the same page, so a field that only one of them has must be
 * optional here.
 */
type Message = Partial<ApiDocumentationRequest & ApiDocumentationResponse>;

lazyModule('tavrin.apiDocumentation').factory(
  'ApiDocumentationRouteDialog',
  inject(['$injector', 'apiDocumentationData', 'TavrinUiDialogService'], ($injector, apiDocumentationData, { createDialog }) => {
    const showTypeDetails = makeShowTypeDetails($injector);

    const createParameterPage = ({ name, description, required, type, value }: ApiDocumentationParameter) =>
      createDialog({
        ...pageOptions,
        title: `Parameter: ${name}`,
        templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-uri-parameter-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          setPageCloseRule($dialog);
          // The parameter holds only a reference to its type; the record is looked up when the
          // controller runs.
          expose($scope, { description, required, value, type: findType(apiDocumentationData, type), showTypeDetails });
        }),
      });

    const createMessagePage = (title: string, { headers, data, body, schema }: Message) =>
      createDialog({
        ...pageOptions,
        title,
        templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-request-response-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          setPageCloseRule($dialog);
          // Without data there is no definition to describe, and structure takes over the empty
          // value instead of causing an error.
          expose($scope, { headers, data, structure: data && describeDefinition(data), body, schema, showTypeDetails });
        }),
      });

    const createGroupPage = ({ description }: ApiDocumentationGroup) =>
      createDialog({
        ...pageOptions,
        title: 'Overview',
        templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-group-description-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          setPageCloseRule($dialog);
          expose($scope, { description });
        }),
      });

    const createRoutePage = (route: ApiDocumentationRoute) =>
      createDialog({
        ...pageOptions,
        title: route.title,
        templateUrl: '/lazy-modules/tavrin.apiDocumentation/api-documentation-route-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          setPageCloseRule($dialog);
          const { request } = route;
          expose($scope, {
            route,
            call: renderCall(request.method, route.href),
            shouldShowRequest: Boolean(request.body || request.data || request.headers),
            showURIParameterDetails: (parameter: ApiDocumentationParameter) => pushPage(createParameterPage(parameter)),
            showRequestDetails: () => pushPage(createMessagePage(`${request.method} Request`, request)),
            showResponseDetails: (response: ApiDocumentationResponse) =>
              pushPage(createMessagePage(`Response ${response.statusCode}`, response)),
          });
        }),
      });

    return (ids) => {
      const group = apiDocumentationData.groups.find(({ id }) => id === ids.group);
      // The id 'overview' is reserved: it is tested before the routes, so it leads to the group's
      // description.
      if (group && ids.route === 'overview') return createGroupPage(group);
      // An unknown group makes this undefined, just as an unknown route does, so both end in null,
      // which pushPage ignores.
      const route = group?.routes.find(({ id }) => id === ids.route);
      return route ? createRoutePage(route) : null;
    };
  }),
);
