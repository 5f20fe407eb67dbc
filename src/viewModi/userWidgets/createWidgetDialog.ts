/*
 * Builds the form dialog in which a user sets up one dashboard widget. The draft lives in four
 * observables for type, title, settings and filter. The choices shown by the template are computed
 * from them, and buildWidget turns them into a DashboardWidget on submission. Meanwhile the dialog
 * watches the dashboard's widgets and the right to change them, and closes once saving is no
 * longer possible. Nothing is stored here; the dialog only resolves with the widget.
 */
import { pick } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import type { SourceFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { mergeWidget } from '../../shared/utils/entries/mergeChanges';
import type { DashboardWidget, WidgetSettings } from './contracts';
import { getChartSettings } from './defaultWidgets';
import { getGridHeight } from './layout';

/**
 * The keys are the values stored as a widget's type. Columns, out of the grid's twelve, and height
 * in pixels only apply to a new widget, because editing keeps the size that the widget has.
 */
const widgetTypes = {
  chart: { nameId: 'WIDGETS.CHART', iconClassNames: 'fa fa-bar-chart', columns: 6, height: 390 },
  monthOverview: { nameId: 'MONTH_OVERVIEW', iconClassNames: 'tvi tvi-calendar', columns: 3, height: 390 },
  chat: { nameId: 'CHAT', iconClassNames: 'tvi tvi-comments', columns: 4, height: 450 },
};
type WidgetType = keyof typeof widgetTypes;

interface Option {
  key: string;
  name: string;
  iconClassNames?: string;
}

/** Creates a widget below the last one, or edits the given one. */
lazyModule('tavrin.viewModi.userWidgets').factory(
  'TavrinCreateWidgetDialog',
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($injector, $translate, TavrinUiDialogService, tavrinLazyLoad) => (data) =>
      TavrinUiDialogService.createDialog<DashboardWidget>({
        title: $translate.instant(data.widget ? 'WIDGETS.EDIT' : 'ADD_WIDGET'),
        isForm: true,
        templateUrl: '/templates/viewModi/userWidgets/widget-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const { widget } = data;
          const type$ = ObservableValue((widget?.type ?? 'chart') as WidgetType);
          const title$ = ObservableValue(widget?.title ?? '');
          // A stored widget may have no settings. The draft is then empty, and its chart choices
          // show as nothing.
          const settings$ = ObservableValue(
            widget ? (widget.settings ?? {}) : getChartSettings('assignments', 'completionStatus', 'bar', { showLegend: true }),
          );
          // The filter has an observable of its own because VirtualFilterDialog is handed the
          // observable, not a value. The copy inside settings$ may therefore be out of date, and
          // buildWidget overwrites it with this one.
          const virtualFilterTree$ = ObservableValue<FilterTree>(settings$.getValue().virtualFilterTree ?? {});
          const change = (settings: WidgetSettings) => settings$.setValue({ ...settings$.getValue(), ...settings });

          // Describes one selectable setting: the name of the present option and a dialog to
          // choose another. A selectedKey that matches no option is shown as nothing, yet it stays
          // in the settings until the user selects something else.
          function makeChoice(
            titleId: TextId,
            options: Option[],
            selectedKey: unknown,
            select: (key: string | null) => void,
            nullable = false,
          ) {
            const selected = options.find(({ key }) => key === selectedKey);
            return {
              titleId,
              name: selected?.name ?? $translate.instant('WIDGETS.NOTHING'),
              select: (option: Option | null) => select(option?.key ?? null),
              getDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'TavrinUiSelectDialog',
                )({
                  titleTranslateId: titleId,
                  key: 'key',
                  displayKey: 'name',
                  options,
                  initialOption: selected,
                  nullable,
                  nullOptionTitle: $translate.instant('WIDGETS.NOTHING'),
                  submitOnSelect: true,
                  getIconClassNamesForOption: (option) => (option as Option).iconClassNames,
                }),
            };
          }
          const types = Object.entries(widgetTypes).map(([key, { nameId, iconClassNames }]) => ({
            key,
            name: $translate.instant(nameId),
            iconClassNames,
          }));
          const chartTypes = ['bar', 'doughnut'].map((key) => ({
            key,
            name: $translate.instant(`WIDGETS.CHART_TYPES.${key.toUpperCase()}`),
          }));

          // Has to be recomputed on each change of type or settings, because makeChoice looks up
          // the selected option once, when it is called.
          const choices$ = computed($scope, [type$, settings$], (type, settings) => {
            const forSetting = (titleId: TextId, options: Option[], key: keyof WidgetSettings, nullable = false) =>
              makeChoice(titleId, options, settings[key], (value) => change({ [key]: value }), nullable);
            // A doughnut offers no split, but groupByLevel2ElementKey is kept. A bar chart split
            // by completionStatus therefore has that split again after a change to doughnut and
            // back.
            const ofChart = [
              forSetting('WIDGETS.CHART_TYPE', chartTypes, 'chartTypeKey'),
              forSetting('USER_VIEWS.GROUP_BY', data.groupByOptions, 'groupByLevel1ElementKey'),
              ...(settings.chartTypeKey === 'doughnut'
                ? []
                : [forSetting('WIDGETS.SPLIT_BY', data.groupByOptions, 'groupByLevel2ElementKey', true)]),
              forSetting('CHARTS.SIZE', data.aggregateOptions, 'aggregateByKey'),
            ];
            // The type can only be chosen for a new widget. buildWidget relies on this: when
            // editing, it keeps widget.type and reads type$ only to recognise a chat.
            return [
              ...(widget ? [] : [makeChoice('WIDGETS.TYPE', types, type, (key) => type$.setValue(key as WidgetType))]),
              ...(type === 'chart' ? ofChart : []),
            ];
          });

          expose($scope, {
            type$,
            title$,
            choices$,
            virtualFilterTree$,
            showLegend$: computed($scope, [settings$], ({ showLegend }) => Boolean(showLegend)),
            hasOwnSources$: computed($scope, [settings$], ({ overrideDefaultSourceFilter }) => Boolean(overrideDefaultSourceFilter)),
            // A setting that is still undefined counts as off, so its first toggle stores true.
            toggle: (key: 'showLegend' | 'overrideDefaultSourceFilter') => change({ [key]: !settings$.getValue()[key] }),
            setSourceFilter: (sourceFilter: SourceFilter) => change({ sourceFilter }),
            describeFilter: (filterTree: FilterTree) =>
              $injector.get('stringifyFilterTree')({ filterTree, elements: data.virtualElements$.getValue() ?? [] }),
            SourceFilterEditDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'SourceFilterEditDialog',
              )({
                sourceFilter: settings$.getValue().sourceFilter ?? data.defaultSourceFilter$.getValue(),
                organizationId: data.organizationId$.getValue(),
              }),
            VirtualFilterDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'VirtualFilterDialog',
              )({
                virtualElements: data.virtualElements$.getValue() ?? [],
                virtualFilterTree$,
                offerToClearFilter: true,
              }),
          });

          // Without a widget to edit, this finds nothing, which is why canSave tests for that case
          // first.
          const findPresent = () => data.widgets$.getValue().find(({ uuid }) => uuid === widget?.uuid);
          const canSave = () => data.areWidgetsEditable$.getValue() && (!widget || findPresent() !== undefined);
          // Runs on each change of the widgets or of the right. If somebody else merely changes
          // the edited widget, the dialog stays open and buildWidget merges that change later.
          const closeIfLost = () => canSave() || $dialog.cancel($dialog.reasonsToClose.toggleButtonDestroyed);
          onScopeEnd($scope, data.widgets$.onChange(closeIfLost), data.areWidgetsEditable$.onChange(closeIfLost));

          function buildWidget(): DashboardWidget {
            const type = type$.getValue();
            const all = { ...settings$.getValue(), virtualFilterTree: virtualFilterTree$.getValue() };
            const title = title$.getValue().trim();
            if (widget) {
              // A title that was emptied falls back to the former one. A chat keeps its stored
              // settings, since the draft would add a filter tree to them.
              const changed = { ...widget, title: title || widget.title, settings: type === 'chat' ? widget.settings : all };
              // Another user may have changed it while the dialog was open.
              return mergeWidget(widget, changed, findPresent() ?? widget) as DashboardWidget;
            }
            const { nameId, columns, height } = widgetTypes[type];
            // The draft starts with chart settings even if another type is chosen afterwards. The
            // month overview therefore takes over only the keys for sources and filter, and a chat
            // takes none.
            const settings = {
              chart: all,
              monthOverview: pick(all, 'sourceFilter', 'overrideDefaultSourceFilter', 'virtualFilterTree'),
              chat: {},
            }[type];
            // Below the lowest bottom edge, the new widget cannot overlap another. Under the
            // default widgets, which end at 450 + 390 = 840, it starts at 840 pixels.
            const offsetTop = getGridHeight(data.widgets$.getValue());
            return {
              uuid: createUuid(),
              type,
              title: title || $translate.instant(nameId),
              columns,
              height,
              offsetColumns: 0,
              offsetTop,
              settings,
            };
          }
          // Submitting checks canSave once more, so the dialog never resolves with a widget whose
          // place is already gone. An ordinary cancel rejects. What remains is a lost dialog or a
          // submission that came too late, and there the typed title is handed to offerLostTexts
          // before the dialog ends.
          $dialog.setCloseHandler(({ isCancel, isLost, resolve, reject, rejectWithoutQuestion }) => {
            if (!isCancel && canSave()) return resolve(buildWidget());
            if (isCancel && !isLost) return reject();
            // the widget, the dashboard or the right to change it is gone
            const title = title$.getValue().trim();
            if (title !== widget?.title) offerLostTexts($injector, widget?.title ?? data.getDashboardName(), title);
            rejectWithoutQuestion();
          });
        }),
      }),
  ),
);
