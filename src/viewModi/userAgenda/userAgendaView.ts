/*
 * Connects the agenda's date range, its due tasks and their grouping. The switch fromToday$ and
 * the current day determine dateRange$, which goes into the setup of the due tasks and also into
 * the grouping by day. The order is kept apart from this: it starts with the first date field and
 * changes when the user picks another field. Since lists have different elements, order and group
 * are looked up again for the list of each entry.
 */
import '/templates/viewModi/userAgenda/user-agenda-view.html';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { VirtualElement } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { getLastMoment } from '../../shared/utils/dates/dates';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { EntryListConfig } from '../userViewShared/entryList';
import { byUuid, type FieldOrder, getDirectionTranslateId, getNextOrder } from '../userViewShared/listGroups';
import { setUpDueTasks } from '../userViewShared/taskViews';
import { getAgendaRange, getDayGroup } from './agendaDays';

/** Shows the unfinished tasks of all lists, day by day. */
lazyModule('tavrin.viewModi.userAgenda').controller(
  'UserAgendaViewController',
  inject(
    ['$injector', '$scope', '$translate', 'DateControlService', 'TavrinLanguageService', 'VirtualElementsService', 'initialView'],
    ($injector, $scope, $translate, DateControlService, { dateLocale$ }, VirtualElementsService, view) => {
      const today$ = followToday($scope);
      // The agenda opens with the seven days from today. Setting the same value again does not
      // trigger a recalculation.
      const fromToday$ = ObservableValue.withOptions(true, { distinctUntilChanged: true });
      // The locale is not a parameter of getAgendaRange. It is listed so that the range is
      // recalculated when the language changes, because the first day of the week depends on it.
      const dateRange$ = computed($scope, [fromToday$, today$, dateLocale$], getAgendaRange);
      const { frame, entryList: dueTasks, assignedToMe } = setUpDueTasks({ $injector, $scope }, view!, dateRange$, ['title', 'date']);
      const dateElements$ = frame.followElementsOfKind('Date');

      const chosenOrder$ = ObservableValue<FieldOrder | null>(null);
      // Until the user has chosen an order, the first date field is used. If there is no date
      // field either, the order is null and the entries are sorted by uuid.
      const order$ = computed(
        $scope,
        [chosenOrder$, dateElements$],
        (chosen, [date]) => chosen ?? (date ? getNextOrder(null, date.key) : null),
      );
      // Can be undefined, either because there is no order or because its field is not among the
      // present elements.
      const orderElement$ = computed($scope, [order$, frame.virtualElements$], (order, elements) =>
        elements?.find(({ key }) => key === order?.elementKey),
      );

      // Starts from the configuration of the due tasks and replaces parts of it. The spread must
      // come first, and its own dependencies have to be carried over, since the new array would
      // otherwise drop them.
      const entryList: EntryListConfig = {
        ...dueTasks,
        dependencies: [...(dueTasks.dependencies ?? []), orderElement$],
        placeholder: ['USER_AGENDA_VIEW.NO_ENTRIES_YET'],
        // The uuid comes last as a tie-breaker, so that entries with equal values keep a fixed
        // order. A list without the chosen field is sorted by uuid alone.
        getOrderBy(source) {
          const element = frame.findListElement(orderElement$.getValue(), source);
          return element ? [{ elementId: element.id, direction: order$.getValue()?.direction }, byUuid] : [byUuid];
        },
        groupDependency$: dateRange$,
        // Groups by the first date field even if the user orders by something else, so the order
        // applies within the days.
        getGroup(source) {
          const element = frame.findListElement(dateElements$.getValue()[0], source);
          const end = element ? getLastMoment({ listEntry: source.listEntry, listElement: element }) : moment.invalid();
          return getDayGroup(moment(element && getEntryValue(source.listEntry, element, 'date')), end, {
            range: dateRange$.getValue(),
            now: today$.getValue(),
            dateFormat: DateControlService.getFormat('date'),
            translate: (id) => $translate.instant(id),
          });
        },
      };

      expose($scope, {
        filterLogic: frame.filterLogic,
        virtualElements$: frame.virtualElements$,
        assignedToMe,
        entryList,
        fromToday$,
        orderElement$,
        direction$: computed($scope, [order$], (order) => $translate.instant(getDirectionTranslateId(order?.direction))),
        orderByOptions$: computed($scope, [frame.virtualElements$], (elements) =>
          elements?.filter(VirtualElementsService.offerToOrderByVirtualElement),
        ),
        // The choice is held in memory and is not written to the view's settings, so a newly
        // opened agenda starts with the default order again.
        orderByVirtualElement: ({ key }: VirtualElement) => chosenOrder$.setValue(getNextOrder(order$.getValue(), key)),
      });
    },
  ),
);
