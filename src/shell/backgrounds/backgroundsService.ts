/*
 * Chooses the background of the page and publishes it as a read-only observable, from which a view
 * draws it. The background of the open list comes first, then the user's selection for this kind
 * of device, then a default. All ways of showing a background pass through activate, which removes
 * transparency where it cannot be shown. Nothing is drawn or followed until init has run; from
 * then on, changes of the navigation parameters and of the current user start a new choice. Edits
 * and deletions go to the server first and adjust the active background or the stored selection
 * afterwards.
 */
import { ObservableValue } from '../../binding/observableValue';
import { getImageUrl } from '../../binding/utils/imageUrl';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { backgroundStyles, backgroundTypes } from '../../shared/constants/backgrounds';
import type { Background } from '../../shared/records';
import type { BackgroundSettings, BackgroundsService } from '../contracts';
import { makeBackgroundView } from './showBackground';
import * as themes from './themes';

/**
 * Pairs each id with its translation key: the key TILE in the group DISPLAY_TYPES gives the id
 * backgroundStyles.TILE and the text BACKGROUNDS.DISPLAY_TYPES.TILE.
 */
const choices = (ids: Record<string, string>, group: string, keys: readonly string[]) =>
  keys.map((key) => ({ id: ids[key], translateId: `BACKGROUNDS.${group}.${key}` }));

const BACKGROUND_TYPES = choices(backgroundTypes, 'TYPES', ['ADMIN_COLOR', 'ADMIN_IMAGE', 'ADMIN_TEXTURE', 'ADMIN_THEMES']);
const BACKGROUND_STYLES = choices(backgroundStyles, 'DISPLAY_TYPES', ['COVER', 'TILE']);

/**
 * Either spelling of the property is enough. Where CSS or CSS.supports does not exist, the answer
 * is no instead of an error.
 */
const supportsBlurredBackdrops = () =>
  typeof CSS !== 'undefined' && ['backdrop-filter', '-webkit-backdrop-filter'].some((name) => CSS.supports?.(name, 'blur(1px)'));

