/*
 * Builds the actions offered for the entry whose details are open. They read the current list and
 * entry from observables when called, ask for confirmation where something is lost, and then send
 * changes to the store or a service. Copying and deleting close the details before the store is
 * changed, and a cancelled confirmation ends an action quietly, without any change.
 */
import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Checklist, List, ListElement, ListEntry, RecurrenceRule } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import type { DialogHandle, DialogPage } from '../../../ui/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;

interface OpenEntry {
  list$: Observable<List>;
  listElements$: Observable<ListElement[]>;
  listEntry$: Observable<ListEntry>;
  /** Used to close the details before an action removes the entry. */
  $dialog: Pick<DialogPage, 'cancel'>;
  /**
   * Allows deletion of an entry that is not archived yet; it is then archived on the way. Without
   * this, deleting such an entry throws.
   */
  offerDeleteForNonDeprecatedEntries?: boolean;
}

/** Actions on the entry whose details are open. */
export interface EntryActions {
  getMoveEntriesDialog(parameters: { copyEntries: boolean }): angular.IPromise<DialogHandle>;
  PrintEntryDialog(): angular.IPromise<DialogHandle>;
  /**
   * Resolves with the copies after navigation to the first one has been requested, and rejects if
   * copying fails.
   */
  copyListEntry(event: unknown, entry: ListEntry): angular.IPromise<ListEntry[]>;
  /**
   * Also resolves, without a change, when the user cancels the question about references.
   */
  deprecateListEntry(event: unknown, entry: ListEntry): Promise<unknown>;
  deleteRuleAndDeprecateEntries(rule: RecurrenceRule): Promise<unknown>;
  deleteListEntry(): Promise<unknown>;
  restoreListEntry(): angular.IPromise<unknown>;
  /** Resolves with whether its first item can be typed. */
  createChecklist(): Promise<boolean>;
}

declare module '../../../framework/injectables' {
  interface Injectables {
    makeEntryActions: (entry: OpenEntry) => EntryActions;
  }
}

