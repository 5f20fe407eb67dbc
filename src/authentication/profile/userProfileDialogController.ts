/*
 * Drives the profile dialog, where users reach their settings, picture, apps and integrations, and
 * a component that switches the dark theme. Both follow `currentUser$`, and changes to the picture
 * go through the store rather than being written to the user here. Most of the inner dialogs are
 * lazy ones, while the one for the picture is built here and shares `uploadPicture` with the outer
 * dialog.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Background, CurrentUser } from '../../shared/records';
import '/templates/authentication/tavrin-user-profile-dialog.html';

/**
 * The cast gives `initialTab` its type where it is injected below.
 */
const locals = {} as { initialTab: { id: string } | null };

lazyModule('tavrin.user.profile')
  .controller(
    'UserProfileDialogController',
    inject(
      [
        '$dialog',
        '$scope',
        '$translate',
        'AuthenticationService',
        'tavrinIsOnMobilePhone',
        'tavrinLazyLoad',
        'TavrinProfileTabs',
        'TavrinStore',
        'TavrinUiDialogService',
        'ToastService',
        local(locals, 'initialTab'),
      ],
      (
        $dialog,
        $scope,
        $translate,
        { currentUser$ },
        isOnPhone,
        { makeDialog },
        tabs,
        TavrinStore,
        TavrinUiDialogService,
        ToastService,
        initialTab,
      ) => {
        // A requested tab wins. Otherwise the profile opens if master and details fit side by
        // side. If they don't, the id is undefined, no tab is selected at first and both flags
        // below start as false.
        const initialTabId =
          initialTab?.id ?? (TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails() ? tabs.profile.id : undefined);
        const updateUser = (changes: Partial<CurrentUser>) => TavrinStore.dispatch(TavrinStore.currentUser().update(changes));

        // Takes the first file and ignores any others. An empty selection or a file that is not an
        // image ends here without a message, because `file?.type` makes the condition true for a
        // missing file as well.
        async function uploadPicture([file]: Iterable<File>) {
          if (!file?.type.startsWith('image/')) return;
          const toast = ToastService.create({
            title: $translate.instant('FILES.UPLOAD.UPLOADING_FILE'),
            showSpinner: true,
            onClick: false,
          });
          // the store reports a failure
          await TavrinStore.dispatch(TavrinStore.currentUser().uploadProfileImage({ file })).catch(console.warn);
          // The failure is caught above, so the spinner goes away whether or not the upload
          // worked.
          toast.dismiss();
        }

        const ProfilePictureDialog = () =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('PROFILE.SETTINGS.CHANGE_PICTURE'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.user.profile/profile-picture-dialog',
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                currentUser$,
                uploadPicture,
                setIsImagePreferred(isImagePreferred: boolean) {
                  const user = currentUser$.getValue()!;
                  // Sends nothing if the setting would stay the same, or if a user without a
                  // picture asks for it to be preferred. Turning the preference off needs no
                  // picture.
                  if (user.isImagePreferred === isImagePreferred || (isImagePreferred && !user.imageLink)) return undefined;
                  return updateUser({ isImagePreferred });
                },
                // Both fields change in one update, so the user is never left preferring a picture
                // that no longer exists.
                resetProfilePicture: () => currentUser$.getValue()?.imageLink && updateUser({ imageLink: null, isImagePreferred: false }),
              });
            }),
          });

        expose($scope, {
          currentUser$,
          isOnPhone,
          appSettingsInputs: { dialogContainerKey: $dialog.containerKey, initialTabId },
          profileSettingsDialogIsOpen$: ObservableValue(initialTabId === tabs.profile.id),
          integrationsDialogIsOpen$: ObservableValue(initialTabId === tabs.integrations.id),
          uploadPicture,
          ProfilePictureDialog,
          UserProfileSettingsDialog: makeDialog('tavrin.dialogs', 'UserProfileSettingsDialog'),
          UserInstalledAppsDialog: makeDialog('tavrin.dialogs', 'UserInstalledAppsDialog'),
          ProfileAuthenticationDialog: makeDialog('tavrin.dialogs', 'ProfileAuthenticationDialog'),
          ProfileIntegrationsDialog: makeDialog('tavrin.dialogs', 'ProfileIntegrationsDialog'),
        });
      },
    ),
  )
  .component('tavrinAppSettingsDarkThemeToggle', {
    templateUrl: '/lazy-modules/tavrin.user.profile/dark-theme-toggle',
    controller: inject(['$scope', 'AuthenticationService', 'BackgroundsService'], ($scope, { currentUser$ }, backgrounds) => {
      const settings$ = computed($scope, [currentUser$], (user) => backgrounds.getBackgroundSettingsForUser(user));
      const background$ = ObservableValue<Background | undefined>();
      // An explicit `dark` setting wins, even if it is false, because `??` passes on only null and
      // undefined. With `dark` false and a dark background the result is false. Without a setting
      // the background decides.
      const isDark$ = computed(
        $scope,
        [settings$, background$],
        ({ dark }, background) => dark ?? backgrounds.isDarkBackground(background),
      );
      const loadBackground = async () => {
        const settings = settings$.getValue();
        const background = await backgrounds.getBackgroundForSettings(settings);
        // The settings may have changed while the background was loading. A background for older
        // settings is dropped, so a slow answer cannot replace a newer one.
        if (settings === settings$.getValue()) background$.setValue(background);
      };
      onScopeEnd($scope, settings$.stream(loadBackground));
      expose($scope, {
        isDark$,
        // Saves the opposite of what is in effect now, even if that came from the background. From
        // then on `dark` is explicit, and the chosen background is given up.
        toggle: () => backgrounds.updateUserBackgroundSettings({ dark: !isDark$.getValue(), transparent: false, backgroundId: null }),
      });
    }),
  });
