import type { ReadOnlyObservableValue } from '../binding/contracts';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ListElement } from '../shared/records';
import type { TextId } from '../shared/textIds';
import type { DialogHandle } from '../ui/contracts';

export interface FieldChoice {
  titleId: TextId;
  /** The name of the chosen field. */
  name$: ReadOnlyObservableValue<string>;
  getDialog(): PromiseLike<DialogHandle> | DialogHandle;
  /** Called with null if the user selects no field, where the view allows that. */
  choose(element: ListElement | null): unknown;
}

/** Shows a row of the view options in which the user selects a field of the list. */
module('tavrin.viewModi').component('tavrinViewFieldRow', {
  templateUrl: '/templates/viewModi/tavrin-view-field-row',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { choice } = tavgularComponentBindings<{ choice: FieldChoice }>($scope, $attrs, { choice: '*' });
    const { titleId, name$, getDialog, choose } = choice;
    expose($scope, { titleId, name$, getDialog, choose });
  }),
});
