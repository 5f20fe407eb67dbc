import type { ReadOnlyObservableValue } from '../binding/contracts';
import type { Injector } from '../framework/injectables';
import type { List, ListElement } from '../shared/records';
import type { ViewModel } from '../workspaces/contracts';

interface Options {
  $injector: Injector;
  view: ViewModel;
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  subentriesElement$: ReadOnlyObservableValue<ListElement>;
}

/** For a view's options: the Subentries field along which it shows the list. */
export function makeTreeFieldChoice({ $injector, view, list$, listElements$, subentriesElement$ }: Options) {
  const categories = Object.values($injector.get('TavrinStore').getEcMap()).filter(({ name }) => name === 'Subentries');
  return {
    element$: subentriesElement$,
    getDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectOrCreateElementDialog')({
        list: list$.getValue(),
        elements: listElements$.getValue().filter(({ elementcategory }) => categories.some(({ id }) => id === elementcategory)),
        validElementcategories: categories,
        selectedElementUUID: subentriesElement$.getValue().uuid,
        dialogTitleTranslateId: 'GANTT_VIEW.FIELDS.SUBENTRIES',
      }),
    choose({ shortId }: ListElement) {
      view.extendSettings({ subentriesElementShortId: shortId });
      // the store reports a failure
      void view.save().catch(() => {});
    },
  };
}
