import { expose } from '../../binding/screen';
import '/templates/AccessManagement/browser-not-supported.html';
import { inject } from '../../framework/injectables';
import { serviceSettings } from '../serviceSettings';

const browsers = [
  { id: 'chrome', name: 'Google Chrome' },
  { id: 'firefox', name: 'Mozilla Firefox' },
  { id: 'safari', name: 'Apple Safari' },
  { id: 'internetExplorer', name: 'Microsoft Internet Explorer (Version 10 & 11)' },
  { id: 'edge', name: 'Microsoft Edge' },
] as const;

/** Shown in browsers that cannot run the client. */
export const browserNotSupportedState = {
  url: '/browser-not-supported',
  views: {},
  onEnter: inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => {
    void TavrinUiDialogService.createDialog({
      title: $translate.instant('BROWSER_NOT_SUPPORTED.HEADING'),
      templateUrl: '/templates/AccessManagement/browser-not-supported',
      controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
        $dialog.setCloseHandler(() => {});
        expose($scope, {
          browsers: browsers.map(({ id, name }) => ({
            name,
            iconClassNames: 'tvi tvi-download',
            link: serviceSettings.supportedBrowserLinks[id],
          })),
        });
      }),
    }).open();
  }),
};
