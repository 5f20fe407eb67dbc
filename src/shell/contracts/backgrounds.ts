/*
 * Declares the types for reading and changing the theme and background image, and leaves nothing
 * at run time. Settings pick a background by id and carry two theme flags; they are turned into a
 * loaded record or into a bare theme. Consumers can only observe the active background, and the
 * saving methods return promises because their results arrive later.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Background, CurrentUser } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** A user's background settings for one kind of device. */
export interface BackgroundSettings {
  /** Null means the default background. */
  backgroundId?: number | null;
  /**
   * Optional, so a missing flag can be told apart from an explicit false.
   */
  dark?: boolean;
  transparent?: boolean;
}

interface Choice {
  id: string;
  translateId: string;
}

/** Manages the themes and the background image of the page. */
export interface BackgroundsService {
  readonly BACKGROUND_TYPES: readonly Choice[];
  readonly BACKGROUND_STYLES: readonly Choice[];
  init(): void;
  readonly activeBackground$: ReadOnlyObservableValue<Background | null>;
  isActiveBackgroundDark(): boolean;
  /**
   * Accepts null and undefined, so the value of `activeBackground$` can be passed without a check.
   */
  isDarkBackground(background?: Background | null): boolean;
  isTransparentBackground(background?: Background | null): boolean;
  /** Whether the operating system prefers dark mode. */
  isDarkMode(): boolean;
  areTransparentThemesSupported(): boolean;
  getTransparentDefault(): boolean;
  getBackgroundSettingsForUser(user?: CurrentUser | null): BackgroundSettings;
  /**
   * May resolve with undefined, so check the result before using it.
   */
  getBackgroundForSettings(settings: BackgroundSettings): angular.IPromise<Background | undefined>;
  /**
   * Needs only the two flags, so it returns the theme synchronously, without a background id.
   */
  getThemeFromSettings(settings: Pick<BackgroundSettings, 'dark' | 'transparent'>): Background['theme'];
  updateUserBackgroundSettings(settings: BackgroundSettings): angular.IPromise<unknown>;
  createUserBackground(params: { background: Partial<Background> }): angular.IPromise<Background>;
  createListBackground(params: { listId: number; background: Partial<Background> }): angular.IPromise<Background>;
  updateBackground(background: Pick<Background, 'id'> & Partial<Background>): angular.IPromise<Background>;
  deleteBackground(background: Background): angular.IPromise<null>;
  /** Returns the CSS styles for a small preview. */
  getBackgroundPreviewStyles(background: Background): Record<string, string>;
  previewAdminBackground(background: Background): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    BackgroundsService: BackgroundsService;
    /**
     * The name ends in "Dialog", so it belongs to `DialogName`, and `makeDialog` types its opener
     * as returning a promise of the handle.
     */
    UserThemeDialog: () => DialogHandle;
  }
}
