/*
 * Creates the drawing dialog and decides what closing it means. Submitting builds the result from
 * the drawing logic, passes it through `transformResult` and resolves the dialog with it. Other
 * ways of closing reject the dialog, after a question if a drawing could be lost.
 */
import { identity } from 'lodash-es';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';

/** A dialog for drawing that fills the window. */
lazyModule('tavrin.dialogs').factory(
  'TavrinUiDrawDialog',
  inject(
    ['$q', '$translate', 'TavrinConfirmService', 'TavrinUiDialogService', 'TavrinUiDrawingLogic'],
    ($q, $translate, TavrinConfirmService, TavrinUiDialogService, TavrinUiDrawingLogic) =>
      (params = {}) => {
        // Without `transformResult`, the dialog resolves with the built result unchanged.
        const { transformResult, backgroundImageUrl } = validateParameters(params, {
          transformResult: { type: 'function', default: identity },
          backgroundImageUrl: { type: ['string', 'undefined'] },
        });
        return TavrinUiDialogService.createDialog({
          title: $translate.instant('FILES.DRAWING'),
          windowClassNames: ['tavrin-ui-dialog-window--full-screen'],
          dialogClassNames: ['tavrin-ui-draw-dialog'],
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ui-draw-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const drawingLogic = TavrinUiDrawingLogic({ backgroundImageUrl });
            // Each opened dialog has its own drawing logic, which must end with its scope.
            onScopeEnd($scope, drawingLogic.destroy);
            expose($scope, { drawingLogic });

            // A rejected confirmation becomes false, so the close handler can treat it as an
            // answer and does not fail.
            const mayDiscard = () =>
              TavrinConfirmService.confirmDelete({
                title: $translate.instant('FILES.DISCARD_DRAWING'),
                okButtonText: $translate.instant('BUTTONS.DISCARD'),
              }).catch(() => false);

            // The dialog is settled only through `resolve` or `reject`; a path that calls neither
            // leaves it pending.
            $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
              // drawing with a finger may look like a swipe
              if (reasonToClose === $dialog.reasonsToClose.swipeToDismiss) return;
              if (!isSubmit) {
                // The cancel button is a clear decision, and an empty drawing is no loss, so
                // neither leads to a question. Other reasons do once something is drawn.
                const isMeant = reasonToClose === $dialog.reasonsToClose.cancelButtonClicked || !drawingLogic.hasContent$.getValue();
                if (isMeant || (await mayDiscard())) reject(reasonToClose);
                return undefined;
              }
              // if there is an error, the drawing is kept
              return $q
                .resolve(drawingLogic.buildResult())
                .then((result) => transformResult(result))
                .then((result: unknown) => resolve(result));
            });
          }),
        });
      },
  ),
);
