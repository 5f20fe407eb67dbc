/*
 * Lets developers list, create, edit and delete OAuth clients in three dialogs. The list opens the
 * other two and loads its entries again afterwards, so they do not have to hand any data back.
 * Creating and editing share one form, which holds the values, their errors and a snapshot for
 * detecting changes. Nothing is sent before this form has accepted all values, and a failed
 * request leaves the dialog open with what was typed.
 */
import { isEqual } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OAuthClient, OAuthCredentials } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { describeError } from '../../shared/utils/errorOf';
import { isTrusted, withScheme } from './clientUrls';

/**
 * The order matters: the form fields follow it, and isTrusted$ takes their values by position.
 * Moving a key would make it test the wrong text.
 */
const labels = {
  name: 'OAUTH.CLIENT_DETAILS.CLIENT_NAME_TITLE',
  url: 'OAUTH.CLIENT_DETAILS.CLIENT_URL_TITLE',
  privacyPolicyUrl: 'OAUTH.CLIENT_DETAILS.CLIENT_PRIVACY_TITLE',
  termsOfServiceUrl: 'OAUTH.CLIENT_DETAILS.CLIENT_TERMS_TITLE',
  redirectUri: 'OAUTH.CLIENT_DETAILS.REDIRECT_URI_TITLE',
};
type Key = keyof typeof labels;
type Values = Record<Key, string> & { isPublic: boolean };

/** Provides the six properties of an OAuth client with their errors, for the create and the details dialog. */
function makeClientForm($injector: Injector, scope: angular.IScope, client: Partial<OAuthClient> = {}) {
  const { isValidUrl } = $injector.get('TavrinUrlService');
  const fields = (Object.keys(labels) as Key[]).map((key) => ({
    key,
    label: labels[key],
    value$: ObservableValue(''),
    error$: ObservableValue(''),
  }));
  const isPublic$ = ObservableValue(false);

  // Returns the text ID of the mistake, or an empty string if there is none. Only the name and the
  // redirect URI are required.
  function findMistake(key: Key, text: string) {
    if (!text) return key === 'name' || key === 'redirectUri' ? 'REQUIRED' : '';
    // Plain http is accepted for the developer's own machine without asking isValidUrl. After the
    // scheme, "localhost:3000/cb" matches but "localhost.example.com" does not, because a port, a
    // slash or the end must follow the host.
    const isOwnMachine = key === 'redirectUri' && /^http:\/\/(localhost|127\.0\.0\.1)(:\d+)?(\/|$)/.test(text);
    return key === 'name' || isOwnMachine || isValidUrl(text) ? '' : 'OAUTH.CLIENT_DETAILS.INVALID_URL';
  }
  // Builds a new array in a fixed order on each call, so that two results can be compared by
  // content.
  const read = () => [isPublic$, ...fields.map(({ value$ }) => value$)].map((value$) => value$.getValue());
  let untouched = read();
  function reset(values: Partial<OAuthClient>) {
    for (const { key, value$, error$ } of fields) {
      value$.setValue(values[key] ?? '');
      error$.setValue('');
    }
    isPublic$.setValue(values.isPublic ?? false);
    // The snapshot must come after all values are set. Otherwise isChanged would report the reset
    // itself as an edit.
    untouched = read();
  }
  reset(client);

  return {
    fields,
    isPublic$,
    isTrusted$: computed(
      scope,
      fields.map(({ value$ }) => value$),
      (_name, url, privacyPolicyUrl, termsOfServiceUrl) => isTrusted({ url, privacyPolicyUrl, termsOfServiceUrl }),
    ),
    reset,
    // Compares contents, so a text that was changed and then typed back counts as unchanged.
    isChanged: () => !isEqual(read(), untouched),
    /** Marks invalid fields. Returns the values if all are valid. */
    validate(): Values | null {
      const texts = fields.map(({ key, value$, error$ }) => {
        const text = value$.getValue().trim();
        error$.setValue(findMistake(key, text));
        return [key, text && key !== 'name' ? withScheme(text) : text];
      });
      return fields.some(({ error$ }) => error$.getValue()) ? null : { ...Object.fromEntries(texts), isPublic: isPublic$.getValue() };
    },
  };
}

/**
 * Does not wait for the credentials dialog to close, so the caller can finish its own work
 * meanwhile.
 */
const showCredentials = ($injector: Injector, credentials: OAuthCredentials) =>
  void ignoreCancel($injector.get('OAuthClientCredentialsDialog')(credentials).open());

