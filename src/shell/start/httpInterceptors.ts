import { translateError } from '../../binding/translateError';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ShownError } from '../contracts';

const { API_LIMIT_EXCEEDED, DATABASE_IS_MIGRATING, LIST_IS_UPGRADING, NOT_AVAILABLE_OFFLINE, NOT_ELIGIBLE, UNAUTHENTICATED } =
  TavrinErrorCodes;
const explained = [DATABASE_IS_MIGRATING.code, LIST_IS_UPGRADING.code, NOT_ELIGIBLE.code] as string[];

/** A request that got no response has the status -1. */
type FailedResponse = angular.IHttpResponse<{ error?: ShownError } | undefined> & { config: { showsFailure?: boolean } };

module('kelbro')
  /** Explains error responses that affect the whole client. The request still fails. */
  .factory(
    'ErrorsHttpInterceptor',
    inject(['$injector', '$q'], ($injector, $q) => ({
      responseError(response?: FailedResponse) {
        const error = response?.data?.error;
        if (!error?.code) {
          // do not log the whole response, because it contains the access token; a missing connection is not an error
          const { status, config, xhrStatus } = response ?? {};
          if (status !== -1) console.error('Unknown error', status, config?.method, config?.url?.split('?')[0]);
          else if (xhrStatus !== 'abort') {
            // without a code, because errors with a code come from the server
            const { description } = translateError($injector.get('$translate'), NOT_AVAILABLE_OFFLINE);
            response!.data = { error: { description, message: description, descriptionId: NOT_AVAILABLE_OFFLINE.descriptionTranslateId } };
          }
          return $q.reject(response);
        }
        console.error('Caught http error:', error);
        response!.data!.error = translateError($injector.get('$translate'), error);
        // injected here, because its dialogs send requests themselves
        if (error.code === API_LIMIT_EXCEEDED.code) $injector.get('ErrorDialogService').openApiLimitExceededDialog({ error });
        else if (error.code === UNAUTHENTICATED.code) $injector.get('$rootScope').$emit('tavrin-access-token-refused');
        else if (explained.includes(error.code) && !response?.config?.showsFailure)
          void $injector.get('ErrorDialogService').openErrorDialog({ error });
        return $q.reject(response);
      },
    })),
  )

  /** Sends API requests to the server's absolute URL, because the phone app's page is not served from there. */
  .factory(
    'MobileHttpInterceptor',
    inject(['$injector'], ($injector) => ({
      request: (request) =>
        /^\/?api\/(?:v1|internal)\//i.test(request.url)
          ? { ...request, url: $injector.get('TavrinUrlService').getAbsolutePath(request.url) }
          : request,
    })),
  );
