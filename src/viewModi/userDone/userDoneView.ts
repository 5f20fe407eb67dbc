/*
 * Builds an entry list whose filter is the done term of each source. setUpTaskView supplies both
 * the frame and the function that makes the term, and the template receives them through the
 * scope.
 */
import '/templates/viewModi/userDone/user-done-view.html';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { EntryListConfig } from '../userViewShared/entryList';
import { setUpTaskView } from '../userViewShared/taskViews';

/** Shows the finished tasks of all lists. */
lazyModule('tavrin.viewModi.userDone').controller(
  'UserDoneViewController',
  inject(['$injector', '$scope', 'initialView'], ($injector, $scope, view) => {
    const { frame, getDoneTerm } = setUpTaskView({ $injector, $scope }, view!);
    const entryList: EntryListConfig = {
      frame,
      getTerms(source) {
        const isDone = getDoneTerm(source, false);
        // A source without a done term passes on that falsy value, not an empty array.
        return isDone && [isDone];
      },
    };
    expose($scope, { filterLogic: frame.filterLogic, virtualElements$: frame.virtualElements$, entryList });
  }),
);
