/*
 * Builds the dialog for the user's own profile, along with the privacy dialog that opens from it.
 * The main controller combines the current user, the primary organization, and handlers for the
 * email address and the newsletter. The privacy controller lets the user choose a right, request
 * and copy personal data, or delete the account. Both controllers share `deleteProfileUser`, and
 * both wrap it in `ignoreCancel`.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { makeToggle } from '../../binding/makeToggle';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { CurrentUser } from '../../shared/records';
import { makeEmailHandler } from './emailHandler';

/**
 * Keeps the last known subscription in `stored$`, apart from the loading state in `state$`.
 * `makeToggle` derives the exposed value from `stored$` and calls the function below with the
 * wanted value.
 */
function makeNewsletterHandler($injector: Injector, scope: angular.IScope) {
  const stored$ = ObservableValue(false);
  const state$ = ObservableValue<'loading' | 'ready' | 'failed'>('loading');
  const toast = (id: string, options: object) =>
    $injector.get('ToastService').create({ message: $injector.get('$translate').instant(id), showOkayButton: true, ...options });
  $injector
    .get('TavrinStore')
    .currentUser()
    .loadNewsletterStatus()
    .then(
      (status) => {
        // Set before the state becomes 'ready', so that whoever waits for that state does not read
        // the initial false.
        stored$.setValue(Boolean(status));
        state$.setValue('ready');
      },
      () => state$.setValue('failed'),
    );

  const failure = makeFailureToast($injector, 'PROFILE.SETTINGS.NEWSLETTER.ERROR');
  const { isOn$, toggle } = makeToggle(scope, stored$, async (isWanted) => {
    failure.clear();
    try {
      await $injector.get('UserModelService').updateNewsletterStatusForMe(isWanted);
      // Reached only after the server has accepted the change. If the update fails, `stored$`
      // keeps its earlier value and a toast shows the error.
      stored$.setValue(isWanted);
      // Also leaves the 'failed' state: after a successful update the status is known, even if
      // loading it went wrong before.
      state$.setValue('ready');
      if (isWanted) toast('PROFILE.SETTINGS.NEWSLETTER.CONFIRMATION_SENT', { timeout: 6000 });
      else toast('PROFILE.SETTINGS.NEWSLETTER.SUCCESS_DISABLE', { type: 'success', timeout: 6000 });
    } catch (error) {
      failure.show(error);
    }
  });
  return { isSubscribed$: isOn$, state$, toggleStatus: toggle };
}

/** Lets the user transfer lists to others, and then asks for confirmation. */
async function deleteProfileUser($injector: Injector) {
  const { makeDialog } = $injector.get('tavrinLazyLoad');
  // The first dialog factory may return nothing, in which case this step is skipped. If the opened
  // dialog rejects, the function ends here and the deletion dialog does not open.
  await (await makeDialog('tavrin.dialogs', 'OwnershipTransferBeforeAccountDeletionDialog')())?.open();
  await (await makeDialog('tavrin.user.profile', 'AccountDeletionDialog')()).open();
}

/**
 * The labels are text ids, which is why the select dialog gets `translateOptions`. The first entry
 * is preselected.
 */
const rights = [
  { id: 'inform', label: 'PROFILE.SETTINGS.PRIVACY.RIGHT_OF_ACCESS' },
  { id: 'transfer', label: 'PROFILE.SETTINGS.PRIVACY.RIGHT_OF_PORTABILITY' },
  { id: 'delete', label: 'PROFILE.SETTINGS.PRIVACY.RIGHT_TO_BE_FORGOTTEN' },
];

