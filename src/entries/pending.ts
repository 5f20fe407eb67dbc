import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';

export default {
  GlobalAddEntryService: {
    meanwhile: 'The add-entry dialog does not open the entry that it has created.',
    make: ($injector) => ({
      openDialog: (parameters) =>
        $injector.get('appConfig').getInContext('GlobalAddEntryDialog')!(parameters).then((dialog) => dialog.open()),
      openCreatedEntry: () => Promise.resolve() as any,
    }),
  },
  TavrinRecentListEntriesService: {
    meanwhile: 'Recent entries are not remembered.',
    make: () => ({ recentListEntries$: ObservableValue([]).readOnly(), setMostRecentListEntry: () => Promise.resolve() }) as any,
  },
  SelectedEntriesLogic: {
    meanwhile: 'Nothing is done with selected entries.',
    make: () => () => ({ count$: ObservableValue(0), selectionModeActive$: ObservableValue(false), destroy() {} }) as any,
  },
  RecurrenceService: { meanwhile: 'Entries do not recur.' },
  ListEntryRecurrenceLogic: { meanwhile: 'Entries do not recur, and their details say nothing of it.', make: () => () => null as any },
  exportListEntryToHtml: { meanwhile: 'Entries are not printed.' },
  ElementsHTMLTemplates: { meanwhile: 'Entries are not printed.' },
  GlobalEntriesSidepanel: { meanwhile: 'Entries of other lists are not beside the page.' },
  MoveEntriesDialog: { meanwhile: 'Entries stay in their list.' },
  PrintEntriesDialog: { meanwhile: 'Entries are not printed.' },
  SetValueDialog: { meanwhile: 'Entries are changed one by one.' },
  CreateRecurrenceRuleDialog: { meanwhile: 'Entries do not recur.' },
} satisfies Pending;
