import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { backgroundThemes, backgroundTypes } from '../../shared/constants/backgrounds';
import type { Background } from '../../shared/records';
import { newestOnly } from '../parts';
import '/templates/admin/admin-backgrounds.html';

lazyModule('tavrin.admin').controller(
  'AdminControllerBackgrounds',
  inject(
    ['$injector', '$scope', 'AdminBackgroundEditDialog', 'BackgroundsService', 'TavrinRestInternal'],
    ($injector, $scope, AdminBackgroundEditDialog, BackgroundsService, TavrinRestInternal) => {
      const backgrounds$ = ObservableValue<Background[]>([]);
      const show = newestOnly<Background[]>($scope, (backgrounds) => backgrounds$.setValue(backgrounds));
      function load() {
        const tellFailure = startAttempt($injector, { title: 'The backgrounds could not be loaded.' });
        return show(TavrinRestInternal.get('admin/backgrounds')).catch(tellFailure);
      }
      const edit = (background: Partial<Background>) => ignoreCancel(AdminBackgroundEditDialog({ background }).open().then(load));

      expose($scope, {
        groups$: computed($scope, [backgrounds$], (backgrounds) =>
          BackgroundsService.BACKGROUND_TYPES.map(({ id, translateId }) => ({
            id,
            translateId,
            tiles: backgrounds
              .filter(({ type }) => type === id)
              .map((background) => ({ background, style: BackgroundsService.getBackgroundPreviewStyles(background) })),
          })),
        ),
        edit,
        create: (type: Background['type']) =>
          edit(
            type === backgroundTypes.ADMIN_THEMES
              ? { type, theme: backgroundThemes.TRON, colorHex: '#0C141F' }
              : { type, theme: backgroundThemes.LIGHT, colorHex: '#ffefd5' },
          ),
      });
      void load();
    },
  ),
);
