/*
 * Keeps the status bar, the web view's background and the iOS keyboard in step with the active
 * background theme. Setup first decides whether the page extends beneath the bar, then a stream of
 * backgrounds applies the matching appearance. The bar has exceptions for some devices, while the
 * page follows the theme alone.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { backgroundThemes } from '../../shared/constants/backgrounds';
import { getPhoneShell } from '../../shell/contracts/phoneShell';

const light = { style: 'default', color: '#f7f7f7' } as const;
const dark = { style: 'lightContent', color: '#0c0c0c' } as const;

const appearances: Record<string, { style: 'default' | 'lightContent'; color: string }> = {
  [backgroundThemes.DARK]: dark,
  [backgroundThemes.DARK_TRANSPARENT]: dark,
  [backgroundThemes.TRON]: { ...dark, color: '#1B4D66' },
  [backgroundThemes.MATRIX]: { ...dark, color: '#11201A' },
  [backgroundThemes.IRON_MAN]: { ...dark, color: '#130402' },
};
/**
 * Themes without an entry above, or no theme, get the light appearance.
 */
const appearanceOf = (theme: string | null | undefined) => appearances[theme ?? ''] ?? light;

module('tavrin.mobile').factory(
  'TavrinMobileStatusBarService',
  inject(
    ['BackgroundsService', 'TavrinMobileService', 'tavrinIsOnMobilePhone', 'tavrinIsOnTablet'],
    (BackgroundsService, TavrinMobileService, isOnPhone, isOnTablet) => ({
      onDeviceReady() {
        const { statusBar, device, webView, keyboard } = getPhoneShell();
        if (!statusBar) return;

        // Drawing beneath the bar needs its height as a CSS variable, so both CSS variables and
        // getHeight are required.
        const isOverlay = CSS.supports('color', 'var(--color)') && Boolean(statusBar.getHeight);
        if (isOverlay) {
          const setHeight = (height: number) => document.documentElement.style.setProperty('--mobile-status-bar-height', `${height}px`);
          const measure = () => void statusBar.getHeight?.().then(setHeight, console.error);
          measure();
          window.addEventListener('resize', measure);
          statusBar.overlayWebView();
        } else statusBar.show();

        function getBarAppearance(theme: string | null | undefined) {
          // Before Android 6, the icons in the status bar are always white.
          const isOldAndroid = TavrinMobileService.isAndroid() && !(Number.parseFloat(device?.version ?? '') >= 6);
          if (isOldAndroid || isOnTablet || (isOnPhone && theme === backgroundThemes.LIGHT_TRANSPARENT)) return dark;
          const appearance = appearanceOf(theme);
          // Here the default style follows the system, which in dark mode would show white icons on white.
          const followsSystem = TavrinMobileService.isIOS() && !statusBar?.getHeight && appearance.style === 'default';
          return followsSystem && BackgroundsService.isDarkMode() ? dark : appearance;
        }

        BackgroundsService.activeBackground$.stream((background) => {
          const bar = getBarAppearance(background?.theme);
          statusBar.setStyle(bar.style);
          // In overlay mode the page shows through behind the bar, so only the icon style is set.
          if (!isOverlay) statusBar.setBackgroundColor(bar.color);

          // Deliberately skips getBarAppearance: a tablet with a light theme gets the dark bar but
          // a page background of #f7f7f7.
          const page = appearanceOf(background?.theme);
          webView?.setBackgroundColor(page.color);
          if (TavrinMobileService.isIOS()) keyboard?.setAppearance?.(page.style === 'lightContent' ? 'dark' : 'light');
        });
      },
    }),
  ),
);