const privacyController = inject(
  ['$injector', '$scope', 'tavrinLazyLoad', 'TavrinRest', 'TavrinUrlService', 'utils'],
  ($injector, $scope, { makeDialog }, TavrinRest, TavrinUrlService, utils) => {
    const failure = makeFailureToast($injector, undefined, 'profile');
    const right$ = ObservableValue(rights[0]);
    const personalData$ = ObservableValue<object | null>(null);
    const isLoading$ = ObservableValue(false);
    const wasCopied$ = ObservableValue(false);
    expose($scope, {
      right$,
      organization$: $injector.get('TavrinOrganizationService').organizationOfCurrentUser$,
      isLoading$,
      wasCopied$,
      personalDataText$: computed($scope, [personalData$], (data) => data && JSON.stringify(data, null, 2)),
      portabilityUrl: TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.privacyPolicy!),
      getRightDialog: () =>
        makeDialog(
          'tavrin.dialogs',
          'TavrinUiSelectDialog',
        )({
          titleTranslateId: 'PROFILE.SETTINGS.PRIVACY.CHOOSE_RIGHT',
          options: rights,
          key: 'id',
          displayKey: 'label',
          translateOptions: true,
          initialOption: right$.getValue(),
        }),
      async requestPersonalData() {
        // The observable doubles as a lock: a second request is ignored while the first one is
        // running.
        if (isLoading$.getValue()) return;
        isLoading$.setValue(true);
        failure.clear();
        // Both outcomes are handled here, so the loading state ends after a failure as well. Data
        // from an earlier request stays on display then.
        await TavrinRest.get<object>('users/me/personal-data').then(
          (data) => personalData$.setValue(data),
          (error) => failure.show(error, $injector.get('$translate').instant('PROFILE.SETTINGS.PRIVACY.REQUEST_PERSONAL_DATA')),
        );
        isLoading$.setValue(false);
      },
      // Copies the compact form, while the displayed text is indented by two spaces. `wasCopied$`
      // changes only if copying succeeds.
      copy: () => utils.copyToClipboard(JSON.stringify(personalData$.getValue())).then(() => wasCopied$.setValue(true)),
      deleteProfileUser: () => ignoreCancel(deleteProfileUser($injector)),
    });
  },
);

const controller = inject(
  [
    '$injector',
    '$scope',
    '$translate',
    'AuthenticationService',
    'tavrinLazyLoad',
    'TavrinOrganizationService',
    'TavrinStore',
    'TavrinUiDialogService',
  ],
  ($injector, $scope, $translate, { currentUser$ }, { makeDialog }, organizations, TavrinStore, { createDialog }) => {
    const organization$ = organizations.organizationOfCurrentUser$;
    const showOrganizationSettings$ = ObservableValue(false);
    // Without an organization the settings are hidden, and the service is not asked.
    const followRight = async () => {
      const organization = organization$.getValue();
      const canManage =
        organization !== null && (await organizations.canCurrentUserManageOrganization({ organizationId: organization.id }));
      // The organization may have changed during the check. If A is replaced by B while the answer
      // for A is pending, that answer is dropped, and the run started for B decides.
      if (organization === organization$.getValue()) showOrganizationSettings$.setValue(canManage);
    };
    onScopeEnd($scope, organization$.stream(followRight));
    // Needs a current organization, because the id is read without a check for null. Without
    // `initialTab`, no particular tab is requested.
    const openOrganizationSettings = (initialTab?: 'users') =>
      ignoreCancel(organizations.openOrganizationSettingsDialog({ organizationId: organization$.getValue()!.id, initialTab }));

    expose($scope, {
      currentUser$,
      organization$,
      showOrganizationSettings$,
      organizationInformation$: computed($scope, [organization$], (organization) =>
        [
          $translate.instant('USER_COUNT', { users: organization?.volumeDetails?.userIds?.length || 1 }),
          $translate.instant('PRIMARY_ORGANIZATION_LABEL'),
        ].join(' · '),
      ),
      emailHandler: makeEmailHandler($injector, $scope),
      newsletterHandler: makeNewsletterHandler($injector, $scope),
      updateUser: (updates: Partial<CurrentUser>) => TavrinStore.dispatch(TavrinStore.currentUser().update(updates)),
      // Wrapped in a function without parameters, so that nothing the template passes can end up
      // as `initialTab`.
      openOrganizationSettings: () => openOrganizationSettings(),
      openOrganizationMembers: () => openOrganizationSettings(organizations.organizationSettingTabs.users),
      UserOrganizationsDialog: makeDialog('tavrin.dialogs', 'UserOrganizationsDialog'),
      // Creates a new dialog on each call, so the privacy controller starts with the first right
      // selected and without personal data.
      PrivacyDialog: () =>
        createDialog({
          title: $translate.instant('PROFILE.SETTINGS.PRIVACY.PRIVACY_DIALOG_TITLE'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/privacy-dialog',
          controller: privacyController,
        }),
      deleteProfileUser: () => ignoreCancel(deleteProfileUser($injector)),
    });
  },
);

lazyModule('tavrin.dialogs').factory(
  'UserProfileSettingsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('PROFILE.TABS.PROFILE'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/user-profile-settings-dialog',
          controller,
        }),
  ),
);
