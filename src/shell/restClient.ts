import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { RestClient } from './contracts';

/** Decodes error responses to text even if the request expects binary data, so that callers always find the reason in the same place. */
const readFailure = (data: unknown, _headers: unknown, status: number) => {
  if (status < 400 || !(data instanceof ArrayBuffer)) return data;
  try {
    return JSON.parse(new TextDecoder().decode(data));
  } catch {
    return data;
  }
};

/** The HTTP interceptor adds the access token. */
const makeClient = (root: string) =>
  inject(['$http', 'globals'], ($http, { appType, version }): RestClient => {
    const request = <Result>(method: string, path: string, options: Partial<angular.IRequestConfig>) =>
      $http<Result>({
        method,
        url: `${root}/${path.replace(/^\/+/, '')}`,
        headers: {
          'tavrin-client-version': version,
          'tavrin-app-type': appType,
          // the server only parses the body as JSON if this header is set
          ...(options.data === undefined ? {} : { 'content-type': 'application/json' }),
        },
        ...(options.responseType === 'arraybuffer' ? { transformResponse: readFailure } : {}),
        ...options,
      }).then(({ data }) => data);

    return {
      get: (path, params, options) => request('GET', path, { params, ...options }),
      post: (path, data, params, options) => request('POST', path, { data, params, ...options }),
      put: (path, data, params) => request('PUT', path, { data, params }),
      delete: (path, data, params, options) => request('DELETE', path, { data, params, ...options }),
    };
  });

module('kelbro').factory('TavrinRest', makeClient('/api/v1')).factory('TavrinRestInternal', makeClient('/api/internal'));
