/*
 * Shows the last wizard page, which maps elements of an existing list to the title, date and
 * description of calendar events, and then connects the list. The list's elements are loaded
 * before the controller runs, and the service sorts out the text and date elements that can be
 * chosen. Each choice lives in its own observable, which the template, the selection dialogs and
 * the close handler share. Closing the page without cancelling sends the connection request.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listAddons } from '../../shared/constants/addons';
import type { ListElement } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { ElementsPageParameters } from './wizardPages';

lazyModule('tavrin.dialogs').factory(
  'CalendarSyncSelectElementsDialog',
  inject(
    ['$translate', 'CollectionService', 'TavrinCalendarSyncAddonService', 'TavrinStore', 'TavrinUiDialogService', 'TavrinUiSelectDialog'],
    ($translate, CollectionService, calendarSync, TavrinStore, TavrinUiDialogService, TavrinUiSelectDialog) =>
      ({ list, provider, refreshToken, calendar, fromDate }: ElementsPageParameters) => {
        // The key must match the name given to local below, through which the controller receives
        // the loaded elements.
        const resolve = { listElements: () => TavrinStore.elements({ listId: list.id }).load() };

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(listAddons.CALENDAR_SYNC.name),
          isWizard: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-calendar-sync-select-elements-dialog',
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'listElements')], ($dialog, $scope, listElements) => {
            const ofList = { listElements, elementcategories: Object.values(TavrinStore.getEcMap()) };
            const [texts, dates] = [calendarSync.getPossibleTexfieldElements(ofList), calendarSync.getPossibleDateElements(ofList)];
            // Starts with the primary text element. If there is none, the title stays null and the
            // close handler sends nothing until the user picks one.
            const selectedTitleElement$ = ObservableValue<ListElement | null>(texts.find(({ isPrimary }) => isPrimary) ?? null);
            const selectedDateElement$ = ObservableValue<ListElement | null>(dates[0] ?? null);
            const selectedDescriptionElement$ = ObservableValue<ListElement | null>(null);

            // One entry for each row of the page. Title and description draw on the same text
            // elements, which is why a choice in one has to block the other. Only the description
            // may be cleared.
            const choices: { title: TextId; options: ListElement[]; selected$: typeof selectedTitleElement$; nullable: boolean }[] = [
              { title: 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE', options: texts, selected$: selectedTitleElement$, nullable: false },
              { title: 'LIST_ADD_ONS.CALENDAR_SYNC.DATE_ELEMENT', options: dates, selected$: selectedDateElement$, nullable: false },
              {
                title: 'LIST_ADD_ONS.CALENDAR_SYNC.DESCRIPTION_ELEMENT',
                options: texts,
                selected$: selectedDescriptionElement$,
                nullable: true,
              },
            ];

            // The observables are passed to computed in the order of choices, so elements[index]
            // is the current value of choices[index]. Missing fields are determined once, from the
            // elements loaded for this page.
            expose($scope, {
              choices$: computed(
                $scope,
                choices.map(({ selected$ }) => selected$),
                (...elements) => choices.map((choice, index) => ({ ...choice, element: elements[index] })),
              ),
              areFieldsMissing: !texts.length || !dates.length,
              ElementDialog: ({ title, options, selected$, nullable }: (typeof choices)[number]) =>
                TavrinUiSelectDialog<ListElement>({
                  titleTranslateId: title,
                  options,
                  nullable,
                  key: 'uuid',
                  displayKey: 'name',
                  initialOption: selected$.getValue(),
                  // The description is nullable, so the dialog can ask for the icon of an empty
                  // option. The element is therefore tested first.
                  getIconClassNamesForOption: (element) => element && CollectionService.getIconClassNamesForListElement(element),
                  // Blocks an element that another row holds. If the title is element "a", then
                  // "a" is disabled for the description but stays enabled for the title itself,
                  // because the row's own observable is skipped. The empty option is never
                  // blocked.
                  isOptionDisabled: (element) =>
                    Boolean(element) &&
                    choices.some((other) => other.selected$ !== selected$ && other.selected$.getValue()?.uuid === element.uuid),
                }),
            });

            $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              const [title, date] = [selectedTitleElement$.getValue(), selectedDateElement$.getValue()];
              // Title and date are required by connectCalendarWithList. Returning here leaves the
              // dialog unsettled and sends no request.
              if (!title || !date) return undefined;
              // A description that was not chosen is sent as null. On failure the service shows
              // the toast and rejects; the error is just logged here, and the dialog is not
              // resolved.
              return calendarSync
                .connectCalendarWithList({
                  listAllId: list.id,
                  provider: provider.id,
                  refreshToken,
                  calendarId: calendar.id,
                  calendarName: calendar.name,
                  fromDate,
                  titleElementId: title.id,
                  dateElementId: date.id,
                  descriptionElementId: selectedDescriptionElement$.getValue()?.id ?? null,
                })
                .then(resolve, console.warn);
            });
          }),
        });
      },
  ),
);
