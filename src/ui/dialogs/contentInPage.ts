import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { DialogContainerController, DialogOptions } from '../contracts';

interface PageMembers {
  last$: ReadOnlyObservableValue<boolean>;
  dialogContainerController: DialogContainerController;
}

/**
 * Creates a page from content in the template around a toggle. It uses the scope of that template, and exists as long as the page. It
 * is linked at its final position, because its directives require the container around them.
 */
export function contentInPage(holder: angular.IScope, link: (scope: angular.IScope, place: JQLite) => void) {
  const place = jQuery('<div class="tavrin-ui-dialog__page-content"></div>') as JQLite;
  return {
    renderedElement: place,
    controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
      const scope = holder.$new(false, $scope);
      const { last$, dialogContainerController } = $scope as angular.IScope & PageMembers;
      expose(scope, { $dialog, last$, dialogContainerController });
      $element.append(place);
      link(scope, place);
    }),
  } satisfies DialogOptions;
}
