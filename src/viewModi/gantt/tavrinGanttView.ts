import { retryFailedLoad } from '../../binding/failedLoad';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, followChanges, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { internalDateFormat } from '../../shared/constants/formats';
import { moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { guardPlaceOfAddEntry } from '../entryData/placeOfAddEntry';
import { followUnconnectedCountOfTree } from '../entryData/unconnectedCount';
import { getTimeSpan } from '../timeAxis/days';
import { drawAxis } from './axisLayer';
import { drawBars } from './barLayer';
import { getUpdateParamsForNewStart } from './dateUpdates';
import { findPart } from './findPart';
import { type ElementSetting, followAggregations, type GanttBindings, makeGanttFields, makeGanttRows } from './ganttData';
import { makeGanttViewShortcuts } from './ganttShortcuts';
import { startGestures } from './gestures';
import { followRecordsInView } from './recordsInView';
import { makeSubentriesDragAndDrop, startReorderingColumns } from './rowDragAndDrop';
import { drawRows } from './rowLayer';
import { makeSchedule } from './schedule';
import { makeTimeline } from './timeline';
import { GanttViewUnconnectedEntriesDialog } from './unconnectedEntriesDialog';
import { drawWorkload } from './workloadLayer';

/** Shows the entries of a list as a tree beside a time axis. */
lazyModule('tavrin.viewModi.gantt').component('tavrinGanttView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.gantt/gantt-view',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
      'TavrinStore',
    ],
    function (
      this: angular.IController,
      $attrs,
      $element,
      $injector,
      $scope,
      $translate,
      CollectionService,
      selection,
      tavgularComponentBindings,
      tavrinLazyLoad,
      TavrinStore,
    ) {
      const bindings = tavgularComponentBindings<GanttBindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { list, view } = bindings;
      const ofList = { listId: list.id };
      const context = { ...bindings, $injector, scope: $scope };
      const fields = makeGanttFields(context);
      const rows = makeGanttRows(context, fields);
      retryFailedLoad($scope, $injector, () => rows.loadState$.getValue() === 'failed', rows.reload);
      const timeline = makeTimeline(context, fields, rows);
      const schedule = makeSchedule(context, fields, rows);
      const parts = { ...context, element: $element[0], fields, rows, timeline };
      const rowDrag = makeSubentriesDragAndDrop(parts);
      const shortcuts = makeGanttViewShortcuts(parts);
      const { viewSettings$, listElements$, dateElement$, subentriesElement$, showResourcePlanning$ } = fields;
      const { isOnMobilePhone } = $injector.get('$rootScope');

      this.$postLink = () => {
        const gantt = { ...parts, scroller: findPart($element[0], 'scroller') };
        onScopeEnd(
          $scope,
          timeline.totalWidthOfFixedColumns$.stream((width) => $element[0].style.setProperty('--fixed-width', `${width}px`)),
        );
        timeline.attach(gantt.scroller, findPart(gantt.scroller, 'canvas'));
        drawAxis(gantt, schedule);
        drawRows(gantt, rowDrag.logic, shortcuts.edit);
        drawBars(gantt, schedule, startGestures(gantt, schedule));
        drawWorkload(gantt);
        followRecordsInView(gantt, schedule);
        startReorderingColumns(gantt);
        placeOfAddEntry.redirectClicks($element, '.tavrin-gantt-view__row--add-entry :is(.tavrin-add-item-control, button)');
      };

      const placeOfAddEntry = guardPlaceOfAddEntry($injector);
      onScopeEnd(
        $scope,
        TavrinStore.entries(ofList).subscribe(({ added }) => {
          const last = rows.getRecordOfRow(rows.rows$.getValue().length);
          if (last && added?.some(({ uuid }) => uuid === last.uuid)) placeOfAddEntry.noteRow(last);
        }),
      );

      /* ------------------------------------------------------------- entries */

      async function connectListEntry(entry: ListEntry) {
        const [tree, dateElement] = [subentriesElement$.getValue(), dateElement$.getValue()];
        if (!tree || !dateElement) return;
        const values = {
          ...toEntryValues(tree, { connected: true, sortOrder: rows.entries$.getValue().findHighestSortOrder() + 1 }),
          ...(getEntryValue(entry, dateElement, 'date') ? {} : getUpdateParamsForNewStart(dateElement, entry, moment())),
        };
        await rows.updateEntry(entry, values);
        const timeSpan = rows.getRowIndex(entry.uuid) > 0 && getTimeSpan({ ...entry, ...values }, dateElement);
        timeline.ensureVisibilityOfListEntryRow(entry.uuid);
        if (timeSpan) timeline.showDate(timeSpan.start);
      }

      function getTreeDefaults() {
        const tree = subentriesElement$.getValue();
        return tree ? toEntryValues(tree, { connected: true }) : {};
      }

      async function adjustDates() {
        const [dateElement, dependenciesElement] = [dateElement$.getValue(), fields.dependenciesElement$.getValue()];
        const isConfirmed = await $injector.get('TavrinConfirmService').confirmAsBoolean({
          title: $translate.instant('ADJUST_DATES'),
          text: $translate.instant('ADJUST_DATES_EXPLANATION'),
          okButtonText: $translate.instant('BUTTONS.CONTINUE'),
        });
        if (!isConfirmed || !dateElement || !dependenciesElement) return;
        const payload = { dateElementAllId: dateElement.uuid, dependencyElementAllId: dependenciesElement.uuid, strategy: 'moveLater' };
        // The store reports a failure.
        await TavrinStore.dispatch(TavrinStore.entries(ofList).adjustDatesForDependencies(payload)).catch(() => {});
      }

      const scrollToEnd = () => timeline.scrollerLogic.scrollTop$.setValue(timeline.scrollerLogic.maxScrollTop$.getValue());
      async function addEntryInDialog() {
        const dateElement = dateElement$.getValue();
        const date = dateElement ? toEntryValues(dateElement, { date: moment().format(internalDateFormat), duration: '1 day' }) : {};
        const created = $injector.get('EntryService').openCreateEntryDialogForList({
          list,
          listElements: listElements$.getValue(),
          entryPrototype: { ...getTreeDefaults(), ...date },
          filterTree: rows.selectedFilterTree$.getValue(),
        });
        if (await ignoreCancel(created)) scrollToEnd();
      }

      const allEntriesSelected$ = followChanges($scope, selection, () => selection.areAllListEntriesSelected(ofList));

      /* ------------------------------------------------------------- settings */

      const fieldChoice = (setting: ElementSetting, category: string, text: string, element$: typeof dateElement$, nullable = false) => ({
        titleId: `GANTT_VIEW.FIELDS.${text}`,
        name$: computed($scope, [element$], (element) => element?.name ?? $translate.instant('GANTT_VIEW.FIELDS.NONE')),
        getDialog: () =>
          $injector.get('SelectOrCreateElementDialog')({
            list,
            elements: listElements$
              .getValue()
              .filter((element) => fields.getCategoryName(element) === category)
              .filter(({ uuid }) => setting !== 'secondaryDateElementShortId' || uuid !== dateElement$.getValue()?.uuid),
            validElementcategories: fields.elementcategories.filter(({ name }) => name === category),
            selectedElementUUID: element$.getValue()?.uuid,
            dialogTitleTranslateId: `GANTT_VIEW.FIELDS.${text}` as TextId,
            nullable,
            nullableTranslateId: 'GANTT_VIEW.FIELDS.NONE',
          }),
        choose: (element: ListElement | null) => fields.saveSettings({ [setting]: element?.shortId ?? null }),
      });

      expose($scope, {
        list,
        view$: fields.view$,
        isOnMobilePhone,
        entryWords: $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list),
        loadState$: rows.loadState$,
        reload: rows.reload,
        canCreateListEntries$: fields.canCreateListEntries$,
        canUpdateListEntries$: fields.canUpdateListEntries$,
        aggregations$: followAggregations(context, fields, rows),
        allEntriesSelected$,
        subentriesDragAndDrop: rowDrag.config,
        selectionFocus: shortcuts.selectionFocus,
        onShortcut: shortcuts.onShortcut,
        isShortcutAvailable: shortcuts.isShortcutAvailable,
        onPrintableCharacter: shortcuts.onPrintableCharacter,
        toggleSelectAll: () => selection.setSelectAllFlag({ ...ofList, selectAll: !allEntriesSelected$.getValue() }),
        getDragAndDropScrollingBounds() {
          const { top, right, bottom, left } = findPart($element[0], 'scroller').getBoundingClientRect();
          return { top, right, bottom, left: left + timeline.totalWidthOfFixedColumns$.getValue() };
        },

        headers$: computed($scope, [timeline.columns$, rows.orderBy$], (columns, [order]) =>
          columns.map(({ listElement, width }) => ({
            listElement,
            key: `${listElement.uuid}:${listElement.elementcategory}`,
            style: { width: `${width}px` },
            icon: CollectionService.getIconClassNamesForListElement(listElement),
            direction: order.elementId === listElement.id && viewSettings$.getValue().orderBy ? order.direction : undefined,
          })),
        ),
        orderByListElement: rows.orderByListElement,
        openAllEntries: rows.openAllEntries,
        collapseAllEntries: rows.collapseAllEntries,
        isAnyCollapsed$: computed($scope, [rows.collapsed$, rows.rows$], (collapsed) => {
          const entries = rows.entries$.getValue();
          return [...collapsed].some((uuid) => rows.getRowIndex(uuid) > 0 && entries.hasChildren(entries.find(uuid)));
        }),
        ListElementHeaderDialog: (listElement: ListElement) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ListElementHeaderDialog',
          )({
            list,
            view,
            listElement,
            listElements: listElements$.getValue(),
            filterTree: rows.selectedFilterTree$.getValue(),
            listEntriesFilteredTotal: CollectionService.countFilteredEntries(),
          }),
        SwitchVisibleElementsDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'SwitchVisibleElementsDialog',
          )({
            view,
            elements: $injector.get('listUserConfigWithHiddenFilter')(view, listElements$.getValue()),
          }),

        offerInlineCreationOfEntries$: computed(
          $scope,
          [fields.list$],
          (list) => !$injector.get('EntryService').useDialogForCreationOfEntriesInList({ list }),
        ),
        addEntryInDialog,
        getFilterTree: () => rows.selectedFilterTree$.getValue(),
        onListEntriesCreated: scrollToEnd,
        createListEntryPrototype({ text }: { text: string }) {
          const dateElement = dateElement$.getValue();
          return {
            ...CollectionService.getListEntryUpdateOrCreateParams({ text, list, listElements: listElements$.getValue() }),
            ...getTreeDefaults(),
            ...(dateElement && toEntryValues(dateElement, { date: moment().format(internalDateFormat), duration: '1 day' })),
          };
        },
        unconnectedCount$: followUnconnectedCountOfTree({ scope: $scope, TavrinStore, ...ofList, listElements$, subentriesElement$ }),
        getUnconnectedEntriesDialog: () => GanttViewUnconnectedEntriesDialog({ ...parts, connectListEntry }),
        adjustDates,

        timeline,

        showCriticalPaths$: schedule.showCriticalPaths$,
        showResourcePlanning$,
        toggleShowCriticalPath: () =>
          fields.saveSettings({ showCriticalPaths: !schedule.showCriticalPaths$.getValue() }, { addToUndoStack: false }),
        toggleShowResourcePlanning: () =>
          fields.saveSettings({ showResourcePlanning: !showResourcePlanning$.getValue() }, { addToUndoStack: false }),
        fieldChoices: [
          fieldChoice('dateElementShortId', 'Date', 'DATE', dateElement$),
          fieldChoice('secondaryDateElementShortId', 'Date', 'SECONDARY_DATE', fields.secondaryDateElement$, true),
          fieldChoice('subentriesElementShortId', 'Subentries', 'SUBENTRIES', subentriesElement$),
          fieldChoice('assignmentsElementShortId', 'Persons', 'ASSIGNMENTS', fields.assignmentsElement$),
          fieldChoice('workloadElementShortId', 'Number', 'WORKLOAD', fields.workloadElement$, true),
        ],
        workloadRules$: fields.workloadRules$,
        saveSettings: fields.saveSettings,
      });
    },
  ),
});
