/*
 * Offers the list of sign-in providers and starts the sign-in with one of them. The options are
 * validated first, then turned into a request with the server's URL, the language and an optional
 * next state. The mobile app and a desktop app with OAuth support receive that request, while in
 * other cases the page itself navigates away.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { path } from '../../shared/urls';
import { validateParameters } from '../../shared/utils/validateParameters';

const provider = (name: string, displayName: string, icon: string, sortOrder: number) => ({ name, displayName, icon, sortOrder });

/**
 * Only nextState has a default, so a call without a provider throws before anything is started.
 */
const parameters = {
  provider: { type: 'object' },
  isLogin: { type: 'boolean' },
  nextState: { type: ['string', 'null'], default: null },
} as const;

/** Signs in with a third-party provider. The server talks to the provider and then redirects to the sign-in page with a token. */
module('kelbro.authentication').factory(
  'ThirdPartyAuthenticationService',
  inject(
    ['$injector', '$window', 'globals', 'TavrinLanguageService', 'TavrinUrlService'],
    ($injector, $window, { isMobileApp }, TavrinLanguageService, { getAbsolutePath, stringifyQuery }) => ({
      providers: {
        GOOGLE: provider('google', 'Google', 'fa-google', 1),
        APPLE: provider('apple', 'Apple', 'fa-apple', 2),
        MICROSOFT: provider('microsoft', 'Microsoft', 'fa-windows', 3),
        FACEBOOK: provider('facebook', 'Facebook', 'fa-facebook', 4),
        TRELLO: provider('trello', 'Trello', 'fa-trello', 5),
      },

      authenticate(options) {
        const { provider, nextState } = validateParameters(options, parameters);
        const url = getAbsolutePath(path`/api/v1/auth/${provider.name}`);
        const query = { language: TavrinLanguageService.getSelectedLanguage()?.key ?? 'en' };
        const request = { url, query, nextState: nextState ?? undefined };

        // both apps have their own way to continue after the sign-in
        if (isMobileApp) return $injector.get('TavrinMobileService').authenticateThirdParty(request);
        // Looked up only after the mobile check, so the mobile app never requests the desktop
        // service.
        const desktop = $injector.get('TavrinDesktopService');
        if (desktop.oAuthSupported()) return desktop.authenticateThirdParty(request);

        // The next state travels inside the return address: 'list' gives /login?nextState=list,
        // which is then encoded as a whole into redirectUrl.
        const redirectUrl = getAbsolutePath('/login') + stringifyQuery(nextState ? { nextState } : {});
        $window.location.href = url + stringifyQuery({ redirectUrl, ...query });
        return undefined;
      },
    }),
  ),
);