lazyModule('tavrin.collection.entry').factory(
  'makeEntryActions',
  inject(
    [
      '$injector',
      '$timeout',
      '$translate',
      'EntryService',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUrlService',
      'ToastService',
      'tavrinLazyLoad',
    ],
    (
      $injector,
      $timeout,
      $translate,
      EntryService,
      SharedAppLogic,
      TavrinConfirmService,
      TavrinStore,
      TavrinUrlService,
      ToastService,
      tavrinLazyLoad,
    ) =>
      ({ list$, listElements$, listEntry$, $dialog, offerDeleteForNonDeprecatedEntries }): EntryActions => {
        // Store actions are addressed by list and uuid alone, so any record carrying these two
        // will do.
        const modelOf = ({ listId, uuid }: ListEntry) => TavrinStore.entry({ listId, uuid });
        const wordsOf = (list: List) => SharedAppLogic.getEntryInterpolateParamsForList(list);

        // True as soon as one References field of the list holds at least one reference in this
        // entry; a missing value counts as none.
        const hasReferences = (entry: ListEntry) =>
          listElements$
            .getValue()
            .some(
              (element) =>
                getElementCategoryName(element, TavrinStore.getEcMap()) === 'References' &&
                Boolean(getEntryValue(entry, element, 'references')?.length),
            );

        return {
          getMoveEntriesDialog: ({ copyEntries }) =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'MoveEntriesDialog',
            )({ list: list$.getValue(), listEntryUuids: [listEntry$.getValue().uuid], copyEntries }),

          PrintEntryDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'PrintEntriesDialog',
            )({ list: list$.getValue(), listEntries: [listEntry$.getValue()] }),

          copyListEntry(_event, { listId, uuid }) {
            // Taken before the details close, so the navigation afterwards uses the list that was
            // open when copying began.
            const list = list$.getValue();
            $dialog.cancel();
            // The empty catch below hangs on a separate branch of this promise. It keeps a failure
            // from being reported as unhandled, while `copying` itself still rejects for those who
            // wait for it.
            const copying = TavrinStore.dispatch<ListEntry[]>(
              TavrinStore.entries({ listId }).copy({ listEntryUuids: [uuid], shouldCopyAll: false }),
            ).then((copies) => {
              const [copy] = copies;
              // An empty result leaves the user where they are. The uuid serves as the address if
              // the copy has no short id.
              if (copy) TavrinUrlService.goToEntryState({ listShortId: list.shortId, entryAllId: copy.shortId ?? copy.uuid });
              return copies;
            });
            // the store reports a failure
            copying.catch(() => {});
            return ToastService.createSpinner(copying, { title: $translate.instant('LIST_ENTRIES.COPYING_ENTRY', wordsOf(list)) });
          },

          async deprecateListEntry(_event, entry) {
            let removeEntriesFromReferences = false;
            if (hasReferences(entry)) {
              try {
                // The answer says whether to take the entry out of the references as well. Only
                // this question is inside the try, so a failing dispatch is not mistaken for a
                // cancellation.
                removeEntriesFromReferences = await EntryService.openDeprecationConfirmationForEntriesContainingReferences({
                  list: list$.getValue(),
                  listEntriesTotal: 1,
                });
              } catch {
                return; // the user has cancelled
              }
            }
            await TavrinStore.dispatch(modelOf(entry).deprecate({ removeEntriesFromReferences }));
          },

          async deleteRuleAndDeprecateEntries({ id: ruleId }) {
            const listId = list$.getValue().id;
            try {
              await TavrinConfirmService.confirmDelete({
                title: $translate.instant('RECURRENCE.DELETE_AND_DEPRECATE_ENTRIES.TITLE'),
                text: $translate.instant('RECURRENCE.DELETE_AND_DEPRECATE_ENTRIES.TEXT'),
              });
            } catch {
              return;
            }
            // close the details first, so that nothing refers to the rule any more
            $dialog.cancel();
            // The service is looked up on use, so creating these actions does not require it to be
            // available.
            await $injector.get('RecurrenceService').deleteRecurrenceRule({ listId, ruleId, deprecateEntries: true });
          },

          async deleteListEntry() {
            // Kept from before the confirmation, so that the entry deleted is the one the user was
            // asked about, even if the observable changes meanwhile.
            const entry = listEntry$.getValue();
            try {
              await TavrinConfirmService.confirm({
                title: $translate.instant('ENTRY_DELETE_CONFIRMATION.TITLE'),
                text: $translate.instant('ENTRY_DELETE_CONFIRMATION.TEXT'),
                okButtonText: $translate.instant('BUTTONS.DELETE'),
                okButtonClass: 'tavrin-button-danger',
              });
            } catch {
              return;
            }
            $dialog.cancel();
            // An entry must be archived before it is deleted. With the option set, an active entry
            // gets two dispatches in sequence, deprecate and then delete; if the first fails, the
            // second is not sent.
            if (!entry.deprecated_at) {
              if (!offerDeleteForNonDeprecatedEntries) throw new Error('Expected entry to be deprecated');
              await TavrinStore.dispatch(modelOf(entry).deprecate());
            }
            await TavrinStore.dispatch(modelOf(entry).delete());
          },

          restoreListEntry: () => EntryService.restoreEntry(listEntry$.getValue()),

          async createChecklist() {
            const entry = listEntry$.getValue();
            const checklist: Checklist = {
              uuid: createUuid(),
              name: $translate.instant('DETAILS_VIEW.CHECKLIST.DEFAULT_NAME'),
              items: [],
              shouldCheckedItemsBeHidden: false,
            };
            const present = entry.checklists ?? [];
            // others may have added a checklist that has not been loaded yet
            const formerValues = { checklists: present };
            // The complete list is sent with the new checklist last: [a, b] becomes [a, b, new],
            // with [a, b] as the former value.
            await TavrinStore.dispatch(modelOf(entry).updateChecklists([...present, checklist]), { formerValues });
            // Waits one turn so that the new checklist can be drawn before its input is looked up;
            // `false` avoids starting another digest.
            await $timeout(() => {}, 0, false);
            const input = document.querySelector<HTMLInputElement>(
              `[tavrin-entry-details-checklist="${checklist.uuid}"] .tavrin-entry-details-checklist-new-item`,
            );
            input?.scrollIntoView({ block: 'nearest' });
            input?.focus();
            // The input is absent if the checklist has not been drawn; the checklist has been
            // stored all the same.
            return input !== null;
          },
        };
      },
  ),
);
