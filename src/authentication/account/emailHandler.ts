/*
 * Gives the profile settings the list of email addresses, the input for a new one and a details
 * dialog for an existing one. The list follows the current user, so a change is sent to the store
 * or a service and not written into the rows here. Adding an address and making one primary first
 * ask for the password in a lazily loaded dialog. The details dialog wraps the functions for
 * removing and making primary, and closes only when they resolve with true.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { Email } from '../../shared/records';
import { isValidEmail } from '../../shared/utils/names';

/** Manages the user's email addresses in the profile settings until the scope ends. */
export function makeEmailHandler($injector: Injector, scope: angular.IScope) {
  const [$translate, TavrinStore, TavrinConfirmService, ToastService] = [
    $injector.get('$translate'),
    $injector.get('TavrinStore'),
    $injector.get('TavrinConfirmService'),
    $injector.get('ToastService'),
  ];
  const organization$ = $injector.get('TavrinOrganizationService').organizationOfCurrentUser$;
  const emails$ = computed(scope, [$injector.get('AuthenticationService').currentUser$], (user) => user?.emails ?? []);
  const newEmailAddress$ = ObservableValue('');
  const errorMessage$ = ObservableValue<string | null>(null);

  // Rejects when the password dialog is cancelled, which stops the calling function before it
  // sends anything.
  const verifyPassword = async () =>
    (await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'PasswordVerificationDialog')()).open();
  const failure = makeFailureToast($injector, undefined, 'emails');

  async function addNewEmail() {
    const email = newEmailAddress$.getValue().trim();
    if (!isValidEmail(email)) return errorMessage$.setValue($translate.instant('PASSWORD_RESET_INIT.FORM.VALID_EMAIL'));
    // The password is awaited while the argument is built, so after a cancel createEmail is not
    // called and the typed address stays in the input.
    await TavrinStore.dispatch(TavrinStore.currentUser().createEmail({ email, password: await verifyPassword() }));
    newEmailAddress$.setValue('');
  }

  async function removeEmail({ id, email }: Email) {
    await TavrinConfirmService.confirm({
      title: $translate.instant('PROFILE.SETTINGS.EMAIL.CONFIRM_DELETE_TITLE', { email }),
      text: $translate.instant('PROFILE.SETTINGS.EMAIL.CONFIRM_DELETE_TEXT'),
    });
    await TavrinStore.dispatch(TavrinStore.currentUser().deprecateEmail({ emailId: id }));
    // Lets closeAfter close the dialog; a declined confirmation rejects earlier and leaves it
    // open.
    return true;
  }

  /** Resolves with whether it was successful. */
  async function setToPrimary({ id }: Email) {
    // Stays outside the try block, so that cancelling the password dialog reaches the caller and
    // is not shown as a failure.
    const password = await verifyPassword();
    failure.clear();
    try {
      const { needNewsletterConfirmation } = await TavrinStore.setEmailToPrimary({ emailId: id, password });
      const message = $translate.instant('PROFILE.SETTINGS.NEWSLETTER.CONFIRMATION_SENT');
      if (needNewsletterConfirmation) ToastService.create({ type: 'warning', message, showOkayButton: true, timeout: 6000 });
      return true;
    } catch (error) {
      failure.show(error, $translate.instant('PROFILE.SETTINGS.EMAIL.SET_PRIMARY'));
      return false;
    }
  }

  // The alert's promise is not returned, so a caller waits for the request but not until the user
  // closes the alert.
  const resendVerification = ({ id }: Email) => {
    failure.clear();
    return $injector
      .get('UserModelService')
      .resendVerificationEmail(id)
      .then(
        () =>
          void ignoreCancel(
            TavrinConfirmService.alert({
              title: $translate.instant('PROFILE.SETTINGS.EMAIL.RESEND_CONFIRMATION'),
              text: $translate.instant('PROFILE.SETTINGS.EMAIL.VERIFICATION_SENT'),
            }),
          ),
        (error) => failure.show(error, $translate.instant('PROFILE.SETTINGS.EMAIL.RESEND_CONFIRMATION')),
      );
  };

  // An unverified address can be opened in any case, a verified primary one never, and another
  // verified one only if the organization explicitly allows changes.
  const canEmailDetailsBeOpened = ({ isPrimary, isVerified }: Email) =>
    !isVerified || (!isPrimary && organization$.getValue()?.canUsersChangeTheirEmails === true);

  const EmailDetails = (opened: Email) =>
    $injector.get('TavrinUiDialogService').createDialog({
      title: $translate.instant('BUTTONS.SETTINGS'),
      isForm: false,
      templateUrl: '/templates/authentication/profile/email-details-dialog',
      controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
        // find the address by its text, because a new one has no id until the server has responded
        const email$ = computed($scope, [emails$], (emails) => emails.find(({ email }) => email === opened.email) ?? opened);
        // Reads the address at the time of the click, when it may have received its id, and not
        // when the dialog was opened.
        const closeAfter = (change: (email: Email) => Promise<boolean>) => () =>
          ignoreCancel(change(email$.getValue()).then((isDone) => isDone && $dialog.submit()));
        expose($scope, {
          email$,
          mayChange$: computed($scope, [organization$], (organization) => organization?.canUsersChangeTheirEmails !== false),
          resendVerification: () => resendVerification(email$.getValue()),
          setToPrimary: closeAfter(setToPrimary),
          removeEmail: closeAfter(removeEmail),
        });
      }),
    });

  // The rows also depend on organization$ because canEmailDetailsBeOpened reads its value
  // directly.
  return {
    rows$: computed(scope, [emails$, organization$], (emails) =>
      emails.map((email) => ({ ...email, canBeOpened: canEmailDetailsBeOpened(email) })),
    ),
    newEmailAddress$,
    errorMessage$,
    resetErrorMessage: () => errorMessage$.setValue(null),
    addNewEmail: () => ignoreCancel(addNewEmail()),
    EmailDetails,
  };
}
