/*
 * Opens the dialog in which users choose their own background and switch dark and transparent
 * themes. Everything shown derives from the current user: the user yields the settings, the
 * settings yield the background, and both yield the state of the switches. The actions only send
 * new settings, so the view changes once the current user does. The tile picker gets its data and
 * callbacks through `choice`, whose groups also depend on the dark switch.
 */
import { partition, sortBy } from 'lodash-es';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { backgroundTypes } from '../../../shared/constants/backgrounds';
import type { Background } from '../../../shared/records';
import type { BackgroundChoice } from './tavrinBackgroundTiles.dialogs';

const { ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE, ADMIN_THEMES, USER_IMAGE } = backgroundTypes;
/**
 * The order matters as well: `getStandardBackgrounds` sorts by the position in this array.
 */
const standardTypes: readonly Background['type'][] = [ADMIN_COLOR, ADMIN_IMAGE, ADMIN_TEXTURE];

/** Returns the colours, images and textures for either the light or the dark theme. The recommendations of the edition come last. */
export function getStandardBackgrounds(backgrounds: readonly Background[], isWanted: (background: Background) => boolean): Background[] {
  const standard = backgrounds.filter((background) => standardTypes.includes(background.type) && isWanted(background));
  // `sortBy` is stable, so backgrounds of the same type keep the order in which they were loaded.
  const byType = sortBy(standard, ({ type }) => standardTypes.indexOf(type));
  // Backgrounds tagged 'visible' move behind the others, and both parts stay sorted by type. A
  // tagged colour A, a colour B and an image C become B, C, A. Backgrounds without `resourceTags`
  // count as untagged.
  return partition(byType, ({ resourceTags }) => !resourceTags?.some(({ tag }) => tag === 'visible')).flat();
}

lazyModule('tavrin.dialogs').factory(
  'UserThemeDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('PROFILE.TABS.THEME'),
        // every selection is applied immediately
        isForm: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-theme-dialog',
        controller: inject(
          ['$scope', 'AuthenticationService', 'BackgroundsService', 'TavrinStore'],
          ($scope, AuthenticationService, BackgroundsService, TavrinStore) => {
            const { getTransparentDefault, isDarkBackground, updateUserBackgroundSettings } = BackgroundsService;

            const settings$ = computed($scope, [AuthenticationService.currentUser$], (user) =>
              BackgroundsService.getBackgroundSettingsForUser(user),
            );
            // Computed asynchronously from the settings, so readers must cope with a missing
            // background, as `?.` does below.
            const background$ = $scope.AsyncComputedObservableValue([settings$], BackgroundsService.getBackgroundForSettings);
            // A stored `dark` wins, even if it is false. Only without one does the background's
            // own theme decide.
            const useDarkThemes$ = computed(
              $scope,
              [settings$, background$],
              ({ dark }, background) => dark ?? isDarkBackground(background),
            );
            const useTransparentThemes$ = computed($scope, [settings$], ({ transparent }) => transparent ?? getTransparentDefault());

            const choice: BackgroundChoice = {
              load: () => TavrinStore.currentUser().loadBackgrounds(),
              selectedId$: computed($scope, [background$], (background) => background?.id),
              // Depends on `useDarkThemes$` too, so flipping the switch exchanges the standard
              // backgrounds. The `ADMIN_THEMES` group ignores the switch, and empty groups are
              // left out.
              group$: (backgrounds$) =>
                computed($scope, [backgrounds$, useDarkThemes$], (backgrounds, useDarkThemes) =>
                  [
                    {
                      id: 'standard',
                      name: $translate.instant('BACKGROUNDS.STANDARD'),
                      backgrounds: getStandardBackgrounds(backgrounds, (background) => isDarkBackground(background) === useDarkThemes),
                    },
                    {
                      id: ADMIN_THEMES,
                      name: $translate.instant('BACKGROUNDS.TYPES.ADMIN_THEMES'),
                      backgrounds: backgrounds.filter(({ type }) => type === ADMIN_THEMES),
                    },
                  ].filter((group) => group.backgrounds.length > 0),
                ),
              ownType: USER_IMAGE,
              // the switches above apply to all of them
              ownHaveThemes: false,
              create: (background) => BackgroundsService.createUserBackground({ background }),
              // uploaded images work with both themes, so keep the present one
              select: ({ id, type }) =>
                updateUserBackgroundSettings({ backgroundId: id, ...(type === USER_IMAGE && { dark: useDarkThemes$.getValue() }) }),
            };

            expose($scope, {
              areTransparentThemesSupported: BackgroundsService.areTransparentThemesSupported(),
              useDarkThemes$,
              useTransparentThemes$,
              choice,

              toggleDarkTheme() {
                // Negates the effective value, not the stored one, so the first click also works
                // for users who have no `dark` setting yet.
                const dark = !useDarkThemes$.getValue();
                const type = background$.getValue()?.type;
                // uploaded images work with both themes, all other backgrounds with only one
                const keepsBackground = type === USER_IMAGE || type === ADMIN_THEMES;
                // Both values go into one update, because a standard background would not fit the
                // new mode. In light mode, a user with an `ADMIN_COLOR` sends `{ backgroundId:
                // null, dark: true }`, and one with a `USER_IMAGE` sends `{ dark: true }`. A
                // background that is not known yet is reset as well.
                void updateUserBackgroundSettings(keepsBackground ? { dark } : { backgroundId: null, dark });
              },
              // Stores an explicit value, after which the default no longer decides. If nothing is
              // stored and the default is true, the first click saves false.
              toggleTransparentTheme: () => updateUserBackgroundSettings({ transparent: !useTransparentThemes$.getValue() }),
            });
          },
        ),
      }),
  ),
);
