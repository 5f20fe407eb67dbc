/*
 * Reads the date field of a diary page for display, opens a dialog to pick another day, and writes
 * the picked day back to the store. The caller passes the dialog's result to the handler, which
 * updates the field first and then the title, if that is a date itself.
 */
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { computed } from '../../binding/screen';
import type { DateEditResult } from '../../controls/contracts';
import type { Injector } from '../../framework/injectables';
import { moment } from '../../shared/dateTime';
import type { ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

/** Manages the date of a diary page. If the page's title is a date, it changes with it. */
export function makeDiaryDate($injector: Injector, scope: angular.IScope, page$: Observable<ListEntry | null>) {
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const getDate = (page: ListEntry | null) => getEntryValue(page, entries.diaryDateElement$.getValue(), 'date');

  return {
    /** Null if the list has no field for the date. */
    diaryDateText$: computed(scope, [page$, entries.diaryDateElement$], (page, element) =>
      element ? (getDate(page) ? moment(getDate(page)).format('ll') : '') : null,
    ),

    getDatePicker: (page: ListEntry) =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectDayDialog')({
        title: $injector.get('OutlineRenderService').getName(page),
        date: getDate(page),
        showClearDate: true,
      }),

    async handleDatePickerResult({ result, listEntry }: { result: DateEditResult; listEntry: ListEntry }) {
      const [element, stored] = [entries.diaryDateElement$.getValue(), getDate(listEntry)];
      // Stops if there is no date field or nothing would change: the same calendar day was picked,
      // whatever its time, or the date was cleared where none is stored. With 5 March 09:00
      // stored, picking 5 March 17:00 writes nothing.
      if (!element || (result.date ? stored && moment(result.date).isSame(stored, 'day') : !stored)) return;
      const values = $injector
        .get('DateControlService')
        .convertDateEditDialogResultToEntryUpdates({ result, listElementUUID: element.uuid });
      const { listId, uuid } = listEntry;
      await OutlineService.dispatch($injector.get('TavrinStore').entry({ listId, uuid }).update(values));
      // Rename the page, so that references to it are updated.
      if (result.date && moment(entries.getText(listEntry), 'LL', true).isValid()) {
        // The strict check in the format 'LL' accepts 'March 5, 2024' in an English locale but not
        // 'Notes of March 5, 2024', so other titles stay.
        await OutlineService.updatePageTitle({ listEntry, title: moment(result.date).format('LL') });
      }
    },
  };
}