module('tavrin.backgrounds').factory(
  'BackgroundsService',
  inject(
    [
      '$injector',
      '$q',
      '$state',
      '$window',
      'appConfig',
      'AuthenticationService',
      'globals',
      'NavigationBarParameterService',
      'TavrinErrorCodes',
      'TavrinRest',
      'TavrinStore',
      'TavrinUrlService',
      'tavrinIsOnMobilePhone',
      'tavrinIsOnTablet',
    ],
    (
      $injector,
      $q,
      $state,
      $window,
      appConfig,
      AuthenticationService,
      globals,
      NavigationBarParameterService,
      TavrinErrorCodes,
      TavrinRest,
      TavrinStore,
      TavrinUrlService,
      isOnMobilePhone,
      isOnTablet,
    ): BackgroundsService => {
      // The tablet flag is checked first and wins if both flags are set. The result is part of the
      // settings key, for example tabletBackground.
      const deviceType = isOnTablet ? 'tablet' : isOnMobilePhone ? 'mobile' : 'desktop';
      const areTransparentThemesSupported = supportsBlurredBackdrops();
      const transparentByDefault = appConfig.getInContext('BackgroundsService.transparentByDefault') ?? false;
      // Holds null until the first background is activated, so readers must allow for that.
      const active$ = ObservableValue.withOptions<Background | null>(null, { distinctUntilChanged: true });
      let isStarted = false;

      // Settings for this device replace the general backgroundId of the user completely; the two
      // are not merged. Without a user the result is { backgroundId: null }, which leads to the
      // default.
      const getSettingsForUser: BackgroundsService['getBackgroundSettingsForUser'] = (user) =>
        (user?.settings?.[`${deviceType}Background`] as BackgroundSettings | undefined) ?? { backgroundId: user?.backgroundId ?? null };
      const getOwnSettings = () => getSettingsForUser(AuthenticationService.currentUser$.getValue());
      const withOwnSettings = (background: Background) => themes.mergeWithSettings(background, getOwnSettings(), transparentByDefault);

      const isDarkMode = () => $window.matchMedia?.('(prefers-color-scheme:dark)').matches ?? false;

      // An explicit dark: false must win over a dark system, hence the check for a boolean instead
      // of a fallback on falsy values. With an id, dark plays no part here; it is applied later by
      // withOwnSettings.
      const getForSettings: BackgroundsService['getBackgroundForSettings'] = ({ backgroundId, dark }) =>
        backgroundId
          ? TavrinStore.getBackground({ backgroundId })
          : TavrinStore.getDefaultBackground({ dark: typeof dark === 'boolean' ? dark : isDarkMode() });

      // The order of the spreads matters: current settings fill in what the caller leaves out.
      // With { backgroundId: 5, dark: true } stored, a call with { backgroundId: null } sends a
      // null id and still dark: true.
      const updateSettings: BackgroundsService['updateUserBackgroundSettings'] = (settings) =>
        TavrinStore.dispatch(
          TavrinStore.currentUser().updateBackground({ deviceType, backgroundId: null, ...getOwnSettings(), ...settings }),
        );

      /** Transparent panels need a browser that can blur the background image. Visitors on phones never see them. */
      function activate(background: Background) {
        const isTransparencyShown = areTransparentThemesSupported && !(isOnMobilePhone && AuthenticationService.isGuest());
        active$.setValue(isTransparencyShown ? background : themes.makeOpaque(background));
      }

      /** Backgrounds that the server did not find, by user, so that they are not requested again. */
      const missing = new Set<string>();
      // For user 7 and background 99 the key is "7:99", so after a change of user the server is
      // asked again.
      const keyOf = (id: number) => `${AuthenticationService.getCurrentUserId()}:${id}`;

      /** Returns undefined if the background no longer exists. */
      async function findBackground(id: number) {
        if (missing.has(keyOf(id))) return undefined;
        try {
          return await getForSettings({ backgroundId: id });
        } catch (error) {
          // Other errors, such as a lost connection, are passed on. If they counted as missing, a
          // brief failure would reset the user's selection.
          if ((error as { code?: string } | undefined)?.code !== TavrinErrorCodes.NOT_FOUND.code) throw error;
          missing.add(keyOf(id));
          return undefined;
        }
      }

      /** Returns the background that the user has selected, or the default. Resets the selection if the background no longer exists. */
      async function findBackgroundOfUser(settings: BackgroundSettings) {
        const { backgroundId } = settings;
        if (!backgroundId) return getForSettings(settings);
        // Must be read before findBackground, which adds the id to the set itself. Read
        // afterwards, it would be true for every missing background and the selection would never
        // be reset.
        const isKnownAsMissing = missing.has(keyOf(backgroundId));
        const background = await findBackground(backgroundId);
        if (background) return background;
        // Not awaited, because the default can be shown whether or not this is stored. If storing
        // fails, the id remains in the set, so later choices do not try again.
        if (!isKnownAsMissing) updateSettings({ backgroundId: null }).catch((error) => console.error(error));
        // The other settings are kept, so a user with dark: true gets the dark default.
        return getForSettings({ ...settings, backgroundId: null });
      }

      let lastChoice = 0;

      /** Shows the background of the current list, or else that of the user, or else the default of the edition. */
      async function update() {
        // Numbers the calls so that only the latest may show its result. If call 1 still waits for
        // a list's background when call 2 starts, lastChoice is 2 and call 1 ends without effect
        // when its answer arrives.
        const choice = ++lastChoice;
        const isOutdated = () => choice !== lastChoice;
        const active = active$.getValue();

        const listBackgroundId = NavigationBarParameterService.getParams().selectedList?.backgroundId;
        if (listBackgroundId) {
          // The counter has already been raised here, so returning early also discards an older
          // request that is still pending.
          if (active?.id === listBackgroundId) return;
          const background = await findBackground(listBackgroundId);
          if (isOutdated()) return;
          if (background) {
            activate(background);
            return;
          }
        }

        // Reached if the open list has no background or if its background no longer exists. The
        // settings are read after the wait above, so they are current.
        const settings = getOwnSettings();
        // The id alone is not enough: switching between light and dark can keep the same
        // background and change only its theme. Without a selected id the comparison fails and the
        // default is looked up again.
        if (active && active.id === settings.backgroundId && active.theme === themes.getThemeFromSettings(settings)) return;
        const background = await findBackgroundOfUser(settings);
        // there is no default until the first backgrounds were stored
        if (background && !isOutdated()) activate(withOwnSettings(background));
      }

      // Failures end here, so the returned promise is always fulfilled. init relies on this to
      // start following changes even if the first choice fails.
      const updateOrReport = () => update().catch((error) => console.error('The background could not be chosen.', error));

      // Precondition: the background has a fileId. The mobile app may supply the image from the
      // phone; everything else loads it by URL through the shared pool.
      function loadImage(background: Background) {
        if (globals.isMobileApp) {
          const phoneFiles = $injector.get('TavrinMobileFileService');
          if (phoneFiles.isSupported()) return phoneFiles.getBackgroundFileSrc(background);
        }
        const src = TavrinUrlService.fileUrl({ fileId: background.fileId!, relative: true });
        return $injector.get('TavrinUiSrcPool').load({ src, priority: 1, cacheResult: true });
      }

      return {
        BACKGROUND_TYPES,
        BACKGROUND_STYLES,
        activeBackground$: active$.readOnly(),
        areTransparentThemesSupported: () => areTransparentThemesSupported,
        getTransparentDefault: () => transparentByDefault,
        getBackgroundSettingsForUser: getSettingsForUser,
        getBackgroundForSettings: getForSettings,
        getThemeFromSettings: themes.getThemeFromSettings,
        isDarkMode,
        isDarkBackground: themes.isDark,
        isTransparentBackground: themes.isTransparent,
        isActiveBackgroundDark: () => themes.isDark(active$.getValue()),
        previewAdminBackground: activate,
        updateUserBackgroundSettings: updateSettings,

        createUserBackground: ({ background }) =>
          TavrinRest.post(`backgrounds/users/${AuthenticationService.getCurrentUserId()}`, background),
        createListBackground: ({ listId, background }) => TavrinRest.post(`backgrounds/lists/${listId}`, background),

        // Works with the record that the server returns, not with the changes passed in, which may
        // be partial. The image of a list is shown with its own theme, others are combined with
        // the user's settings.
        updateBackground: (changes) =>
          TavrinRest.put<Background>(`backgrounds/${changes.id}`, changes).then((background) => {
            // the data SDK stores a copy
            TavrinStore.getBackground({ backgroundId: background.id, hasChanged: true }).catch(() => {});
            if (active$.getValue()?.id === background.id) {
              activate(background.type === backgroundTypes.LIST_IMAGE ? background : withOwnSettings(background));
            }
            return background;
          }),

        deleteBackground: ({ id }) =>
          TavrinRest.delete(`backgrounds/${id}`).then(() => {
            // The replacement is not chosen here. Clearing the id where it came from, the open
            // list or the user's settings, is meant to trigger a new choice through the callbacks
            // registered in init.
            if (active$.getValue()?.id === id) {
              const { selectedList } = NavigationBarParameterService.getParams();
              if (selectedList?.backgroundId === id) {
                NavigationBarParameterService.updateParams({ selectedList: { ...selectedList, backgroundId: null } });
              } else {
                void updateSettings({ backgroundId: null });
              }
            }
            return null;
          }),

        // A preview file takes precedence over the full image and is shown whole and centred; the
        // full image follows the display style of the background. Without either, only the colour
        // is returned, which otherwise lies behind the image.
        getBackgroundPreviewStyles(background) {
          const { colorHex, previewFileShortId, fileId } = background;
          const styles: Record<string, string> = { 'background-color': colorHex ?? '' };
          const image = previewFileShortId ?? fileId;
          if (!image) return styles;
          const url = getImageUrl($injector.get('TavrinUrlService'), { fileId: image, width: 120, height: 80 });
          return {
            ...styles,
            'background-image': themes.toCssUrl(url),
            ...(previewFileShortId
              ? { 'background-position': 'center', 'background-size': 'contain' }
              : themes.getDisplayStyles(background)),
          };
        },

        init() {
          // Further calls do nothing, so the view and the listeners are set up only once.
          if (isStarted) return;
          isStarted = true;
          const view = makeBackgroundView({
            getStyleSheetUrl: (name) => TavrinUrlService.getStaticStylePath(`/css/${name}.css`),
            loadImage,
            isColourless: () => AuthenticationService.isGuest() && $state.current.name === 'templates',
          });
          // The first screen does not wait for the background. Until it is loaded, the theme of the loading screen is kept.
          const { startTheme } = document.documentElement.dataset;
          // A stored start theme outranks the system: with "light" on a dark system nothing is
          // shown here. The system preference decides only if the attribute is absent or empty.
          if (startTheme ? startTheme === 'dark' : isDarkMode()) view.showTheme({ theme: themes.getThemeFromSettings({ dark: true }) });
          active$.stream((background) => {
            // The initial null is skipped, which leaves the start theme in place until a
            // background is known.
            if (background) view.show(background);
          });
          if (globals.isMobileApp) {
            $window.addEventListener('keyboardWillShow', view.holdHeight);
            $window.addEventListener('keyboardDidHide', view.releaseHeight);
          }

          const follow = () => {
            NavigationBarParameterService.onChange(updateOrReport);
            AuthenticationService.currentUser$.onChange(updateOrReport);
          };
          // Changes are followed only after the first choice has finished. If the user cannot be
          // requested, that choice is left out, but following still starts, so a later change can
          // bring a background.
          $q.when(AuthenticationService.requestCurrentUser()).then(() => updateOrReport().then(follow), follow);
        },
      };
    },
  ),
);
