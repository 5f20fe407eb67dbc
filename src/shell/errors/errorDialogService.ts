import { translateError } from '../../binding/translateError';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { type ErrorCodeKey, isWithoutResponse, TavrinErrorCodes } from '../../shared/errorCodes';
import type { TextId } from '../../shared/textIds';
import type { ErrorDialogService, ShownError } from '../contracts';
import { serviceSettings } from '../serviceSettings';

const codesOf = (...names: ErrorCodeKey[]) => new Set(names.map((name) => TavrinErrorCodes[name].code));

const explainThemselves = codesOf(
  'NO_PUBLIC_VIEW_FOUND',
  'NOT_ELIGIBLE',
  'BAD_REQUEST',
  'LIST_IS_MIGRATING',
  'LIST_IS_DEPRECATED',
  'DATABASE_IS_MIGRATING',
  'NOT_AVAILABLE_OFFLINE',
  'OAUTH_REQUEST_EXPIRED',
  'TIMESTAMP_INVALID',
  'HASH_INVALID',
);
const nameThemselves = codesOf(
  'FORBIDDEN',
  'NO_PUBLIC_VIEW_FOUND',
  'NOT_ELIGIBLE',
  'BAD_REQUEST',
  'LIST_IS_MIGRATING',
  'LIST_IS_DEPRECATED',
  'DATABASE_IS_MIGRATING',
  'NOT_AVAILABLE_OFFLINE',
  'OAUTH_REQUEST_EXPIRED',
);
const withoutRetry = codesOf('NOT_AVAILABLE_OFFLINE');

const { NOT_FOUND, UNAUTHENTICATED, FORBIDDEN, LIST_IS_UPGRADING } = TavrinErrorCodes;

interface Reactions {
  onConnected?(): void;
  onBack?(): void;
}

module('kelbro.errors').factory(
  'ErrorDialogService',
  // the other services are injected when an error is shown, because most of them can report one
  inject(['$injector', '$q', '$window', 'tavrinIsInsideAnIframe'], ($injector, $q, $window, isInsideAFrame): ErrorDialogService => {
    const translate = (id: TextId) => $injector.get('$translate').instant(id);

    function explain({ code = '', description = '', message = '' }: ShownError): string {
      if (explainThemselves.has(code)) return description || message;
      switch (code) {
        case NOT_FOUND.code:
          return $injector.get('TavrinStore').isOnline() ? translate('ERRORS.NOTHING_FOR_LINK') : translate('ERRORS.NOT_ON_DEVICE');
        case UNAUTHENTICATED.code:
          return translate('ERRORS.SIGN_IN_TO_VIEW');
        case FORBIDDEN.code:
          // if the server knows the cause, such as a blocked IP address, it returns its own description
          return description && description !== FORBIDDEN.description ? description : translate('ERRORS.FORBIDDEN.DESCRIPTION');
        case LIST_IS_UPGRADING.code:
          // the description contains the short id of the list
          return $window.location.href.includes(`c/${description}`)
            ? translate('ERRORS.LIST_IS_UPGRADING')
            : translate('ERRORS.OTHER_LIST_IS_UPGRADING');
        default:
          return translate('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
      }
    }

    async function signIn() {
      try {
        await $injector.get('AuthenticationService').logout();
        await $injector.get('$state').go('login');
      } catch (error) {
        console.error('Could not open the sign-in page:', error);
      }
    }

    async function showError(given: ShownError, { onConnected, onBack }: Reactions = {}) {
      await $injector.get('TavrinLanguageService').isReady();
      // errors of the page itself are not translated yet
      const error = translateError($injector.get('$translate'), given);
      const isCutOff = isWithoutResponse(given);
      const code = error.code ?? '';
      const offersSignIn = code === UNAUTHENTICATED.code && $injector.get('AuthenticationService').isGuest();
      const offersRetry = !withoutRetry.has(code);

      const dialog = $injector.get('TavrinConfirmService').getConfirmDialog({
        title: (nameThemselves.has(code) && error.name) || translate(`ERRORS.${isCutOff ? 'NOT_AVAILABLE_OFFLINE' : 'UNKNOWN_ERROR'}.NAME`),
        text: (isCutOff && error.description) || explain(error),
        okButtonText: translate(offersSignIn ? 'BUTTONS.LOGIN' : 'BUTTONS.BACK'),
        // a page that embeds a list has no home screen to return to
        showOkayButton: offersSignIn || !isInsideAFrame,
        cancelButtonText: translate('BUTTONS.RETRY'),
        showCancelButton: offersRetry,
      });
      let isConnected = false;
      const stopWaiting =
        onConnected &&
        $injector.get('TavrinStore').onConnectionChanged(({ onLine }) => {
          if (!onLine) return;
          isConnected = true;
          dialog.cancel();
        });
      const isConfirmed = await dialog.open().then(
        () => true,
        () => false,
      );
      stopWaiting?.();
      if (isConnected) onConnected?.();
      else if (isConfirmed) {
        if (offersSignIn) void signIn();
        else if (onBack) onBack();
        else $injector.get('$state').go('index', {}, { reload: true });
      } else if (offersRetry) {
        $window.location.reload();
      }
    }

    async function showExceededLimit(given: ShownError) {
      await $injector.get('TavrinLanguageService').isReady();
      const error = translateError($injector.get('$translate'), given);
      const text = error.description || error.message || '';
      const subject = translate('ERRORS.API_LIMIT_EXCEEDED.MAIL_SUBJECT');
      const confirmation = $injector
        .get('TavrinConfirmService')
        .confirm({ title: error.name || subject, text, cancelButtonText: translate('ERRORS.API_LIMIT_EXCEEDED.CONTACT_US') });
      await confirmation.catch(() => {
        $injector.get('TavrinUrlService').openMail({
          email: serviceSettings.contactEmail,
          subject,
          body: `${translate('ERRORS.API_LIMIT_EXCEEDED.MAIL_TEXT')}\n${text}`,
        });
      });
    }

    /** Shows one dialog of each kind at a time, because errors that occur in the meantime usually have the same cause. */
    const oneAtATime = (show: (error: ShownError, reactions?: Reactions) => Promise<void>) => {
      let isOpen = false;
      return ({ error, ...reactions }: { error: ShownError } & Reactions) => {
        if (isOpen) return undefined;
        isOpen = true;
        return $q.when(show(error, reactions)).finally(() => {
          isOpen = false;
        });
      };
    };
    const openErrorDialog = oneAtATime(showError);

    return {
      openErrorDialog: (params) => ($injector.get('$state').current.name === 'browserNotSupported' ? undefined : openErrorDialog(params)),
      openApiLimitExceededDialog: oneAtATime(showExceededLimit),
    };
  }),
);