function showFailure($injector: Injector, error: unknown) {
  const $translate = $injector.get('$translate');
  return ignoreCancel(
    $injector.get('TavrinConfirmService').alert({
      title: $translate.instant('OAUTH.CLIENT_DETAILS.ERROR_TITLE'),
      text: describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'),
    }),
  );
}

/**
 * Resolves to the user's answer, and callers stop if it is false. The values in "more" are spread
 * last, so they can add button options or replace the title and text.
 */
const ask = ($injector: Injector, titleId: TextId, textId: TextId, more = {}) => {
  const [title, text] = [titleId, textId].map((id) => $injector.get('$translate').instant(id));
  return $injector.get('TavrinConfirmService').confirmAsBoolean({ title, text, ...more });
};

const listController = inject(
  ['$dialog', '$scope', '$state', 'OAuthClientDetailsDialog', 'OAuthCreateClientDialog', 'TavrinStore'],
  ($dialog, $scope, $state, OAuthClientDetailsDialog, OAuthCreateClientDialog, TavrinStore) => {
    const clients$ = ObservableValue<(OAuthClient & { trusted: boolean })[]>([]);
    const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
    // A failed request ends in the "failed" state and not in a rejection, so callers need no error
    // handling. The previous entries stay in clients$ until new ones arrive.
    async function load() {
      state$.setValue('loading');
      try {
        const clients: OAuthClient[] = await TavrinStore.getOAuthClientsForSelf();
        // Uses the same rule as the authorization dialog, so the list marks a client as trusted
        // exactly when users see it as trusted there.
        clients$.setValue(clients.map((client) => ({ ...client, trusted: isTrusted(client) })));
        state$.setValue('loaded');
      } catch {
        state$.setValue('failed');
      }
    }
    expose($scope, {
      clients$,
      state$,
      // also after cancelling, because earlier changes may have been saved
      openClientDetailsDialog: (client: OAuthClient) =>
        ignoreCancel(OAuthClientDetailsDialog(client).open({ containerKey: $dialog.containerKey }).finally(load)),
      // Unlike after the details dialog, a cancelled creation does not load the list again.
      openCreateClientDialog: () => ignoreCancel(OAuthCreateClientDialog().open().then(load)),
    });
    // Submitting does not resolve this dialog but navigates to the "index" state. Reasons other
    // than these two have no effect here.
    $dialog.setCloseHandler(({ reasonToClose, reject }) => {
      if (reasonToClose === $dialog.reasonsToClose.inlineContainerDestroyed) reject();
      else if (reasonToClose === $dialog.reasonsToClose.submitButtonClicked) void $state.go('index');
    });
    void load();
  },
);

const makeCreateController = (isFirstParty: boolean) =>
  inject(
    ['$dialog', '$injector', '$scope', 'TavrinRestInternal', 'TavrinStore'],
    ($dialog, $injector, $scope, TavrinRestInternal, TavrinStore) => {
      const { form } = expose($scope, { form: makeClientForm($injector, $scope) });
      // The two endpoints name the same values differently: only the one for first-party clients
      // expects clientName and clientUrl. The other properties pass through unchanged.
      const register = ({ name, url, ...rest }: Values) =>
        isFirstParty
          ? TavrinRestInternal.post<OAuthCredentials>('admin/oauth/first-party-clients', { clientName: name, clientUrl: url, ...rest })
          : TavrinStore.registerOAuthClient({ name, url, ...rest });

      // Cancelling skips the validation. Each plain return below neither resolves nor rejects,
      // which keeps the dialog open for corrections.
      $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
        if (isCancel) return reject();
        const values = form.validate();
        if (!values) return;
        // The three page URLs are optional, but if one is missing, the user must confirm that the
        // client will not count as trusted.
        if (!isTrusted(values) && !(await ask($injector, 'OAUTH.CLIENT_TRUSTED_CONFIRM.TITLE', 'OAUTH.CLIENT_TRUSTED_CONFIRM.TEXT')))
          return;
        try {
          // The credentials are shown from here, because the dialog resolves without a value and
          // its opener never gets them.
          showCredentials($injector, await register(values));
          resolve();
        } catch (error) {
          // the dialog stays open and keeps the typed values
          await showFailure($injector, error);
        }
      });
    },
  );

