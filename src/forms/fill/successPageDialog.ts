/*
 * Registers a factory whose function opens a form's success page, with window options from the
 * form page dialog. A failed markdown load becomes undefined instead of a rejection, so it does
 * not keep the page from opening. The controller hands the page and the restart callback to the
 * template through the scope.
 */
import { expose } from '../../binding/screen';
import { type Injectables, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { bringTopOfFrameIntoView, forcedCloseReasons, getFormWindowOptions } from './formPageDialog';

lazyModule('tavrin.forms').factory(
  'FormSuccessPageDialog',
  inject(
    ['$injector', 'TavrinUiDialogService', 'TextfieldControlService'],
    ($injector, TavrinUiDialogService, TextfieldControlService): Injectables['FormSuccessPageDialog'] =>
      ({ successPage, restartForm, cancelable = true, isPreview }) =>
        TavrinUiDialogService.createDialog({
          ...getFormWindowOptions({ isPreview, cancelable }),
          title: successPage.title,
          isForm: false,
          // without the parser, show the source text
          resolve: { markdown: () => TextfieldControlService.loadMarkdown(successPage.text).catch(() => {}) },
          templateUrl: '/lazy-modules/tavrin.forms/success-page',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // Closing happens by calling resolve. If the dialog is not cancelable, a reason
            // outside the forced ones leaves it open.
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
              if (cancelable || forcedCloseReasons.includes(reasonToClose)) resolve();
            });
            expose($scope, { successPage, restartForm });
            bringTopOfFrameIntoView($injector);
          }),
        }),
  ),
);
