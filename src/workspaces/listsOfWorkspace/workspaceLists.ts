/*
 * Filters the lists of the bound workspace by the user's query and gives the template a link for
 * each list. The workspace and the query are both observed, so a change to either one recomputes
 * the matches. The selected list is passed through to the template and has no influence on the
 * filter.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, WorkspaceWithLists } from '../../shared/records';
import { findLists } from './findLists';

interface Bindings {
  /**
   * May hold undefined; the matches are then computed from an empty array.
   */
  workspace$: ReadOnlyObservableValue<WorkspaceWithLists | undefined>;
  selectedListId$: ReadOnlyObservableValue<number | undefined>;
}

/** Shows the lists of a workspace, so that the user can open one. */
module('tavrin.workspaces').component('tavrinWorkspaceLists', {
  templateUrl: '/templates/workspaces/tavrin-workspace-lists',
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinUrlService'],
    ($attrs, $scope, tavgularComponentBindings, TavrinUrlService) => {
      const { workspace$, selectedListId$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        workspace$: '$',
        selectedListId$: '$',
      });
      // Starts empty, for which findLists returns all lists unfiltered.
      const query$ = ObservableValue<string>('');
      expose($scope, {
        query$,
        selectedListId$,
        listsThatMatchQuery$: computed($scope, [workspace$, query$], (workspace: WorkspaceWithLists | undefined, query) =>
          findLists(workspace?.lists ?? [], query),
        ),
        getHref: ({ shortId, name }: List) => TavrinUrlService.getListHref({ listShortId: shortId, listName: name }),
      });
    },
  ),
});
