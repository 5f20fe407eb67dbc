/*
 * Builds the rows of the settings list for the current edition and exposes them with its name and
 * icon. A row consists of a title, an icon and a function that makes its dialog. The app type
 * decides between the full list and the short one, and the device decides about the help.
 */
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { TavrinControlsShared } from '../../../shared/constants';

/** The user settings of the current edition. Each row opens a page next to the list. All editions have themes and an archive. */
module('tavrin.apps').component('tavrinFendraAppSettings', {
  templateUrl: '/apps/fendra/templates/tavrin-fendra-app-settings',
  controller: inject(
    [
      '$attrs',
      '$scope',
      'SharedAppLogic',
      'TavrinProfileTabs',
      'appConfig',
      'globals',
      'tavgularComponentBindings',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    ($attrs, $scope, SharedAppLogic, TavrinProfileTabs, appConfig, { appType }, tavgularComponentBindings, isOnPhone, { makeDialog }) => {
      // The initial tab is read once, when the rows are built, to decide whether the first page
      // opens by itself.
      const { initialTabId, dialogContainerKey } = tavgularComponentBindings<{ initialTabId?: string; dialogContainerKey?: string }>(
        $scope,
        $attrs,
        {
          initialTabId: '*',
          dialogContainerKey: '*',
        },
      );
      // May be absent if an edition registers no help; the phone's list then has no row for it.
      const HelpDialog = appConfig.getInContext('HelpDialog');

      // The theme and the archive are defined outside generalRows because both lists contain them.
      const theme = { title: 'PROFILE.TABS.THEME', icon: 'tvi tvi-theme-o', open: makeDialog('tavrin.dialogs', 'UserThemeDialog') };
      const archive = { title: 'GLOBAL_SEARCH.ARCHIVE', icon: 'tvi tvi-archive', open: makeDialog('tavrin.dialogs', 'UserArchiveDialog') };
      // A function, so that the dialogs of the general edition are requested only if its list is
      // needed. For pemmo, for instance, it is never called.
      const generalRows = () => [
        {
          title: 'APP_SETTINGS',
          icon: 'tvi tvi-settings',
          open: makeDialog('tavrin.fendra.dialogs', 'FendraGeneralAppSettingsDialog'),
          isOpenAtFirst: initialTabId === TavrinProfileTabs.appSettings.id,
        },
        theme,
        {
          title: 'PROFILE.TABS.NOTIFICATIONS',
          icon: 'tvi tvi-notifications-o',
          open: appConfig.getInContext('NotificationSettingsDialog'),
        },
        archive,
        {
          title: 'PROFILE.TABS.OFFLINE_STORAGE',
          icon: 'tvi tvi-download',
          open: makeDialog('tavrin.fendra.dialogs', 'FendraAppSettingsOfflineDialog'),
        },
        {
          title: 'PROFILE.TABS.ADD_ONS',
          icon: 'tvi tvi-integrations',
          open: makeDialog('tavrin.dialogs', 'TavrinUserAddonsDialog'),
          classNames: 'tavrin-addons-menu-row',
        },
        // on other devices, the help is in the navigation
        ...(isOnPhone && HelpDialog ? [{ title: 'PROFILE.TABS.HELP', icon: 'tvi tvi-info', open: HelpDialog }] : []),
      ];

      // The template gets a finished array. A change of the app type or the device afterwards
      // would not alter the rows.
      expose($scope, {
        name: SharedAppLogic.getCurrentAppShortName(),
        iconClassNames: SharedAppLogic.getCurrentAppIconClassNames(),
        dialogContainerKey,
        rows: appType === TavrinControlsShared.apps.fendra.type ? generalRows() : [theme, archive],
      });
    },
  ),
});
