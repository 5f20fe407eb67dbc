/*
 * Registers a directive for choosing a background and a factory for the dialog that hosts it. The
 * directive works for a list or, without one, for the signed-in user, and that choice, made once
 * at the start, decides which model loads, where the selection comes from and which calls save it.
 * Loaded backgrounds go into `backgrounds$`, from which the groups and the custom backgrounds are
 * computed. `OwnBackgroundsLogic` gets the same observable, together with the callbacks to select
 * and create.
 */
import { groupBy } from 'lodash-es';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { backgroundRoles, backgroundTypes } from '../../../shared/constants/backgrounds';
import type { Background, List } from '../../../shared/records';
import type { BackgroundSettings } from '../../contracts';

/** Choosing a background for a list, or without one for the user. */
module('tavrin.backgrounds').directive(
  'tavrinSelectTheme',
  inject([], () => ({
    restrict: 'EA',
    scope: true,
    templateUrl: '/templates/layout/tavrin-select-theme',
    controller: inject(
      [
        '$scope',
        '$attrs',
        '$translate',
        'AuthenticationService',
        'BackgroundsService',
        'ObservableValue',
        'OwnBackgroundsLogic',
        'TavrinStore',
      ],
      ($scope, $attrs, $translate, AuthenticationService, BackgroundsService, ObservableValue, OwnBackgroundsLogic, TavrinStore) => {
        // Evaluated once, so a later change of the expression has no effect on this instance.
        // Undefined becomes null, which stands for the user's own background from here on.
        const list: List | null = $scope.$eval($attrs.list) ?? null;
        const { BACKGROUND_TYPES, BACKGROUND_STYLES, getBackgroundSettingsForUser, isDarkBackground, isTransparentBackground } =
          BackgroundsService;

        // `selectBackground` does not write to this value. It follows the list in the store or the
        // current user, so the mark moves when those change. Null means that no background was
        // chosen.
        const selectedBackgroundId$ = list
          ? $scope.setupObservableValue<number | null>((selected$) => {
              selected$.setValue(list.backgroundId);
              return TavrinStore.list({ id: list.id }).subscribe(({ backgroundId }) => selected$.setValue(backgroundId));
            })
          : computed($scope, [AuthenticationService.currentUser$], (user) => getBackgroundSettingsForUser(user).backgroundId ?? null);

        const backgrounds$ = ObservableValue<Background[]>([]);
        const backgroundsAreLoading$ = ObservableValue<boolean>(true);
        const model = list ? TavrinStore.list({ id: list.id }) : TavrinStore.currentUser();
        // The rejection handler comes before `finally`, so a failed load is logged, leaves
        // `backgrounds$` empty and still ends the loading state.
        model
          .loadBackgrounds()
          .then(
            (backgrounds) => backgrounds$.setValue(backgrounds),
            (error) => console.error(error),
          )
          .finally(() => backgroundsAreLoading$.setValue(false));

        // a list has no default: it shows the user's background
        const isDefault = ({ role }: Background) => !list && role === backgroundRoles.USERDEFAULT;
        // Without a selected id, the user's default background counts as selected. For a list
        // `isDefault` is false, so with a null id no tile is marked.
        const isSelectedBackground = (selectedId: number | null, background: Background) =>
          selectedId ? background.id === selectedId : isDefault(background);

        // This array fixes the order in which the groups appear, with the default first. For a
        // list the 'default' group gets no members and is dropped below.
        const groups = [
          { id: 'default', name: $translate.instant('BACKGROUNDS.TYPES.DEFAULT') },
          ...BACKGROUND_TYPES.map(({ id, translateId }) => ({ id, name: $translate.instant(translateId) })),
        ];

        // Choosing the present background again returns early and saves nothing. This includes the
        // user's default while no id is stored.
        const selectBackground = (background: Background) => {
          if (isSelectedBackground(selectedBackgroundId$.getValue(), background)) return undefined;
          return list
            ? TavrinStore.dispatch(TavrinStore.list({ id: list.id }).updateBackground({ backgroundId: background.id }))
            : BackgroundsService.updateUserBackgroundSettings({ backgroundId: background.id });
        };

        const { change, uploadBackgroundImage, deleteCustomBackground } = OwnBackgroundsLogic({
          backgrounds$,
          select: selectBackground,
          // Called with a background that is to be created. The list or the user becomes its
          // owner, in line with the type by which `customBackgrounds$` filters: `LIST_IMAGE` or
          // `USER_IMAGE`.
          create: (background) =>
            list
              ? BackgroundsService.createListBackground({ listId: list.id, background })
              : BackgroundsService.createUserBackground({ background }),
        });

        expose($scope, {
          workspaceId: list?.workspaceId ?? null,
          selectedBackgroundId$,
          backgroundsAreLoading$,
          isSelectedBackground,
          selectBackground,
          groupedBackgrounds$: computed($scope, [backgrounds$], (backgrounds) => {
            // The default is taken out of its own type, so it appears in one group only. A user's
            // default of type T lands in 'default', while the other backgrounds of type T stay
            // under T.
            const byGroup = groupBy(backgrounds, (background) => (isDefault(background) ? 'default' : background.type));
            return groups.flatMap((group) => (byGroup[group.id] ? [{ ...group, backgrounds: byGroup[group.id] }] : []));
          }),
          getBackgroundStyle: BackgroundsService.getBackgroundPreviewStyles,
          customBackgrounds$: computed($scope, [backgrounds$], (backgrounds) =>
            backgrounds.filter(({ type }) => type === (list ? backgroundTypes.LIST_IMAGE : backgroundTypes.USER_IMAGE)),
          ),
          customBackgroundStyles: BACKGROUND_STYLES,
          isDarkBackground,
          isTransparentBackground,
          // Passes on just the id and the new style, and does nothing if that style is already
          // set.
          setCustomBackgroundStyle({ id, style }: Background, chosen: { id: Background['style'] }) {
            if (style !== chosen.id) change({ id, style: chosen.id });
          },
          // A flag that is left out keeps its present value. For a dark, transparent background,
          // `{ transparent: false }` is completed to `{ dark: true, transparent: false }`. Because
          // of `??`, an explicit false is respected. Nothing is saved if the resulting theme is
          // the present one.
          updateCustomBackgroundTheme(background: Background, flags: Pick<BackgroundSettings, 'dark' | 'transparent'>) {
            const theme = BackgroundsService.getThemeFromSettings({
              dark: flags.dark ?? isDarkBackground(background),
              transparent: flags.transparent ?? isTransparentBackground(background),
            });
            if (theme !== background.theme) change({ id: background.id, theme });
          },
          uploadBackgroundImage,
          deleteCustomBackground,
        });
      },
    ),
  })),
);

// The dialog puts the resolved `list` on its scope, since the directive evaluates the expression
// `list` there. It is null when the dialog is opened without a list, which selects the user's
// case.
module('tavrin.backgrounds').factory(
  'TavrinSelectThemeDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ list }: { list?: List } = {}) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('PROFILE.TABS.THEME'),
          // every choice counts at once
          isForm: false,
          resolve: { list: () => list ?? null },
          controller: inject(['$scope', 'list' as any], ($scope, list) => void Object.assign($scope, { list })),
          template: `<tavrin-ui-dialog-content class="tavrin-ui-list-container--gaps-around-rows">
            <tavrin-ui-list><tavrin-select-theme list="list"></tavrin-select-theme></tavrin-ui-list>
          </tavrin-ui-dialog-content>`,
        }),
  ),
);
