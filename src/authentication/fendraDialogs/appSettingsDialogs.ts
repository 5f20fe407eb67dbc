/*
 * Provides two settings dialogs, one for general settings and one for the offline storage. The
 * general one derives its switches from `userSettings$` and writes changes through
 * AuthenticationService, so it keeps no copy of its own. The offline one starts with placeholders,
 * fills in the size and the number of lists as the store answers, and can clear the storage, after
 * which the page reloads.
 */
import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { detectBrowser } from '../../binding/browser';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TextId } from '../../shared/textIds';
import { getReadableFileSize } from '../../shared/utils/numbers';

const generalController = inject(
  ['$injector', '$scope', '$translate', 'AuthenticationService', 'TavrinStore', 'ToastService'],
  ($injector, $scope, $translate, AuthenticationService, TavrinStore, ToastService) => {
    const { userSettings$ } = AuthenticationService;
    // include the defaults, so that the switch shows the actual state
    const soundEnabled$ = computed($scope, [userSettings$], ({ soundEnabled }) => soundEnabled === true);
    // Resetting the order stores null, which is not an array, so this turns false and
    // `resetWorkspaceOrder` does nothing from then on.
    const hasOwnOrder$ = computed($scope, [userSettings$], ({ sortedWorkspaceIds }) => Array.isArray(sortedWorkspaceIds));
    expose($scope, {
      soundEnabled$,
      hasOwnOrder$,
      // Inverts the displayed value rather than the stored one, so a missing setting counts as off
      // and becomes true.
      toggleSound: () => AuthenticationService.updateUserSettings({ soundEnabled: !soundEnabled$.getValue() }),
      resetWorkspaceOrder: () => hasOwnOrder$.getValue() && AuthenticationService.updateUserSettings({ sortedWorkspaceIds: null }),
      resetOnboarding: () =>
        announceWhenSaved(
          $injector,
          () => TavrinStore.dispatch(TavrinStore.currentUser().resetOnboarding()),
          () =>
            ToastService.create({
              type: 'success',
              message: $translate.instant('PROFILE.SETTINGS.ONBOARDING.SUCCESS'),
              showOkayButton: true,
            }),
        ),
    });
  },
);

/**
 * Stays empty and only supplies the type. The value of `isSupported` comes from the `resolve`
 * entry of the same name in the dialog below.
 */
const locals = {} as { isSupported: boolean };

const offlineController = inject(
  ['$injector', '$scope', '$translate', '$window', 'TavrinConfirmService', 'TavrinStore', local(locals, 'isSupported')],
  ($injector, $scope, $translate, $window, TavrinConfirmService, TavrinStore, isSupported) => {
    const t = (id: TextId) => $translate.instant(id);
    const { system, systemVersion } = detectBrowser($window.navigator.userAgent);
    const size$ = ObservableValue(t('PROFILE.OFFLINE.SIZE_STRING.LOADING'));
    const amount$ = ObservableValue(0);
    const cleared$ = ObservableValue(false);

    TavrinStore.getSizeOfStorageInBytes().then(
      (bytes) => size$.setValue(getReadableFileSize(bytes)),
      () => size$.setValue(t('PROFILE.OFFLINE.SIZE_STRING.ERROR')),
    );
    if (isSupported) {
      // Counts only lists that have been synchronized: `{ 1: { wasSynchronizedAtLeastOnce: true },
      // 2: {} }` gives 1. After a failure the amount remains 0.
      TavrinStore.getActiveListSynchronizations().then(
        (all: Record<number, { wasSynchronizedAtLeastOnce?: boolean }>) =>
          amount$.setValue(Object.values(all).filter(({ wasSynchronizedAtLeastOnce }) => wasSynchronizedAtLeastOnce).length),
        console.warn,
      );
    }

    // Returns the warning to confirm before clearing, or null if there is none. Unsaved changes
    // come first because clearing could lose them, so somebody who is offline with a filled queue
    // reads about the changes.
    async function findRisk() {
      if (!(await TavrinStore.isQueueEmpty())) return t('PROFILE.OFFLINE.CLEAR_STORAGE.UNSAVED_CHANGES');
      return TavrinStore.isOnline() ? null : t('PROFILE.OFFLINE.CLEAR_STORAGE.OFFLINE');
    }

    // `device` leaves out a missing version, so the system's name then stands alone; without a
    // system, it says that the device is unknown.
    expose($scope, {
      isSupported,
      device: system ? [system, systemVersion].filter(Boolean).join(' ') : t('PROFILE.OFFLINE.UNKNOWN'),
      size$,
      cleared$,
      clearText$: computed($scope, [amount$], (amount) => $translate.instant('PROFILE.OFFLINE.CLEAR_COLLECTIONS', { amount })),
      async clear() {
        if (!isSupported || cleared$.getValue()) return;
        // The risk is determined at the time of the click, because the queue and the connection
        // can change while the dialog is open. Without a risk, the storage is cleared without a
        // question.
        const [title, text] = [t('PROFILE.OFFLINE.CLEAR_STORAGE.TITLE'), await findRisk()];
        if (
          text &&
          !(await TavrinConfirmService.confirmAsBoolean({ title, text, okButtonText: title, okButtonClass: 'tavrin-button-danger' }))
        )
          return;
        // Begins after the confirmation, so declining it doesn't count as an attempt.
        const tellFailure = startAttempt($injector, { textId: 'PROFILE.OFFLINE.CLEAR_STORAGE.ERROR' });
        try {
          await TavrinStore.clearOfflineStorage();
          // Scheduled only once clearing has succeeded. The half second leaves time to show
          // `cleared$`, which also blocks another click until the reload.
          setTimeout(() => $window.location.reload(), 500);
          cleared$.setValue(true);
        } catch (error) {
          console.warn(error);
          tellFailure();
        }
      },
    });
  },
);

lazyModule('tavrin.fendra.dialogs')
  .factory(
    'FendraGeneralAppSettingsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('APP_SETTINGS'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.fendra.dialogs/general-app-settings-dialog',
            controller: generalController,
          }),
    ),
  )
  .factory(
    'FendraAppSettingsOfflineDialog',
    inject(
      ['$translate', 'TavrinStore', 'TavrinUiDialogService'],
      ($translate, TavrinStore, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('PROFILE.TABS.OFFLINE_STORAGE'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.fendra.dialogs/app-settings-offline-dialog',
            resolve: { isSupported: () => TavrinStore.isIndexedDBSupported() },
            controller: offlineController,
          }),
    ),
  );
