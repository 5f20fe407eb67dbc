/*
 * Runs the dashboard screen: it reads the stored settings, gives the grid its widgets and data,
 * and provides the widget dialog and the side panel with entries. Settings come in as observables
 * from the frame and leave through its saveSettings. Grid and view talk in both directions: the
 * grid reports complete lists to updateWidgets, and the view closes gaps through gridApi$. The
 * right to update the view decides about compacting and both toggles, and it is passed on to the
 * grid and the dialog.
 */
import { followRight } from '../../binding/followRight';
import '/templates/viewModi/userWidgets/user-widgets-view.html';
import '/templates/entries/side-panel.css';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree } from '../../shared/records';
import type { ViewSettings } from '../../workspaces/contracts';
import { chartFields, getAggregateOptions } from '../userChartShared/chartData';
import { distinct, setUpUserView } from '../userViewShared/userViewFrame';
import type { DashboardWidget, ShowEntriesRequest, WidgetsGridApi } from './contracts';
import { makeDefaultWidgets } from './defaultWidgets';
import { followWidgetData } from './widgetData';

/** Milliseconds that the grid needs to position a new widget. */
const PLACING_TIME = 100;

interface UserWidgetsViewSettings extends ViewSettings {
  /**
   * Missing until a layout is stored; the default widgets are shown meanwhile.
   */
  widgets?: DashboardWidget[];
  /** Closes gaps in the grid automatically. */
  alwaysCompact?: boolean;
  /** Locks the positions and sizes of the widgets. */
  readOnlyGrid?: boolean;
}

