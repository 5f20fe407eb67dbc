/*
 * Runs the dialog that manages the lists and iCal feeds of a user calendar. followCalendarSources
 * supplies the current state as observables, and the handlers derive a new array from it and pass
 * that to saveSettings, so there is no draft to commit or discard on closing. The dialogs for
 * choosing a list, a feed or a colour are exposed as functions of their own, separate from the
 * handlers that store a result.
 */
import { countBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ViewModel } from '../../workspaces/contracts';
import type { CalendarSource, ExternalCalendar } from '../calendarShared/contracts';
import { followCalendarSources, getLeastUsedColor, isVisible } from './calendarSources';
import type { ChosenFeed, ChosenSource } from './contracts';

/**
 * The pair identifies a source. List 5 can therefore be in the calendar twice, with date fields 8
 * and 9, and a new colour for one leaves the other alone.
 */
const isSameSource = (one: CalendarSource, other: CalendarSource) =>
  one.listId === other.listId && one.dateElementId === other.dateElementId;

const makeController = (view: ViewModel) =>
  inject(['$injector', '$scope', '$translate', 'TavrinConfirmService'], ($injector, $scope, $translate, TavrinConfirmService) => {
    const { saveSettings, storedSources$, sources$, externalCalendars$, listsById$, dateElementsByListId$, countText$ } =
      followCalendarSources({ $injector, $scope }, view);
    // Counts lists and feeds together, so that a new calendar of either kind takes the colours of
    // both into account. Two red lists and a blue feed give { red: 2, blue: 1 }.
    const getColorsCount = () => countBy([...sources$.getValue(), ...externalCalendars$.getValue()], 'color');

    // Always change the stored sources, because they include lists that are currently not shown.
    const changeSource = (source: CalendarSource, changes: Partial<CalendarSource>) =>
      saveSettings({
        sources: storedSources$.getValue().map((other) => (isSameSource(other, source) ? { ...other, ...changes } : other)),
      });
    // Feeds are matched by uuid, so two feeds with the same name stay independent. Only the
    // matching feed is copied and changed; the others are passed on as they are.
    const changeCalendar = ({ uuid }: ExternalCalendar, changes: Partial<ExternalCalendar>) =>
      saveSettings({
        externalCalendars: externalCalendars$.getValue().map((other) => (other.uuid === uuid ? { ...other, ...changes } : other)),
      });

    async function removeCalendar({ uuid, name }: ExternalCalendar) {
      const isConfirmed = await ignoreCancel(
        TavrinConfirmService.confirmDelete({
          title: $translate.instant('USER_CALENDAR_VIEW.SOURCES_PANEL.REMOVE_CALENDAR'),
          text: $translate.instant('USER_CALENDAR_VIEW.SOURCES_PANEL.CONFIRM_REMOVING_EXTERNAL_CALENDAR', { name }),
          okButtonText: $translate.instant('BUTTONS.REMOVE'),
        }),
      );
      // The feeds are read only after the confirmation, so changes made while the question was
      // open are kept.
      if (isConfirmed) saveSettings({ externalCalendars: externalCalendars$.getValue().filter((other) => other.uuid !== uuid) });
    }

    expose($scope, {
      title$: countText$,
      sources$,
      externalCalendars$,
      listsById$,
      dateElementsByListId$,
      isVisible,
      // Names what a click will do, not the current state: a visible calendar gets the text for
      // hiding it.
      getVisibilityTitle: (calendar: { visible?: boolean }) =>
        $translate.instant(
          isVisible(calendar) ? 'USER_CALENDAR_VIEW.SOURCES_PANEL.HIDE_CALENDAR' : 'USER_CALENDAR_VIEW.SOURCES_PANEL.SHOW_CALENDAR',
        ),

      changeSourceColor: (source: CalendarSource, color: string) => changeSource(source, { color }),
      // Goes through isVisible because `visible` may be missing. The toggle then stores an
      // explicit true or false.
      toggleSourceVisibility: (source: CalendarSource) => changeSource(source, { visible: !isVisible(source) }),
      removeSource: (source: CalendarSource) =>
        saveSettings({ sources: storedSources$.getValue().filter((other) => !isSameSource(other, source)) }),
      // Does nothing if the pair is already stored. The check uses the stored sources, so it also
      // finds a source whose list is currently not shown, and saving keeps such sources in the
      // array.
      addSource({ list, dateElement }: ChosenSource) {
        const source = { visible: true, color: getLeastUsedColor(getColorsCount()), listId: list.id, dateElementId: dateElement.id };
        const stored = storedSources$.getValue();
        if (!stored.some((other) => isSameSource(other, source))) saveSettings({ sources: [...stored, source] });
      },

      failedCalendars$: $injector.get('ICalService').failedCalendars$,
      changeCalendarColor: (calendar: ExternalCalendar, color: string) => changeCalendar(calendar, { color }),
      toggleCalendarVisibility: (calendar: ExternalCalendar) => changeCalendar(calendar, { visible: !isVisible(calendar) }),
      removeCalendar,
      // A feed counts as a duplicate only if its URL is exactly the same; name and colour do not
      // matter. The uuid is created here because changing and removing a feed rely on it.
      addCalendar(feed: ChosenFeed) {
        const stored = externalCalendars$.getValue();
        if (!stored.some(({ url }) => url === feed.url))
          saveSettings({ externalCalendars: [...stored, { uuid: createUuid(), visible: true, ...feed }] });
      },

      // Receives the sources as they are when the dialog opens, and does not follow later changes.
      AddCalendarSourceDialog: () => $injector.get('AddCalendarSourceDialog')({ sources: sources$.getValue() }),
      AddICalDialog: () => $injector.get('AddICalDialog')({ colorsCount: getColorsCount() }),
      ColorSelectDialog: () => $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiColorSelectDialog')(),
      // Wraps the current date field in a new observable that nothing here updates, so the entries
      // dialog keeps the field it was opened with.
      EntriesDialog: ({ listId }: CalendarSource) =>
        $injector.get('CalendarViewEntriesDialog')({
          list: listsById$.getValue()[listId],
          dateElement$: ObservableValue(dateElementsByListId$.getValue()[listId]),
        }),
    });
  });

/** Edits the lists and feeds of a user calendar. Every change is saved at once. */
lazyModule('tavrin.viewModi.userCalendar').factory(
  'UserCalendarSourcesDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => (view) =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('USER_CALENDAR_VIEW.SOURCES_PANEL.TITLE'),
        templateUrl: '/lazy-modules/tavrin.viewModi.userCalendar/user-calendar-sources-dialog',
        dialogClassNames: ['tavrin-ui-dialog--medium'],
        isForm: false,
        controller: makeController(view),
      }),
  ),
);
