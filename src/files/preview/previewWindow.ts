import type { Injector } from '../../framework/injectables';
import type { DialogOptions } from '../../ui/contracts';

const darkTheme = 'tavrin-dark-theme';

export const previewWindowOptions = (): DialogOptions => ({
  isForm: false,
  showHeader: false,
  windowClassNames: ['tavrin-ui-dialog-window--full-screen'],
  dialogClassNames: ['tavrin-file-preview-dialog'],
});

/** Inserted before all other style sheets, so that it does not override the user's own dark theme. */
function loadDarkTheme($injector: Injector) {
  if (document.getElementById(darkTheme)) return;
  const href = $injector.get('TavrinUrlService').getStaticStylePath(`/css/${darkTheme}.css`);
  document.head.prepend(Object.assign(document.createElement('link'), { id: darkTheme, rel: 'stylesheet', href }));
}

/** Shows images with the dark theme, regardless of the user's theme. */
export function setDarkWindow(scope: angular.IScope, $injector: Injector, page: JQLite, isDark: boolean) {
  if (isDark) loadDarkTheme($injector);
  // The first call happens before the page is inserted into its window.
  scope.$applyAsync(() => page.closest('.tavrin-ui-dialog-window').toggleClass(`tavrin-file-preview-dialog--dark ${darkTheme}`, isDark));
}
