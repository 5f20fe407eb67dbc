/*
 * Registers a dialog that lists views of a workspace, where the user can switch to a view, create
 * one or drag them into another order. The views come from the caller or else from the store, and
 * are wrapped in view models before they reach the scope. Navigation and sorting go through
 * `makeViewActions`, which the view tabs use as well.
 */
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { View } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ViewModel } from '../contracts';
import { makeViewActions } from './workspaceViews';

lazyModule('tavrin.dialogs').factory(
  'SelectWorkspaceViewDialog',
  inject(
    ['$injector', '$translate', 'TavrinStore', 'TavrinUiDialogService', 'ViewModel'],
    ($injector, $translate, TavrinStore, TavrinUiDialogService, ViewModelOfRecord) =>
      ({ workspace$, selectedView$ = ObservableValue(null), views$: givenViews$, defaultBeforeAnchorUuid$ }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('CHOOSE_VIEW_DROPDOWN.VIEWS'),
          templateUrl: '/templates/workspaces/tavrin-select-workspace-view-dialog',
          controller: inject(['$scope'], ($scope) => {
            // Read once, so the rights and the views remain those of the workspace for which the
            // dialog was opened.
            const workspaceId = workspace$.getValue().id;
            const actions = makeViewActions($injector);
            const canUpdateViews$ = followRight($scope, TavrinStore, { workspaceId }, 'updateWorkspaceViews');
            const views$ = ObservableValue<ViewModel[]>([]);
            // The tabs pass the views that do not fit. Without such a selection, the dialog shows
            // what the store has for the workspace.
            const source = givenViews$ ?? TavrinStore.workspaceViews({ workspaceId });
            // `stream` returns the function that ends it. Without this, the stream would go on
            // updating `views$` after the dialog is gone.
            onScopeEnd(
              $scope,
              source.stream((views: readonly View[]) => views$.setValue(views.map((view) => new ViewModelOfRecord(view)))),
            );

            // A view dropped at the first position has no predecessor in this list, so the
            // caller's anchor is used. If the tabs show a and b and the dialog c and d, dropping d
            // first places it after b, not before a. The anchor is read at the time of the drop,
            // because the number of visible tabs may have changed.
            expose($scope, {
              workspaceId,
              views$,
              selectedView$,
              // Does nothing for the view that is already selected. The uuids are compared because
              // `views$` contains newly made view models, which are not identical to the selected
              // object.
              switchToView: (view: View) => view.uuid === selectedView$.getValue()?.uuid || actions.goToView(view),
              CorvanoCreateDashboardViewDialog: () => actions.getCreationDialog(workspace$.getValue()),
              dndConfig: {
                name: 'tavrin-workspace-views-dnd',
                options: { mirrorContainer: document.body, moves: () => canUpdateViews$.getValue() },
                on: {
                  'drop-model': (_event, _item, _target, _source, drop: ModelDrop<View>) =>
                    actions.reorder(drop, defaultBeforeAnchorUuid$?.getValue()),
                },
              } satisfies DragAndDropConfiguration,
            });
          }),
        }),
  ),
);
