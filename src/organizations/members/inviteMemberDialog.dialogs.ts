/*
 * Asks for the email address and name of a person to invite, and resolves with both. It sends
 * nothing itself; the caller receives the invite. The fields start with what is known about the
 * user, and the close handler validates them when the form is submitted.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Invite } from '../../workspaces/contracts';

const submitReason = 'submit-member-invite';

lazyModule('tavrin.dialogs').factory(
  'InviteMemberDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ user = {} } = {}) =>
        TavrinUiDialogService.createDialog<Invite>({
          title: $translate.instant('ADD_MEMBER_DIALOG.INVITE_MEMBER'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/invite-member-dialog',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          controller: inject(['$dialog', '$scope', 'utils'], ($dialog, $scope, utils) => {
            const { isValidEmail, guessFullnameFromEmail, validateFullname } = utils;
            const email$ = ObservableValue<string>(user.email ?? '');
            // A given name wins. Otherwise the name is guessed from the address if that is valid,
            // and stays empty if not.
            const name$ = ObservableValue<string>(user.name || (isValidEmail(user.email) ? guessFullnameFromEmail(user.email) : ''));
            const wasTried$ = ObservableValue<boolean>(false);
            const translate = (id: string | null) => (id ? $translate.instant(id) : null);

            expose($scope, {
              email$,
              name$,
              wasTried$,
              emailError$: computed($scope, [email$], (email) =>
                translate(isValidEmail(email) ? null : 'PASSWORD_RESET_INIT.FORM.VALID_EMAIL'),
              ),
              nameError$: computed($scope, [name$], (name) => translate(validateFullname(name))),
              send: () => $dialog.submit(submitReason),
            });

            $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
              if (reasonToClose !== submitReason) return reject();
              const email = email$.getValue();
              // Fills an empty name before the validation below, so a valid address can be enough.
              // The guess also appears in the field.
              if (!name$.getValue()) name$.setValue(guessFullnameFromEmail(email));
              const name = name$.getValue();
              // `validateFullname` returns the text id of an error, so a falsy result means that
              // the name is valid.
              if (isValidEmail(email) && !validateFullname(name)) return resolve({ name, email });
              // Neither resolves nor rejects, so the user can correct the fields and submit again.
              return wasTried$.setValue(true);
            });
          }),
        }),
  ),
);