/** Shows a dashboard: a grid of widgets for the entries of many lists. It belongs to a user or a workspace. */
lazyModule('tavrin.viewModi.userWidgets').controller(
  'UserWidgetsViewController',
  inject(
    ['$injector', '$scope', '$translate', 'TavrinStore', 'initialView', 'tavrinLazyLoad'],
    ($injector, $scope, $translate, TavrinStore, initialView, tavrinLazyLoad) => {
      const [screen, view] = [{ $injector, $scope }, initialView!];
      const frame = setUpUserView<UserWidgetsViewSettings>({ ...screen, view, fields: [...chartFields] });
      const { workspaceId } = view;
      const { virtualElements$ } = frame;

      // A personal dashboard has no workspace and can be changed without a right. Any other
      // follows the right in its workspace.
      const canUpdateView$ = workspaceId
        ? followRight($scope, TavrinStore, { workspaceId }, 'updateWorkspaceViews')
        : ObservableValue(true).readOnly();
      const alwaysCompact$ = frame.followSetting('alwaysCompact', true);
      const readOnlyGrid$ = computed(
        $scope,
        [canUpdateView$, frame.followSetting('readOnlyGrid', false)],
        (canUpdate, isLocked) => !canUpdate || isLocked,
      );

      // Made once, so that widgets$ returns the same objects as long as nothing is stored.
      const defaultWidgets = makeDefaultWidgets((id) => $translate.instant(id), view.uuid);
      // An empty stored array counts as a layout: a user who removed all widgets sees an empty
      // dashboard and not the defaults.
      const widgets$ = computed($scope, [frame.followSetting('widgets', null)], (stored): DashboardWidget[] =>
        Array.isArray(stored) ? stored : defaultWidgets,
      );
      const sourceFilter$ = frame.followSetting('sourceFilter', $injector.get('UserViewSourceSelectionService').getDefaultSourceFilter());
      const workspace$ = computed($scope, [$injector.get('WorkspacesAndListsLiveCache').workspacesById$], (byId) =>
        workspaceId ? byId[workspaceId] : undefined,
      );
      const organizationId$ = computed($scope, [workspace$], (workspace) => workspace?.organizationId ?? undefined, distinct);
      const widgetData = followWidgetData(screen, frame, { widgets$, defaultSourceFilter$: sourceFilter$, organizationId$ });

      /* -------------------------------------------------------------------- grid */

      const scrollContainer$ = ObservableValue<JQLite | null>(null);
      const gridApi$ = ObservableValue<WidgetsGridApi | null>(null);

      // Anything but an array is refused, because widgets$ would answer it with the default
      // widgets and the layout of the user would be gone.
      function updateWidgets(widgets: unknown) {
        if (Array.isArray(widgets)) frame.saveSettings({ widgets }, { widgets: widgets$.getValue() });
        else console.warn('updateWidgets: Expected an array but got', widgets);
      }
      function compact() {
        if (canUpdateView$.getValue()) gridApi$.getValue()?.compact();
      }
      let placingTimer: ReturnType<typeof setTimeout> | undefined;
      // Without this, the timer could still scroll and compact after the view has closed.
      onScopeEnd($scope, () => clearTimeout(placingTimer));
      function addWidget(widget: DashboardWidget) {
        updateWidgets([...widgets$.getValue(), widget]);
        // The pane can scroll to the new widget only once its content has grown. The largest
        // scrollTop is content height minus visible height, for example 1500 - 600 = 900.
        placingTimer = setTimeout(() => {
          const pane = scrollContainer$.getValue();
          pane?.animate({ scrollTop: pane[0].scrollHeight - pane[0].clientHeight }, 200);
          if (alwaysCompact$.getValue()) compact();
        }, PLACING_TIME);
      }

      // Kept apart from canUpdateView$ because a dialog may outlive this scope. It follows the
      // right and turns false at the end, so the dialog can tell that its dashboard is gone.
      const areWidgetsEditable$ = ObservableValue(true);
      onScopeEnd($scope, canUpdateView$.stream(areWidgetsEditable$.setValue), () => areWidgetsEditable$.setValue(false));
      function getWidgetDialog(widget?: DashboardWidget) {
        const roles = widgetData.chartData.roles$.getValue();
        // The options of the dialog are made from the roles, so there is no dialog until these are
        // known.
        if (!roles) return null;
        return $injector.get('TavrinCreateWidgetDialog')({
          virtualElements$,
          widgets$,
          areWidgetsEditable$,
          // A function, so that the dialog can read the current name even after a change.
          getDashboardName: () => frame.view$.getValue().name,
          organizationId$,
          defaultSourceFilter$: sourceFilter$,
          groupByOptions: widgetData.getGroupByOptions(roles),
          aggregateOptions: getAggregateOptions(roles),
          widget,
        });
      }

      /* ----------------------------------------------------------- entries panel */

      const entriesPanelIsOpen$ = ObservableValue(false);
      const entriesPanelVirtualFilter$ = ObservableValue<FilterTree | null>(null);
      const entriesPanelListIds$ = ObservableValue<number[] | null>(null);
      // The dock remembers that the panel was open, but the entries that it showed are lost.
      let wereEntriesAskedFor = false;

      expose($scope, {
        view$: frame.view$,
        isOnMobile: $injector.get('tavrinIsOnMobile'),
        isOnMobilePhone: $injector.get('tavrinIsOnMobilePhone'),
        widgets$,
        widgetData,
        workspace$,
        canUpdateView$,
        readOnlyWidgets$: computed($scope, [canUpdateView$], (canUpdate) => !canUpdate),
        readOnlyGrid$,
        alwaysCompact$,
        scrollContainer$,
        gridApi$,
        updateWidgets,
        addWidget,
        compact,
        getWidgetDialog,
        toggleAlwaysCompact() {
          if (!canUpdateView$.getValue()) return;
          // Gaps are also closed in the stored layout, so that nothing moves when this setting is disabled later.
          if (!alwaysCompact$.getValue()) compact();
          // With nothing stored the setting counts as true, so the first call stores false.
          frame.saveSettings({ alwaysCompact: !alwaysCompact$.getValue() });
        },
        // Once the right is confirmed, readOnlyGrid$ equals the stored setting and can simply be
        // negated.
        toggleReadOnlyGrid: () => canUpdateView$.getValue() && frame.saveSettings({ readOnlyGrid: !readOnlyGrid$.getValue() }),

        entriesPanelIsOpen$,
        // Filter and lists are set before the panel opens, so that it does not begin with those of
        // the last request. A request without lists clears the old restriction.
        showEntries({ filter, listIds }: ShowEntriesRequest) {
          wereEntriesAskedFor = true;
          entriesPanelVirtualFilter$.setValue(filter);
          entriesPanelListIds$.setValue(listIds ?? null);
          entriesPanelIsOpen$.setValue(true);
        },
        // Gives null until entries are asked for. The panel gets observables, so it can follow
        // later requests while it stays open.
        GlobalEntriesSidepanel: () =>
          wereEntriesAskedFor
            ? tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'GlobalEntriesSidepanel',
              )({
                restrictToListIds$: entriesPanelListIds$,
                virtualFilter$: entriesPanelVirtualFilter$,
                virtualElements$,
                organizationId$,
              })
            : null,
      });
    },
  ),
);
