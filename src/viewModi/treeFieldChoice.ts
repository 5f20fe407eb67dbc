/*
 * Builds one field choice from the current list and the view's settings. The displayed name
 * follows the selected element, while the dialog reads its values when it is opened. A choice is
 * written to the view's settings and saved at once.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { computed } from '../binding/screen';
import type { Injector } from '../framework/injectables';
import type { List, ListElement } from '../shared/records';
import type { ViewModel } from '../workspaces/contracts';
import type { FieldChoice } from './fieldRow';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  view: ViewModel;
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  subentriesElement$: ReadOnlyObservableValue<ListElement>;
}

/** Makes the row of the view options that selects the Subentries field from which the view builds its tree. */
export function makeTreeFieldChoice({ $injector, scope, view, list$, listElements$, subentriesElement$ }: Options): FieldChoice {
  // The element category is found by its name, and the result stays a list because the filter may
  // match several ids. It is read once, when the row is made.
  const categories = Object.values($injector.get('TavrinStore').getEcMap()).filter(({ name }) => name === 'Subentries');
  return {
    titleId: 'GANTT_VIEW.FIELDS.SUBENTRIES',
    name$: computed(scope, [subentriesElement$], ({ name }) => name),
    // Offers the list's existing Subentries fields and passes the same categories on as the valid
    // ones. Reading the observables here, not earlier, gives the dialog the present state of the
    // list.
    getDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectOrCreateElementDialog')({
        list: list$.getValue(),
        elements: listElements$.getValue().filter(({ elementcategory }) => categories.some(({ id }) => id === elementcategory)),
        validElementcategories: categories,
        selectedElementUUID: subentriesElement$.getValue().uuid,
        dialogTitleTranslateId: 'GANTT_VIEW.FIELDS.SUBENTRIES',
      }),
    choose(element) {
      // The settings keep the short id, not the uuid that the dialog uses for its selection.
      // Without an element, the stored id becomes undefined.
      view.extendSettings({ subentriesElementShortId: element?.shortId });
      // the store reports a failure
      void view.save().catch(() => {});
    },
  };
}