const makeDetailsController = (client: OAuthClient) =>
  inject(
    ['$dialog', '$injector', '$scope', '$translate', 'TavrinConfirmService', 'TavrinStore'],
    ($dialog, $injector, $scope, $translate, TavrinConfirmService, TavrinStore) => {
      const form = makeClientForm($injector, $scope, client);
      const isEditing$ = ObservableValue(false);
      const clientId = client.id;
      // The values that cancelEdit returns to: first the given client, then the last successful
      // save. Without this, cancelling a second edit would bring back the values from before the
      // first one.
      let saved: Partial<OAuthClient> = client;

      function cancelEdit() {
        form.reset(saved);
        isEditing$.setValue(false);
      }

      async function save() {
        const values = form.validate();
        if (!values) return;
        const { url, privacyPolicyUrl, termsOfServiceUrl } = values;
        // Optional URLs that were emptied are sent as null.
        const changes = {
          ...values,
          url: url || null,
          privacyPolicyUrl: privacyPolicyUrl || null,
          termsOfServiceUrl: termsOfServiceUrl || null,
        };
        try {
          await TavrinStore.updateOAuthClient({ clientId, ...changes });
          // Must be set before cancelEdit, which fills the form from it and ends the editing. The
          // fields then also show the trimmed texts with their added schemes.
          saved = changes;
          cancelEdit();
        } catch (error) {
          // isEditing$ stays true after a failure, which the close handler relies on.
          await showFailure($injector, error);
        }
      }

      expose($scope, {
        form,
        createdAt: client.created_at,
        isEditing$,
        save,
        cancelEdit,
        async resetClientSecret() {
          if (!(await ask($injector, 'OAUTH.RESET_CLIENT_SECRET_CONFIRM.TITLE', 'OAUTH.RESET_CLIENT_SECRET_CONFIRM.TEXT'))) return;
          // The error handler is the second argument of then, so it only reports a failed reset
          // and not a problem with showing the credentials.
          await TavrinStore.resetOAuthClientSecret({ clientId }).then(
            (credentials) => showCredentials($injector, credentials),
            (error) => showFailure($injector, error),
          );
        },
        async deleteClient() {
          const danger = { okButtonText: $translate.instant('BUTTONS.DELETE'), okButtonClass: 'tavrin-button-danger' };
          if (
            !(await ask(
              $injector,
              'OAUTH.CLIENT_DETAILS.DELETE_CONFIRMATION_TITLE',
              'OAUTH.CLIENT_DETAILS.DELETE_CONFIRMATION_TEXT',
              danger,
            ))
          )
            return;
          // The dialog is submitted only after the deletion has succeeded. A failure is shown, and
          // the client's details stay open.
          await TavrinStore.deleteOAuthClient({ clientId }).then(
            () => $dialog.submit(),
            (error) => showFailure($injector, error),
          );
        },
      });

      // Unsaved changes lead to a question: "discard" rejects, "stay" keeps the dialog open, and
      // any other answer saves. An edit without changes is discarded without asking.
      $dialog.setCloseHandler(async ({ resolve, reject }) => {
        if (isEditing$.getValue()) {
          const answer = form.isChanged() ? await TavrinConfirmService.askToSave() : 'discard';
          if (answer === 'discard') return reject();
          if (answer === 'stay') return;
          await save();
        }
        // save does not report failure by its result. If the values were invalid or the request
        // failed, editing is still on and the dialog stays open.
        if (!isEditing$.getValue()) resolve();
      });
    },
  );

lazyModule('tavrin.dialogs')
  .factory(
    'OAuthClientsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('PROFILE.SETTINGS.INTEGRATIONS.DEVELOPER_PORTAL'),
            windowClassNames: ['tavrin-oauth-clients'],
            templateUrl: '/templates/authentication/profile/oauth-clients-dialog',
            controller: listController,
          }),
    ),
  )
  .factory(
    'OAuthCreateClientDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        ({ isFirstParty = false } = {}) =>
          createDialog({
            title: $translate.instant('OAUTH.CLIENT_OVERVIEW.BUTTON_CREATE_CLIENT'),
            dialogClassNames: ['tavrin-ui-dialog--medium'],
            templateUrl: '/templates/authentication/profile/oauth-create-client-dialog',
            controller: makeCreateController(isFirstParty),
          }),
    ),
  )
  .factory(
    'OAuthClientDetailsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        (client) =>
          createDialog({
            title: $translate.instant('OAUTH.CLIENT_DETAILS.DIALOG_TITLE'),
            isForm: true,
            windowClassNames: ['tavrin-oauth-clients'],
            templateUrl: '/templates/authentication/profile/oauth-client-details-dialog',
            controller: makeDetailsController(client),
          }),
    ),
  );
