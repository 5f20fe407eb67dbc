/*
 * Creates dropdown dialogs that resolve with a colour, or with null if the colour was cleared. The
 * scope and the close handler share `choice`: undefined means that nothing was selected, null that
 * the colour was cleared. A click therefore stores its choice before it submits, and the close
 * handler decides by it.
 */
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

/** The dialog for selecting a colour. All screens use this one. */
module('tavrin.ui').factory(
  'TavrinUiColorSelectDialog',
  inject(
    ['$translate', 'TavrinControlsShared', 'TavrinUiDialogService'],
    ($translate, { categoryColors }, TavrinUiDialogService) =>
      ({ title, colors, extendedPicker = false, nullable = false } = {}) =>
        TavrinUiDialogService.createDialog<string | null>({
          mode: 'dropdown',
          showHeader: true,
          title: title ?? $translate.instant('COLOR_PICKER_HEADER'),
          dialogClassNames: ['tavrin-ui-color-select'],
          templateUrl: '/templates/tavrinUi/tavrin-ui-color-select-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const { toggleButtonClicked, backButtonClicked } = $dialog.reasonsToClose;
            let choice: string | null | undefined;

            $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
              // clicking the toggle again, or going back, closes the dialog without changing the colour
              const isPutAway = choice === undefined && [toggleButtonClicked, backButtonClicked].includes(reasonToClose ?? '');
              // A plain submit without a choice resolves with null if the dialog is nullable and
              // rejects otherwise. Once a colour is chosen, it is returned whatever the reason for
              // closing.
              if (isSubmit && !isPutAway && (choice || nullable)) resolve(choice ?? null);
              else reject(reasonToClose);
            });

            // Given `colors` replace the palette completely, and `extendedPicker` then has no
            // effect.
            expose($scope, {
              nullable,
              colors:
                colors ??
                categoryColors
                  .filter(({ showOnlyInExtendedPicker }) => extendedPicker || !showOnlyInExtendedPicker)
                  .map(({ colorHex }) => colorHex),
              // Null only resolves in a nullable dialog; elsewhere the close handler rejects it.
              selectColor(color: string | null) {
                choice = color;
                $dialog.submit();
              },
            });
          }),
        }),
  ),
);
