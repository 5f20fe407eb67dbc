import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { RestClient } from './contracts';

/** The access token is added where all requests of the page pass. */
const makeClient = (root: string) =>
  inject(['$http', 'globals'], ($http, { appType, version }): RestClient => {
    const request = (method: string, path: string, options: Partial<angular.IRequestConfig>) =>
      $http<any>({
        method,
        url: `${root}/${path.replace(/^\/+/, '')}`,
        headers: {
          'tavrin-client-version': version,
          'tavrin-app-type': appType,
          // without it a body is no JSON for the service, whatever the method
          ...(options.data === undefined ? {} : { 'content-type': 'application/json' }),
        },
        ...options,
      }).then(({ data }) => data);

    return {
      get: (path, params, options) => request('GET', path, { params, ...options }),
      post: (path, data, params) => request('POST', path, { data, params }),
      put: (path, data, params) => request('PUT', path, { data, params }),
      delete: (path, data) => request('DELETE', path, { data }),
    };
  });

module('kelbro').factory('TavrinRest', makeClient('/api/v1')).factory('TavrinRestInternal', makeClient('/api/internal'));
