/*
 * Supplies the details of a field with what can be done to it besides editing its settings: making
 * it the title, migrating, copying, bulk setting of values, grouping a board and reminders. Flags
 * and observables tell the template what to offer, and the functions do the work. The functions
 * read the stored field when called, so they use its latest state and not unsaved edits. Several
 * of them open a dialog first and treat its cancellation as a normal end.
 */
import { pick, startCase } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { availableMigrations } from '../../shared/constants/lists';
import { CODES, type List, type ListElement, type ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { groupBoardBy } from '../../shared/utils/views/boards';
import { makeTitle } from '../makeTitle';
import { followBoardGrouping } from './boardGrouping';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  list: List;
  elements: readonly ListElement[];
  /** The stored field, not the dialog's working copy. */
  element$: ReadOnlyObservableValue<ListElement>;
  /**
   * Undefined if the field is viewed without an entry; then no reminder can be set.
   */
  entry: ListEntry | undefined;
}

/** Actions in the details of a field, besides its settings. Each takes effect immediately. */
export function makeElementActions({ $injector, scope, list, elements, element$, entry }: Options) {
  const $translate = $injector.get('$translate');
  const CollectionService = $injector.get('CollectionService');
  const TavrinStore = $injector.get('TavrinStore');
  const appConfig = $injector.get('appConfig');
  // These identifiers and the category are read once and are taken as fixed while the scope lives.
  // Values that may change, such as isPrimary, are read from element$ when needed.
  const { id: elementId, uuid, shortId, elementcategory } = element$.getValue();
  const category = TavrinStore.getEcMap()[elementcategory];
  const listId = list.id;
  const model = TavrinStore.element({ listId, uuid });

  // An empty text means that the field can become primary. It is thus more than a tooltip:
  // setListElementAsPrimary refuses to run while there is a text.
  const titleForMakePrimaryButton$ = computed(scope, [element$], ({ isPrimary }) => {
    if (isPrimary) return $translate.instant('DETAILS_VIEW.ELEMENT_IS_ALREADY_PRIMARY');
    return category.name === 'Textfield' ? '' : $translate.instant('DETAILS_VIEW.ONLY_TEXTFIELDS_CAN_BE_PRIMARY');
  });

  // reminders require an account
  const hasReminders = category.name === 'Date' && Boolean($injector.get('AuthenticationService').currentUser);
  // For fields without reminders these values remain, so the template can read the same shape in
  // either case.
  const reminder$ = ObservableValue({ canSetReminder: false, hasReminderTemplate: false, reminderTemplateTooltip: '' });
  if (hasReminders) {
    const ReminderService = $injector.get('ReminderService');
    const ReminderTemplateService = $injector.get('ReminderTemplateService');
    const readReminders = () => {
      const template: { offset: string } | undefined = ReminderTemplateService.getReminderTemplate({ listId, elementId });
      // This is false without an entry, which also protects the access to entry.id further down.
      const hasDate = entry !== undefined && Boolean(getEntryValue(entry, { uuid }, 'date'));
      // The first word is kept and the others are capitalised, so '2 days before' becomes '2 Days
      // Before'.
      const offset = template?.offset.split(' ').map((word, index) => (index === 0 ? word : startCase(word)));
      reminder$.setValue({
        canSetReminder: hasDate && ReminderService.getReminders({ listId, elementId, entryIds: [entry.id] }).length === 0,
        hasReminderTemplate: Boolean(template),
        reminderTemplateTooltip: offset ? $translate.instant('DETAILS_VIEW.DEFAULT_REMINDER_IS_SET', { offset: offset.join(' ') }) : '',
      });
    };
    // Read once right away, then again on changes in either service. Both subscriptions end with
    // the scope.
    readReminders();
    onScopeEnd(scope, ReminderService.onChange(readReminders), ReminderTemplateService.onChange(readReminders));
  }

  // The plain flags are computed once, while the observables keep following changes. Migration
  // needs more than one listed target: a category with a single one gives 1 > 1, and one without a
  // list gives 0 > 1, both false. A category allows setting values unless canSet is explicitly
  // false.
  return {
    hasReminders,
    reminder$,
    titleForMakePrimaryButton$,
    canBeMigrated: (availableMigrations[category.name]?.length ?? 0) > 1,
    canBeCopied: !category.isStatic && !category.singleton,
    // The list page provides the filter and the number of entries.
    canSetValue:
      category.canSet !== false && appConfig.get('supportsListEntryBulkActions') && CollectionService.getFilterFor({ listId }) !== null,
    canGroupBoard$: followBoardGrouping($injector, scope, list, category.name),

    async setListElementAsPrimary() {
      if (!titleForMakePrimaryButton$.getValue()) await makeTitle($injector, element$.getValue());
    },

    // The dialog is made on each call, so it receives the field as it is stored at that time.
    getMigrationDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'MigrateListElementDialog')({
        list,
        listElement: element$.getValue(),
        listElements: elements,
        elementCategory: category,
      }),

    // Cancelling yields no options, and then nothing is dispatched. Otherwise the spinner is given
    // the running copy.
    async copyListElement() {
      const options = await ignoreCancel($injector.get('CopyElementDialog')({ listElement: element$.getValue() }).open());
      if (!options) return;
      await $injector
        .get('ToastService')
        .createSpinner(TavrinStore.dispatch(model.copy(options)), { message: $translate.instant('LIST_ELEMENTS.COPYING_ELEMENT') });
    },

    // The filter is looked up again, because canSetValue was computed when the actions were made
    // and the list page may have gone since. The operation receives a clone, not the page's own
    // filter.
    async setValueForListElement() {
      const filter = CollectionService.getFilterFor({ listId });
      if (!filter) return;
      await ignoreCancel(
        $injector.get('BulkOperationService').openModalAndSetValues({
          list,
          filter: filter.clone(),
          listEntriesFilteredTotal: CollectionService.countFilteredEntries(),
          availableListElementsInDialog: elements,
          selectedListElementInDialog: element$.getValue(),
          elementcategories: Object.values(TavrinStore.getEcMap()),
        }),
      );
    },

    // Takes the preferred board of the list, which is created if there is none, regroups it by
    // this field and saves it before navigating, so that the page opens with the new grouping.
    async useAsKanbanGrouping() {
      const TavrinUrlService = $injector.get('TavrinUrlService');
      const record = await TavrinStore.listViews({ listId }).loadPreferred({
        viewType: CODES.viewTypes.KANBAN,
        autoCreatePreferredViewType: true,
      });
      const view = new ($injector.get('ViewModel'))(record);
      // The present aggregateBy is spread last, so it takes precedence over what the new grouping
      // brings. If the view has none, pick leaves the key out and overrides nothing.
      view.extendSettings({ ...groupBoardBy({ shortId }), ...pick(view.getSettings(), 'aggregateBy') });
      await view.save();
      // Must be read before navigating, since afterwards the URL matches in any case. If the board
      // is already open, its address does not change, so a reload has to be requested.
      const reload = TavrinUrlService.state$.getValue().params.v === view.shortId;
      await TavrinUrlService.goToViewState({ listShortId: list.shortId, viewShortId: view.shortId, options: { reload } });
    },

    // Does nothing if a template exists, since the modal is opened in the mode for adding one.
    async setReminderTemplate() {
      if (reminder$.getValue().hasReminderTemplate) return;
      await ignoreCancel(
        $injector.get('ReminderTemplateService').openReminderTemplateModal({ mode: 'add', listElement: element$.getValue(), listId }),
      );
    },
    // Gives undefined without an entry, as a reminder belongs to a field of a particular entry.
    getReminderDialog: () =>
      entry && $injector.get('ReminderService').ReminderModal({ mode: 'add', listElement: element$.getValue(), listEntry: entry, listId }),
  };
}
