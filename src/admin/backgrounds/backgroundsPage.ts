/*
 * Shows the admin backgrounds grouped by type and opens the edit dialog for new and existing ones.
 * The loader puts the server's list into `backgrounds$`, from which the groups and their preview
 * styles are computed. A finished dialog triggers another load, so the tiles show what the server
 * has stored and not a local copy of the edit.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { backgroundThemes, backgroundTypes } from '../../shared/constants/backgrounds';
import type { Background } from '../../shared/records';
import { makeLoader } from '../parts';
import '/templates/admin/admin-backgrounds.html';

lazyModule('tavrin.admin').controller(
  'AdminControllerBackgrounds',
  inject(
    ['$injector', '$scope', 'AdminBackgroundEditDialog', 'BackgroundsService', 'TavrinRestInternal'],
    ($injector, $scope, AdminBackgroundEditDialog, BackgroundsService, TavrinRestInternal) => {
      // Null means not loaded yet, and `groups$` is then null as well. After loading, each type
      // has a group, even one without tiles.
      const backgrounds$ = ObservableValue<Background[] | null>(null);
      const loader = makeLoader<Background[]>($injector, $scope, {
        title: 'The backgrounds could not be loaded.',
        request: () => TavrinRestInternal.get('admin/backgrounds'),
        apply: (backgrounds) => backgrounds$.setValue(backgrounds),
      });
      // The list is loaded again only if the dialog resolves, which it does after saving and
      // deleting; a cancelled dialog skips the request.
      const edit = (background: Partial<Background>) => ignoreCancel(AdminBackgroundEditDialog({ background }).open().then(loader.load));

      expose($scope, {
        loader,
        groups$: computed(
          $scope,
          [backgrounds$],
          (backgrounds) =>
            backgrounds &&
            BackgroundsService.BACKGROUND_TYPES.map(({ id, translateId }) => ({
              id,
              translateId,
              tiles: backgrounds
                .filter(({ type }) => type === id)
                .map((background) => ({ background, style: BackgroundsService.getBackgroundPreviewStyles(background) })),
            })),
        ),
        edit,
        // The starting values have no `id`, which makes the dialog create a background instead of
        // updating one.
        create: (type: Background['type']) =>
          edit(
            type === backgroundTypes.ADMIN_THEMES
              ? { type, theme: backgroundThemes.TRON, colorHex: '#0C141F' }
              : { type, theme: backgroundThemes.LIGHT, colorHex: '#ffefd5' },
          ),
      });
      void loader.load();
    },
  ),
);
