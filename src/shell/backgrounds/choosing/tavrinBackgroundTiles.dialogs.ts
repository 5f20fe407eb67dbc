/*
 * Controls the tiles from which a background is picked, both for standard backgrounds and for
 * uploaded images. The host passes in a choice object that says how to load, group, create and
 * select backgrounds, so the component does not know what the selection is for. All loaded
 * backgrounds live in one observable list; the groups and the user's own images are derived from
 * it, and the upload logic writes to it, so its changes reach both.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import { labelled } from '../../../binding/utils/labelled';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Background } from '../../../shared/records';
import type { BackgroundSettings } from '../../contracts';

/**
 * What the host has to supply. The functions are called detached from the object, so they must not
 * depend on this.
 */
export interface BackgroundChoice {
  load(): angular.IPromise<Background[]>;
  /**
   * Owned by the host: the component only reads it, and a click takes effect when select leads to
   * a new value here.
   */
  selectedId$: ReadOnlyObservableValue<number | null | undefined>;
  group$(
    backgrounds$: ReadOnlyObservableValue<Background[]>,
  ): ReadOnlyObservableValue<{ id: string; name: string; backgrounds: Background[] }[]>;
  /** The type of the uploaded backgrounds. */
  ownType: Background['type'];
  /** Whether each uploaded image has its own light or dark theme. */
  ownHaveThemes: boolean;
  create(background: Partial<Background>): angular.IPromise<Background>;
  select(background: Background): unknown;
}

/** Shows all backgrounds as tiles in groups, followed by the images that the user has uploaded. */
lazyModule('tavrin.dialogs').component('tavrinBackgroundTiles', {
  templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-background-tiles',
  controller: inject(
    ['$scope', '$attrs', '$translate', 'BackgroundsService', 'OwnBackgroundsLogic', 'tavgularComponentBindings'],
    ($scope, $attrs, $translate, BackgroundsService, OwnBackgroundsLogic, tavgularComponentBindings) => {
      const bound = tavgularComponentBindings<{ choice: BackgroundChoice }>($scope, $attrs, { choice: '*' });
      // Read once when the controller starts, so a choice object bound later would have no effect.
      const { load, selectedId$, group$, ownType, ownHaveThemes, create, select } = bound.choice;
      const { isDarkBackground, isTransparentBackground } = BackgroundsService;
      const backgrounds$ = ObservableValue<Background[]>([]);
      const isLoading$ = ObservableValue<boolean>(true);

      // A failed load is logged and leaves the list empty. The error is handled before finally, so
      // the loading state ends in both cases.
      load()
        .then(
          (backgrounds) => backgrounds$.setValue(backgrounds),
          (error) => console.error(error),
        )
        .finally(() => isLoading$.setValue(false));

      // Choosing the selected background again does nothing, which avoids storing the same
      // selection twice. The result of select is returned so that an upload can wait for it.
      const selectBackground = (background: Background) => (background.id === selectedId$.getValue() ? undefined : select(background));
      // Shares the list with the tiles and uses the guarded selection, so uploads follow the same
      // rule as clicks.
      const { change, uploadBackgroundImage, deleteCustomBackground } = OwnBackgroundsLogic({
        backgrounds$,
        create,
        select: selectBackground,
      });

      expose($scope, {
        isLoading$,
        groups$: group$(backgrounds$),
        selectedId$,
        selectBackground,
        /** Images have no names. */
        getTileTitle: ({ name, backgrounds }: { name: string; backgrounds: readonly Background[] }, { id }: Background) =>
          labelled($translate.instant('BACKGROUNDS.CHOOSE'), `${name} ${backgrounds.findIndex((background) => background.id === id) + 1}`),
        getBackgroundStyle: BackgroundsService.getBackgroundPreviewStyles,

        ownBackgrounds$: computed($scope, [backgrounds$], (backgrounds) => backgrounds.filter(({ type }) => type === ownType)),
        ownHaveThemes,
        styles: BackgroundsService.BACKGROUND_STYLES,
        isDarkBackground,
        isTransparentBackground,
        setStyle({ id, style }: Background, chosen: { id: Background['style'] }) {
          // Picking the current style sends no request.
          if (style !== chosen.id) void change({ id, style: chosen.id });
        },
        // A flag that is not given is taken from the current theme: { transparent: true } on a
        // dark image asks for a theme that is both dark and transparent. An explicit false is
        // respected, since only absent flags are filled in.
        setTheme(background: Background, flags: Pick<BackgroundSettings, 'dark' | 'transparent'>) {
          const theme = BackgroundsService.getThemeFromSettings({
            dark: flags.dark ?? isDarkBackground(background),
            transparent: flags.transparent ?? isTransparentBackground(background),
          });
          // Sends a request only if the combination leads to another theme.
          if (theme !== background.theme) void change({ id: background.id, theme });
        },
        uploadBackgroundImage,
        deleteCustomBackground,
      });
    },
  ),
});
