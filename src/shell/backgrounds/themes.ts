/*
 * Translates between the theme of a background, the class on the body and the flags for dark and
 * transparent. Lookups go through one table with the light theme as fallback, and
 * `getThemeFromSettings` leads back from flags to a theme. The functions keep no state and return
 * copies instead of changing a background.
 */
import { backgroundStyles, backgroundThemes, backgroundTypes } from '../../shared/constants/backgrounds';
import type { Background } from '../../shared/records';
import type { BackgroundSettings } from '../contracts';

type Theme = Background['theme'];
type ThemeFlags = Pick<BackgroundSettings, 'dark' | 'transparent'>;

const { LIGHT, LIGHT_TRANSPARENT, DARK, DARK_TRANSPARENT, TRON, MATRIX, IRON_MAN } = backgroundThemes;

/** The class of the body, which is also the name of the theme's style sheet. */
const themes: Record<Theme, { className: string; dark?: true; transparent?: true }> = {
  [LIGHT]: { className: 'tavrin-light-theme' },
  [LIGHT_TRANSPARENT]: { className: 'tavrin-light-transparent-theme', transparent: true },
  [DARK]: { className: 'tavrin-dark-theme', dark: true },
  [DARK_TRANSPARENT]: { className: 'tavrin-dark-transparent-theme', dark: true, transparent: true },
  [TRON]: { className: 'tavrin-tron-theme' },
  [MATRIX]: { className: 'tavrin-matrix-theme' },
  [IRON_MAN]: { className: 'tavrin-iron-man-theme' },
};

/**
 * Lets `showTheme` remove whichever theme class is set before it adds the new one.
 */
export const themeClassNames = Object.values(themes).map(({ className }) => className);
export const lightClassName = themes[LIGHT].className;

/**
 * A missing background or a theme that is not in the table counts as light, so callers always get
 * an entry.
 */
const themeOf = (background?: Pick<Background, 'theme'> | null) => (background && themes[background.theme]) || themes[LIGHT];

export const getThemeClassName = (background: Pick<Background, 'theme'>) => themeOf(background).className;
/**
 * The themes without flags in the table, such as `TRON`, count as neither dark nor transparent.
 */
export const isDark = (background?: Pick<Background, 'theme'> | null) => themeOf(background).dark ?? false;
export const isTransparent = (background?: Background | null) => themeOf(background).transparent ?? false;

export function getThemeFromSettings({ dark, transparent }: ThemeFlags): Theme {
  if (dark) return transparent ? DARK_TRANSPARENT : DARK;
  return transparent ? LIGHT_TRANSPARENT : LIGHT;
}

/** Applies the user's settings to a background. Special themes are not changed. */
export function mergeWithSettings(background: Background, settings: ThemeFlags, transparentByDefault: boolean): Background {
  if (background.type === backgroundTypes.ADMIN_THEMES) return background;
  const dark = settings.dark ?? isDark(background);
  // The background's own transparency is not consulted, unlike its darkness above. With empty
  // settings and `transparentByDefault` true, a `DARK` background becomes `DARK_TRANSPARENT`.
  const transparent = settings.transparent ?? transparentByDefault;
  return { ...background, theme: getThemeFromSettings({ dark, transparent }) };
}

/** Returns the same background with an opaque theme. */
export const makeOpaque = (background: Background): Background =>
  isTransparent(background) ? { ...background, theme: getThemeFromSettings({ dark: isDark(background) }) } : background;

/**
 * Each property returned here must also be in `writtenStyles` of the background view, or it would
 * outlast a change of background.
 */
export const getDisplayStyles = ({ style }: Pick<Background, 'style'>): Record<string, string> =>
  style === backgroundStyles.TILE
    ? { 'background-size': 'auto', 'background-repeat': 'repeat' }
    : { 'background-size': 'cover', 'background-position': 'center' };

/**
 * The quotes and escapes of `JSON.stringify` keep spaces and brackets in the URL from ending the
 * CSS value.
 */
export const toCssUrl = (url: string) => `url(${JSON.stringify(url)})`;
