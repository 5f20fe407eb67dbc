/*
 * Puts the list, the entry and two actions on the scope for the template of the swipe menu. On
 * devices that are not phones, the directive has neither template nor controller and leaves its
 * element as it is. Moving goes through a dialog that is loaded on demand, while archiving goes
 * straight to the store.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { List, ListEntry } from '../../../shared/records';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listEntry$: ReadOnlyObservableValue<ListEntry>;
}

/** The buttons behind an entry's card that move, tag and archive it. */
module('tavrin.ui').directive(
  'tavrinUiBadgeSwipeMenu',
  inject(
    ['TavrinStore', 'tavgularBindings', 'tavrinIsOnMobile', 'tavrinLazyLoad'],
    (store, tavgularBindings, tavrinIsOnMobile, lazyLoad) => ({
      restrict: 'E',
      // do not create this for each card of a long list on devices without touch
      ...(tavrinIsOnMobile && {
        templateUrl: '/templates/tavrinUi/tavrin-ui-badge-swipe-menu',
        controller: inject(['$attrs', '$scope'], ($attrs, $scope) => {
          const { list$, listEntry$ } = tavgularBindings<Bindings>($scope, $attrs, { list$: '$', listEntry$: '$' });
          expose($scope, {
            list$,
            listEntry$,
            // The observables are read at the time of the call, so the dialog gets the current
            // list and entry. It takes an array of uuids, here with one item.
            getMoveEntriesDialog: () =>
              lazyLoad.makeDialog(
                'tavrin.dialogs',
                'MoveEntriesDialog',
              )({ list: list$.getValue(), copyEntries: false, listEntryUuids: [listEntry$.getValue().uuid] }),
            deprecateListEntry: ({ uuid, listId }: ListEntry) => store.dispatch(store.entry({ uuid, listId }).deprecate()),
          });
        }),
      }),
    }),
  ),
);
