/*
 * Follows the views of the current workspace in the store, sorts them and lets `makeFittingTabs`
 * divide them into visible and invisible ones. The invisible ones go to a dialog, which is also
 * told the last visible tab so that sorting works across both. A click sets the optimistic
 * selection first and then navigates, while `selectedView$` reports the actual selection. Drops
 * and navigation use the actions that the dialog shares.
 */
import { sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { makeFittingTabs, makeSettingsToggle } from '../../binding/fittingTabs';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { View, Workspace } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ViewModel } from '../contracts';
import { makeViewActions } from './workspaceViews';

interface Bindings {
  workspace$: ReadOnlyObservableValue<Workspace>;
  /**
   * Null while no view is selected; a click on a tab then switches to it.
   */
  selectedView$: ReadOnlyObservableValue<ViewModel | null>;
}

/** Shows the views of a workspace as tabs. Those that do not fit are in a dropdown at the end. */
module('tavrin.workspaces').component('tavrinWorkspaceViewTabs', {
  templateUrl: '/templates/workspaces/tavrin-workspace-view-tabs',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'tavgularComponentBindings', 'TavrinGlobalEventService', 'TavrinStore', 'TavrinUrlService', 'utils'],
    ($attrs, $injector, $scope, tavgularComponentBindings, TavrinGlobalEventService, TavrinStore, TavrinUrlService, utils) => {
      const { workspace$, selectedView$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { workspace$: '<', selectedView$: '<' });
      const actions = makeViewActions($injector);

      // The navigation bar keeps this component when the user switches to another workspace.
      const views$ = ObservableValue<View[]>([]);
      // Ends the stream of the workspace shown so far. It starts as an empty function, so that
      // `followWorkspace` can call it the first time too.
      let stopViews = () => {};
      // The old stream has to end first, or it could still write views of the previous workspace.
      // Emptying `views$` removes the old tabs before the new views arrive. Without an id, only
      // the stream ends. Views with a false `isPublic` precede those with a true one, and `name`
      // decides between equal sort orders.
      function followWorkspace(workspaceId?: number) {
        stopViews();
        if (workspaceId === undefined) return;
        views$.setValue([]);
        stopViews = TavrinStore.workspaceViews({ workspaceId }).stream((views) =>
          views$.setValue(sortBy(views, 'isPublic', 'sortOrder', 'name')),
        );
      }
      const workspaceId$ = computed($scope, [workspace$], (workspace) => workspace?.id);
      // The arrow function looks up `stopViews` when the scope ends. Passing the variable itself
      // would hand over the function it holds now, and miss the streams of workspaces opened
      // later.
      onScopeEnd($scope, workspaceId$.stream(followWorkspace), () => stopViews());
      // Null instead of an object with an undefined id. As an observable, it makes both rights
      // below follow the workspace.
      const place$ = computed($scope, [workspaceId$], (workspaceId) => (workspaceId === undefined ? null : { workspaceId }));
      const canUpdateViews$ = followRight($scope, TavrinStore, place$, 'updateWorkspaceViews');
      const canCreateViews$ = followRight($scope, TavrinStore, place$, 'createWorkspaceViews');

      const toggleSettings = makeSettingsToggle();
      const tabs = makeFittingTabs($scope, views$, selectedView$);
      const { visibleViews$, invisibleViews$, optimisticSelectedView$ } = tabs;
      // The anchor for views dropped first in the dropdown. Null if no tab is visible, and then
      // there is no view to place them after.
      const lastVisibleUuid$ = computed($scope, [visibleViews$], (views) => views.at(-1)?.uuid ?? null);

      // Compares with the actual selection, not the optimistic one. The optimistic one is set
      // before navigating, so the choice shows without waiting for the new state.
      function switchToView(view: View) {
        if (view.uuid === selectedView$.getValue()?.uuid) return;
        optimisticSelectedView$.setValue(view);
        actions.goToView(view);
      }

      // Returns whether it has handled the click, so that the caller can stop. The browser's own
      // reaction is prevented, since the view is opened here.
      function openInNewTab(event: JQuery.TriggeredEvent, view: View) {
        if (!TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return false;
        event.preventDefault();
        TavrinUrlService.openInNewTab(actions.getViewUrl(view));
        return true;
      }

      expose($scope, {
        ...tabs,
        canCreateViews$,
        getIconClassNamesForViewType: utils.getIconClassNamesForViewType,
        switchToView,
        openInNewTab,
        // The order matters: the gesture for a new tab works on the selected view too, another
        // view is switched to, and only a plain click on the selected view reaches its settings.
        onViewClicked(event: JQuery.TriggeredEvent, view: View) {
          if (openInNewTab(event, view)) return;
          if (view.id !== selectedView$.getValue()?.id) return switchToView(view);
          // `currentTarget` is read during the event, because it is not kept once the event has
          // been dispatched. The dialog is passed as a function, so it is requested only if
          // `toggleSettings` calls that.
          void toggleSettings(event.currentTarget, () =>
            $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ViewSettingsDialog')({ view }),
          );
        },
        // Receives observables rather than values, so an open dialog follows changes of the
        // window's fitting tabs. Its selection is the optimistic one, which also covers a view
        // that is still being opened.
        getMoreViewsDialog: () =>
          $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectWorkspaceViewDialog')({
            workspace$,
            selectedView$: optimisticSelectedView$,
            views$: invisibleViews$,
            defaultBeforeAnchorUuid$: lastVisibleUuid$,
          }),
        getCreationDialog: () => actions.getCreationDialog(workspace$.getValue()),
        dndConfig: {
          name: 'tavrin-workspace-view-tabs-dnd',
          inProgressClass: 'tavrin-workspace-view-tabs-dnd-in-progress',
          options: {
            mirrorContainer: document.body,
            axis: 'x',
            direction: 'horizontal',
            animationDuration: 200,
            // Asks for the right on each call, so gaining or losing it takes effect without new
            // options. A tab dropped at index 0 has no predecessor, and `reorder` then sends a
            // null anchor.
            moves: () => canUpdateViews$.getValue(),
          },
          on: { 'drop-model': (_event, _item, _target, _source, drop: ModelDrop<View>) => actions.reorder(drop) },
        } satisfies DragAndDropConfiguration,
      });
    },
  ),
});
