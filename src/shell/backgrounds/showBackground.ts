import type { Background } from '../../shared/records';
import { getDisplayStyles, getThemeClassName, isDark, lightClassName, themeClassNames, toCssUrl } from './themes';

interface Options {
  getStyleSheetUrl(themeClassName: string): string;
  /** Resolves with a URL that the browser can display. */
  loadImage(background: Background): PromiseLike<string>;
  /** Whether the page keeps its own colour. */
  isColourless(): boolean;
}

const writtenStyles = ['background-image', 'background-size', 'background-repeat', 'background-position', 'background-color'];

/**
 * Shows backgrounds: loads the style sheet of the theme and sets its class on the body, and sets colour and image on the element
 * behind the page.
 */
export function makeBackgroundView({ getStyleSheetUrl, loadImage, isColourless }: Options) {
  const sheet = document.createElement('link');
  sheet.rel = 'stylesheet';
  // paper is white in all themes
  sheet.media = 'screen';
  document.head.append(sheet);
  const element = document.querySelector<HTMLElement>('.tavrin-background');
  let shown: Background;

  function showTheme(background: Pick<Background, 'theme'>) {
    const className = getThemeClassName(background);
    // the light theme is part of the page
    if (className !== lightClassName) {
      const url = getStyleSheetUrl(className);
      if (sheet.getAttribute('href') !== url) sheet.setAttribute('href', url);
    }
    document.body.classList.remove(...themeClassNames);
    document.body.classList.add(className, 'tavrin-theme-loaded');
    try {
      // read by startTheme.js
      localStorage.setItem('tavrin-start-theme', isDark(background) ? 'dark' : 'light');
    } catch {
      // some frames have no access to the storage
    }
  }

  async function showImage(background: Background) {
    try {
      const url = await loadImage(background);
      // ignore the image if another background was selected in the meantime
      if (background === shown) element?.style.setProperty('background-image', toCssUrl(url));
    } catch (error) {
      // the colour is still visible
      console.error('The picture of the background could not be loaded.', error);
    }
  }

  return {
    showTheme,
    show(background: Background) {
      shown = background;
      showTheme(background);
      if (!element) return;
      for (const name of writtenStyles) element.style.removeProperty(name);
      for (const [name, value] of Object.entries(getDisplayStyles(background))) element.style.setProperty(name, value);
      if (background.colorHex && !isColourless()) element.style.setProperty('background-color', background.colorHex);
      if (background.fileId) void showImage(background);
    },
    /** Keeps the background image's height while the phone's keyboard makes the page smaller. */
    holdHeight: () => element?.style.setProperty('height', `${document.body.offsetHeight}px`),
    releaseHeight: () => element?.style.removeProperty('height'),
  };
}
