import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import type { DialogContainerController, DialogOptions } from '../contracts';

interface PageMembers {
  last$: ReadOnlyObservableValue<boolean>;
  dialogContainerController: DialogContainerController;
}

/**
 * A page whose content stands in the template around a toggle: it sees that template's scope and lives as long as the page.
 * It is linked where it will stand, since its parts ask for the container around them.
 */
export function contentInPage(holder: angular.IScope, link: (scope: angular.IScope, place: JQLite) => void) {
  const place = angular.element('<div class="tavrin-ui-dialog__page-content"></div>') as JQLite;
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
