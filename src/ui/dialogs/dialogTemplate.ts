/*
 * Makes the markup inside a toggle the content of its dialog. Linking gives the toggle a getter,
 * which the toggle calls at each opening, so the title and options are evaluated anew.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { contentInPage } from './contentInPage';
import type { DialogToggleController } from './dialogToggle';

/** Defines the content of a dialog in the template, inside of its toggle. */
module('tavrin.ui').directive(
  'tavrinUiDialogTemplate',
  inject(['TavrinUiDialogService'], (TavrinUiDialogService) => ({
    restrict: 'E',
    scope: true,
    transclude: true,
    require: '^^tavrinUiDialogToggle',
    link(
      scope: angular.IScope,
      element: JQLite,
      { dialogTitle, options }: angular.IAttributes,
      toggle: unknown,
      transclude?: angular.ITranscludeFunction,
    ) {
      const holder = scope.$parent;
      // The element itself is not needed in the page, because the dialog shows the transcluded
      // content.
      element.remove();
      // A title attribute that yields null or undefined falls back to the title in the options.
      (toggle as DialogToggleController).setCustomDialogGetter(() => {
        const others = holder.$eval(options);
        return TavrinUiDialogService.createDialog({
          ...others,
          title: holder.$eval(dialogTitle) ?? others?.title,
          ...contentInPage(holder, (pageScope, place) => transclude!(pageScope, (clone) => void place.append(clone!))),
        });
      });
    },
  })),
);
