/*
 * Provides two dialogs for people who were invited to an organization. In the first, somebody
 * without an account chooses a password, and is sent to the login page once the server has
 * confirmed the invitation. In the second, an existing user types a phrase and confirms again
 * before the organization takes over the account. The first does its work in the close handler on
 * submit, while the second does it in `confirm` and uses the close handler only for leaving.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { path } from '../../shared/urls';
import { describeError, errorOf, nameError } from '../../shared/utils/errorOf';

interface Invitation {
  email: string;
  /** The name of the organization. */
  name: string;
  /** True if accepting lets the organization manage the account. */
  isManaged: boolean;
  /** Whether somebody has signed up with the address and not confirmed it. Such an account can accept the invitation. */
  hasAccount: boolean;
}

lazyModule('tavrin.dialogs')
  /** Lets a person without an account accept the invitation to an organization by choosing a password. */
  .factory(
    'OrganizationInviteDialog',
    inject(
      ['$state', '$translate', 'AuthenticationService', 'TavrinRest', 'TavrinStore', 'TavrinUiDialogService', 'ToastService'],
      ($state, $translate, AuthenticationService, TavrinRest, TavrinStore, TavrinUiDialogService, ToastService) =>
        ({ hash, userShortId }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('ORGANIZATION_INVITE'),
            submitOnEnter: true,
            dialogClassNames: ['tavrin-ui-dialog--medium'],
            templateUrl: '/lazy-modules/tavrin.dialogs/organization-invite-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const invitation$ = ObservableValue<Invitation | null>(null);
              // The dialog opens without waiting for this request, so `invitation$` is null at
              // first and stays null if the request fails.
              TavrinRest.get<Invitation>(path`organization-invites/${userShortId}/${hash}`).then(invitation$.setValue, (failure) => {
                const { code, description: message } = errorOf(failure) ?? {};
                // after any other failure, the page only shows less
                if (code !== TavrinErrorCodes.HASH_INVALID.code) return;
                ToastService.create({ type: ToastService.ERROR, message, showOkayButton: true });
                // Leads to the close handler with `isCancel`, which rejects the dialog.
                $dialog.cancel();
              });
              const { password$, confirmation$, errorMessage$ } = expose($scope, {
                invitation$,
                loginHref: $state.href('login'),
                signIn(event: JQuery.TriggeredEvent) {
                  // The handler may receive clicks on the text around the link, and only those
                  // inside an anchor count.
                  if (!(event.target as Element).closest('a')) return;
                  // Keeps the browser from following `loginHref`, which lacks the email address
                  // that is passed on below.
                  event.preventDefault();
                  AuthenticationService.returnAfterLogin();
                  $state.go('login', { email: invitation$.getValue()?.email });
                },
                password$: ObservableValue(''),
                confirmation$: ObservableValue(''),
                isPasswordShown$: ObservableValue(false),
                isConfirmationShown$: ObservableValue(false),
                errorMessage$: ObservableValue<string | null>(null),
              });

              $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
                if (isCancel) return reject();
                const [password, confirmation] = [password$.getValue(), confirmation$.getValue()];
                // With an empty field, nothing is sent and the dialog is not settled.
                if (!password || !confirmation) return undefined;
                if (password !== confirmation)
                  return errorMessage$.setValue($translate.instant('ERROR_MESSAGES.ENTERED_PASSWORDS_DO_NOT_MATCH'));
                // Removes the message of an earlier attempt before the new request.
                errorMessage$.setValue(null);
                // Only success resolves. A failure shows its message and leaves the dialog
                // unsettled, so the user can try again.
                return TavrinStore.confirmOrganizationInvite({ hash, password, userShortId }).then(
                  (response?: { email?: string }) => {
                    resolve();
                    $state.go('login', { email: response?.email });
                  },
                  (error) => errorMessage$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')),
                );
              });
            }),
          }),
    ),
  )

  /** Lets a user accept that an organization manages their account, after typing a phrase. */
  .factory(
    'OrganizationAcquisitionDialog',
    inject(
      ['$state', '$translate', 'TavrinConfirmService', 'TavrinStore', 'TavrinUiDialogService'],
      ($state, $translate, TavrinConfirmService, TavrinStore, TavrinUiDialogService) =>
        ({ hash, organization }) => {
          const title = $translate.instant('JOIN_ORGANIZATION', { organization: organization.name });
          // The phrase is translated, so what has to be typed depends on the user's language.
          const phrase = $translate.instant('ORGANIZATION_ACQUISITION_CONFIRMATION_TEXT');

          return TavrinUiDialogService.createDialog({
            title,
            isForm: false,
            dialogClassNames: ['tavrin-ui-dialog--medium'],
            templateUrl: '/lazy-modules/tavrin.dialogs/organization-acquisition-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const confirmation$ = ObservableValue('');
              const errorMessage$ = ObservableValue<string | null>(null);
              // True while the request runs. It blocks a second request and keeps the dialog from
              // being closed.
              const isInProgress$ = ObservableValue(false);

              async function confirm() {
                if (isInProgress$.getValue()) return;
                const isTyped = confirmation$.getValue().toLowerCase() === phrase.toLowerCase();
                // Set before the confirmation is requested, so a correct phrase clears the old
                // error at once, and a wrong one never gets as far as the second question.
                errorMessage$.setValue(isTyped ? null : $translate.instant('ORGANIZATION_ACQUISITION_CONFIRMATION_INVALID'));
                const text = $translate.instant('ORGANIZATION_ACQUISITION_CONFIRM_MESSAGE');
                if (!isTyped || !(await TavrinConfirmService.confirmAsBoolean({ title, text, okButtonClass: 'tavrin-button-danger' })))
                  return;

                // Set only after the confirmation, so declining it leaves nothing to reset.
                isInProgress$.setValue(true);
                try {
                  // `finally` resets the flag before the navigation below. Otherwise the close
                  // handler would still ignore a close caused by the state change.
                  await TavrinStore.confirmOrganizationAcquisition({ hash, organizationId: organization.id }).finally(() =>
                    isInProgress$.setValue(false),
                  );
                  // Replaces the history entry, so that going back does not return to the accepted
                  // invitation, and reloads the states even if they are already active.
                  $state.go('index', {}, { location: 'replace', reload: true });
                } catch (failure) {
                  // A rejection of the alert is swallowed, because `confirm` has nothing left to
                  // do after it.
                  await TavrinConfirmService.alert({
                    title: nameError(failure) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.NAME'),
                    text: describeError(failure) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'),
                  }).catch(() => {});
                }
              }
              expose($scope, { organization, phrase, confirmation$, errorMessage$, isInProgress$, confirm });

              $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve }) => {
                // Leaves the dialog unsettled during the request and on submit, since accepting
                // goes through `confirm` alone.
                if (isInProgress$.getValue() || isSubmit) return;
                // If a state change closes the dialog, the user is already on the way elsewhere,
                // and going to the index would override that.
                if (reasonToClose !== $dialog.reasonsToClose.stateChange) $state.go('index');
                // Resolves whether or not the user accepted, so the result does not tell the
                // caller which it was.
                resolve();
              });
            }),
          });
        },
    ),
  );
