/*
 * Offers to open the displayed resource in another edition, either as rows or as a button with a
 * menu. Both components ask `getOpenInAppOptions` with the current user, list and workspace, so
 * the button is offered exactly when this gives at least one option. The entry does not influence
 * the options; it only makes the link of the rows more precise.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { Edition } from '../../../shared/editions';
import type { List, ListEntry, Workspace } from '../../../shared/records';

/**
 * Each observable may hold null or undefined, which means that no such resource is displayed.
 */
interface Bindings {
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
  list$: ReadOnlyObservableValue<List | null | undefined>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
}

/** Shows a row for each other edition of the user that can open the entry, list or workspace. */
module('tavrin.apps').component('tavrinOpenInAppRows', {
  templateUrl: '/templates/apps/tavrin-open-in-app-rows',
  controller: inject(
    ['$attrs', '$scope', 'AuthenticationService', 'SharedAppLogic', 'TavrinUrlService', 'getOpenInAppOptions', 'tavgularComponentBindings'],
    ($attrs, $scope, { currentUser$ }, { getAppShortName }, TavrinUrlService, getOpenInAppOptions, tavgularComponentBindings) => {
      const { listEntry$, list$, workspace$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listEntry$: '<',
        list$: '<',
        workspace$: '<',
      });

      // Builds the link for the most specific resource: the entry within its list, then the list,
      // then the workspace. It reads the values on click, so a change after drawing is respected.
      // An entry without a list can't be addressed and falls through to the workspace.
      function getLink(): string {
        const entry = listEntry$.getValue();
        const list = list$.getValue();
        const workspace = workspace$.getValue();
        const absolute = true;
        if (entry && list) return TavrinUrlService.getEntryHref({ listShortId: list.shortId, entryAllId: entry.shortId, absolute });
        if (list) return TavrinUrlService.getListHref({ listShortId: list.shortId, absolute });
        // Requires a workspace if there is no list. The rows have to be absent if both are
        // missing, otherwise this access throws.
        return TavrinUrlService.getWorkspaceHref({ workspaceShortId: workspace!.shortId, absolute });
      }

      // `options$` is computed again when the user, list or workspace changes. The entry is left
      // out of its sources because only `getLink` needs it.
      expose($scope, {
        options$: computed($scope, [currentUser$, list$, workspace$], (user, list, workspace) =>
          getOpenInAppOptions({ user, list, workspace }),
        ),
        getIcon: ({ type }: Edition) => TavrinUrlService.getAppIconPath(type),
        getWords: ({ type }: Edition) => ({ app: getAppShortName(type) }),
        open: (app: Edition) => TavrinUrlService.openInApp(getLink(), app),
      });
    },
  ),
});

/**
 * Declarations of the same interface in one module are merged, so the types of these properties
 * have to stay identical to those above.
 */
interface Bindings {
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
  list$: ReadOnlyObservableValue<List | null | undefined>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
}

/** Opens these rows as a menu. The content of the element is the button. */
module('tavrin.apps').component('tavrinOpenInAppButton', {
  transclude: true,
  templateUrl: '/templates/apps/tavrin-open-in-app-button',
  controller: inject(
    ['$attrs', '$scope', 'AuthenticationService', 'getOpenInAppOptions', 'tavgularComponentBindings'],
    ($attrs, $scope, { currentUser$ }, getOpenInAppOptions, tavgularComponentBindings) => {
      // The observables are kept as a whole because they are also put on the scope, where the
      // template can reach them next to `isOffered$`.
      const bound = tavgularComponentBindings<Bindings>($scope, $attrs, { listEntry$: '<', list$: '<', workspace$: '<' });
      expose($scope, {
        ...bound,
        isOffered$: computed(
          $scope,
          [currentUser$, bound.list$, bound.workspace$],
          (user, list, workspace) => getOpenInAppOptions({ user, list, workspace }).length > 0,
        ),
      });
    },
  ),
});
