/*
 * Provides the dialog in which users delete their own account. The controller loads the succession
 * record to show its organizations, and collects a password or a typed confirmation together with
 * an optional reason. Deletion goes through the store first. Only when that has succeeded is the
 * device cleared and the page left, so a refused request changes nothing locally.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Succession } from '../../shared/records';

const reasonIds = {
  OTHER_TAVRIN_ACCOUNT: 'DELETE_ACCOUNT_CONFIRMATION.REASONS.OTHER_TAVRIN_ACCOUNT',
  JUST_EVALUATING: 'DELETE_ACCOUNT_CONFIRMATION.REASONS.JUST_EVALUATING',
  OTHER_TOOL: 'DELETE_ACCOUNT_CONFIRMATION.REASONS.OTHER_TOOL',
  NEED_MORE_FEATURES: 'DELETE_ACCOUNT_CONFIRMATION.REASONS.NEED_MORE_FEATURES',
  OTHER: 'DELETE_ACCOUNT_CONFIRMATION.REASONS.OTHER',
};

const controller = inject(
  ['$scope', '$state', '$translate', '$window', 'AuthenticationService', 'globals', 'tavrinLazyLoad', 'TavrinRest', 'TavrinStore'],
  ($scope, $state, $translate, $window, { currentUser }, { isMobileApp }, { makeDialog }, TavrinRest, TavrinStore) => {
    const { isPasswordGenerated } = currentUser!;
    const confirmationText = $translate.instant('DELETE_ACCOUNT_CONFIRMATION.CONFIRMATION_TEXT');
    const reasons = Object.entries(reasonIds).map(([id, translateId]) => ({ id, value: $translate.instant(translateId) }));
    const [password$, confirmationText$, customReason$] = [ObservableValue(''), ObservableValue(''), ObservableValue('')];
    const reasonToLeave$ = ObservableValue<(typeof reasons)[number] | null>(null);
    const inProgress$ = ObservableValue(false);
    // Users with a generated password type the confirmation text instead, and it must match
    // exactly, including case and spaces. For the others any non-empty password enables the
    // button, and a wrong one only shows when the deletion is refused.
    const isDisabled$ = computed($scope, [password$, confirmationText$], (password, typed) =>
      isPasswordGenerated ? typed !== confirmationText : !password,
    );

    const loadSuccession = () => TavrinRest.get<Succession>('users/me/succession');
    const { value$: succession$, hasFailed$, reload } = loadResource($scope, TavrinStore.accesses(), loadSuccession);

    async function deleteAccount() {
      // Keeps a second click from sending another deletion while the first one runs.
      if (isDisabled$.getValue() || inProgress$.getValue()) return;
      const chosen = reasonToLeave$.getValue();
      // Only the choice `OTHER` sends what the user has typed. Any other choice sends its
      // translated label, not its id, and without a choice the reason is undefined.
      const reason = chosen?.id === 'OTHER' ? customReason$.getValue() : chosen?.value;
      inProgress$.setValue(true);
      try {
        // do this before deleting any data, because a wrong password must not lose anything
        await TavrinStore.dispatch(TavrinStore.currentUser().delete({ password: password$.getValue(), reason }));
      } catch {
        // the store has reported it
        inProgress$.setValue(false);
        // Leaving here keeps the offline data and the access token, so the user can correct the
        // password and try again.
        return;
      }
      // the account is deleted, even if clearing this device fails
      await TavrinStore.clearOfflineStorage().catch(console.warn);
      // Each step catches its own failure, so the token is cleared even if the storage could not
      // be. `inProgress$` stays true from here on, which blocks another attempt while the page
      // changes.
      await TavrinStore.clearAccessToken().catch(console.warn);
      $window.location.href = $state.href('accountHasBeenDeleted', {});
      if (isMobileApp) $window.location.reload();
    }

    expose($scope, {
      organizations$: computed($scope, [succession$], (succession) => succession?.organizations ?? []),
      hasFailed$,
      reload,
      isPasswordGenerated,
      instruction: $translate.instant('DELETE_ACCOUNT_CONFIRMATION.TYPE_IN_CONFIRMATION_TEXT', { confirmationText }),
      password$,
      confirmationText$,
      customReason$,
      reasonToLeave$,
      inProgress$,
      isDisabled$,
      deleteAccount,
      // A function rather than a finished dialog, so that each opening starts with the reason
      // chosen last.
      getReasonDialog: () =>
        makeDialog(
          'tavrin.dialogs',
          'TavrinUiSelectDialog',
        )({ options: reasons, key: 'id', displayKey: 'value', initialOption: reasonToLeave$.getValue() }),
    });
  },
);

lazyModule('tavrin.user.profile').factory(
  'AccountDeletionDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('DELETE_ACCOUNT_CONFIRMATION.HEADING'),
          isForm: false,
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/lazy-modules/tavrin.user.profile/account-deletion-dialog',
          controller,
        }),
  ),
);
