import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { makeAppUrls } from './appUrls';
import { normalizeUrl, parseUrl, parseUrlOrNull } from './parseUrl';
import { getEmailRegExp, getEmailRegExpString, getURLRegExp, getURLRegExpString, isValidEmailDomain, isValidUrl } from './patterns';
import { makeStates } from './states';

module('tavrin.url').factory(
  'TavrinUrlService',
  inject(
    ['$injector', '$location', '$q', '$rootScope', '$state', '$uiRouter', '$window', 'globals'],
    ($injector, $location, $q, $rootScope, $state, $uiRouter, $window, globals) => {
      const appUrls = makeAppUrls({
        globals,
        getLanguage: () => $injector.get('$translate').use() || TavrinControlsShared.languages.en.key,
        window: $window,
      });
      const states = makeStates({
        globals,
        appUrls,
        $q,
        $rootScope,
        $location,
        $state,
        $uiRouter,
        getDesktopService: () => $injector.get('TavrinDesktopService'),
      });

      return {
        ...appUrls,
        ...states,
        parseUrl,
        normalizeUrl,
        isValidUrl,
        isValidEmailDomain,
        getURLRegExpString,
        getURLRegExp,
        getEmailRegExpString,
        getEmailRegExp,
        getResourceIdFromUrl({ url, resource }) {
          const segments = parseUrlOrNull(url)?.pathname.split('/') ?? [];
          const position = segments.indexOf(resource, 1);
          return (position > 0 && segments[position + 1]) || null;
        },
      };
    },
  ),
);
