/*
 * Registers the service that opens, creates and restores entries. The dialogs for details and
 * creation come from appConfig, while this code prepares their parameters and turns the ways of
 * closing a dialog into results. For a new entry, the list, its elements and the starting values
 * are gathered before the dialog is built, and the finished entry is then checked against the
 * filter. Native promises are wrapped with $q, so that callbacks of callers run within an
 * AngularJS digest.
 */
import { noop } from 'lodash-es';
import { ignoreCancel } from '../binding/ignoreCancel';
import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { reasonsToCloseDialog } from '../shared/constants/dialogs';
import type { ListElement, ListEntry, Uuid } from '../shared/records';
import { isFilterEmpty } from '../shared/utils/filters/filterTrees';
import { validateParameters } from '../shared/utils/validateParameters';
import type { CreateEntryDialogParameters, EntryService } from './contracts';
import { reportIfFilterHides } from './hiddenByFilter';

const modalParameters = {
  list: { type: 'object' },
  listEntry: { type: 'object' },
  reloadListEntry: { type: 'boolean', default: true },
  replyToActivity: { type: ['object', 'null'], default: null },
  editTitle: { type: 'boolean', default: false },
} as const;

/**
 * The type of referencesTotal admits undefined on purpose: it stands for an unknown number, for
 * which getQuestionId has a text of its own.
 */
const confirmationParameters = {
  list: { type: 'object' },
  listEntriesTotal: { type: 'number', default: 1 },
  referencesTotal: { type: ['number', 'undefined'] },
} as const;

/** Includes windows above the page, such as the date picker of an entry. */
const dialogsAbove = '.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--inline)';
/**
 * A click within a match of any of these selectors leaves the details open, since closest accepts
 * the whole selector list.
 */
const staysWithDetails = `[keep-entry-details-open-on-click], [tavrin-ui-dialog-toggle], ${dialogsAbove}`;

const idOf = (name: string) => `LIST_ENTRIES.REMOVE_REFERENCES_CONFIRMATION.${name}`;

/**
 * Builds the translation id from both counts: 1 entry with 1 reference gives
 * SINGLE_ENTRY_SINGLE_REFERENCE, 3 entries with 2 references give
 * PLURAL_ENTRIES_MULTIPLE_REFERENCES. Zero takes the plural form in both places. The test for
 * undefined has to come first, or an unknown number would be worded as several references.
 */
function getQuestionId(entriesTotal: number, referencesTotal: number | undefined): string {
  const isPlural = entriesTotal !== 1;
  const entries = isPlural ? 'PLURAL_ENTRIES' : 'SINGLE_ENTRY';
  if (referencesTotal === undefined) return idOf(`${entries}_UNKNOWN_REFERENCES`);
  return idOf(`${entries}_${referencesTotal === 1 ? 'SINGLE_REFERENCE' : 'MULTIPLE_REFERENCES'}`);
}

module('tavrin.collection.entry').factory(
  'EntryService',
  inject(
    ['$injector', '$q', '$translate', 'AuthenticationService', 'TavrinConfirmService', 'TavrinStore', 'appConfig', 'utils'],
    ($injector, $q, $translate, AuthenticationService, TavrinConfirmService, TavrinStore, appConfig, utils): EntryService => {
      const noList = () => new Error('getCreateEntryDialogForList: list$, list or listId is required');

      // An observable from the caller is passed on as it is, so the dialog shares it. A plain or
      // loaded list is wrapped, which gives the dialog an observable in each case. The id is
      // compared with undefined, so 0 counts as an id.
      async function findList({ list$, list, listId }: CreateEntryDialogParameters) {
        if (list$) return list$;
        if (!list && listId === undefined) throw noList();
        return ObservableValue(list ?? (await TavrinStore.list({ id: listId! }).load()));
      }

      async function findElements({ listElements$, listElements, list$, list, listId }: CreateEntryDialogParameters) {
        if (listElements$) return listElements$;
        if (listElements) return ObservableValue(listElements as ListElement[]);
        // The order is the same as in findList, so the loaded elements belong to the list that the
        // dialog gets.
        const id = list$?.getValue().id ?? list?.id ?? listId;
        if (id === undefined) throw noList();
        return ObservableValue(await TavrinStore.elements({ listId: id }).load());
      }

      /** A new entry in a filtered view gets values that match the filter, so that it is visible there. */
      async function findValues({ entryPrototype = {}, filterTree, list$, list, listId }: CreateEntryDialogParameters) {
        // Without filter conditions the prototype passes unchanged, and no list id is needed for
        // it.
        if (!filterTree || isFilterEmpty(filterTree)) return entryPrototype;
        const id = list$?.getValue().id ?? list?.id ?? listId;
        if (id === undefined) throw noList();
        return TavrinStore.entries({ listId: id }).tryToMatchFilter({
          listEntry: entryPrototype,
          filter: filterTree,
          userId: AuthenticationService.currentUser?.id,
        });
      }

      /** Resolves to true if the user wants to restore the copy that stayed behind. */
      async function askAboutMoved(uuid: Uuid): Promise<boolean> {
        // Whether the new place is known decides which button restores. If it is, the main button
        // opens the moved entry and the cancel button restores the copy; if not, there is nothing
        // to open and the main button restores.
        const moved = await $injector.get('ListModelService').findMovedEntry(uuid);
        const [text, restoreText] = ['TEXT', 'RESTORE'].map((name) => $translate.instant(`LIST_ENTRIES.MOVED.${name}`));
        const primary = 'tavrin-button-primary';
        if (!moved) {
          const title = $translate.instant('DETAILS_VIEW.ENTRY_IS_MOVED');
          return TavrinConfirmService.confirm({ title, text, okButtonText: restoreText, okButtonClass: primary });
        }
        // Only a click on the cancel button means restoring here. Closing the dialog in another
        // way rejects again with its reason, so it is not taken for that choice.
        return TavrinConfirmService.confirm({
          title: $translate.instant('LIST_ENTRIES.MOVED.TITLE', { list: moved.listName }),
          text,
          okButtonText: $translate.instant('BUTTONS.OPEN'),
          cancelButtonText: restoreText,
        }).then(
          () => {
            // Opening the moved entry settles the question, and false keeps restoreEntry from
            // restoring the copy as well.
            $injector.get('TavrinUrlService').goToEntryState({ ...moved, includeView: false });
            return false;
          },
          (reason) => (reason === reasonsToCloseDialog.cancelButtonClicked ? true : $q.reject(reason)),
        );
      }

      const service: EntryService = {
        openEntryModal(parameters) {
          const valid = validateParameters(parameters, modalParameters);
          const openDialog = appConfig.getInContext('EntryDetailsDialog', { list: valid.list });
          // The configured function may return the dialog itself or a promise of it; $q.when
          // accepts both.
          return $q.when(openDialog!(valid)).then((dialog) => dialog.open());
        },

        // There are three outcomes: the main button resolves with the result of the confirmation,
        // the cancel button resolves to false and means that the references are kept, and any
        // other way of closing rejects. Callers must not treat a rejection as a decision about the
        // references.
        openDeprecationConfirmationForEntriesContainingReferences(parameters) {
          const { list, listEntriesTotal, referencesTotal } = validateParameters(parameters, confirmationParameters);
          const entryName = utils.getListEntryNameForList({ list, amount: listEntriesTotal });
          return TavrinConfirmService.confirm({
            title: $translate.instant(idOf('TITLE')),
            text: $translate.instant(getQuestionId(listEntriesTotal, referencesTotal), {
              entryName,
              entryNamePlural: entryName,
              count: referencesTotal,
            }),
            okButtonText: $translate.instant(idOf('REMOVE_REFERENCES')),
            okButtonClass: 'tavrin-button-primary',
            cancelButtonText: $translate.instant(idOf('KEEP_REFERENCES')),
          }).catch((reason) => (reason === reasonsToCloseDialog.cancelButtonClicked ? false : $q.reject(reason)));
        },

        // An entry that was not moved is restored without a question. For a moved one, the command
        // is sent only if the answer is truthy; otherwise the promise resolves to undefined.
        restoreEntry: ({ listId, uuid, isMoved }) =>
          $q.when(isMoved ? ignoreCancel(askAboutMoved(uuid)) : true).then((isWanted) => {
            if (isWanted) return TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).restore());
            return undefined;
          }),

        shouldCloseEntryDetailsOnClickOutsideInInlineMode({ event }) {
          // Supports jQuery events, which have the method isDefaultPrevented, as well as native
          // ones, which have the property defaultPrevented.
          const isPrevented = 'isDefaultPrevented' in event ? event.isDefaultPrevented() : event.defaultPrevented;
          // The target can be the document, which has no closest method. The optional call then
          // yields undefined, and the click counts as one outside.
          const keepsOpen = (event.target as Element | null)?.closest?.(staysWithDetails);
          // a click beside a menu or dialog above the details only closes that one
          return !isPrevented && !keepsOpen && !document.querySelector(dialogsAbove);
        },

        useDialogForCreationOfEntriesInList: ({ list }) => appConfig.get('useDialogForCreationOfEntriesInList')({ list }),

        // The three lookups run side by side, and the dialog is requested once all of them have
        // finished. If one fails, for example because no list was given, the promise rejects and
        // no dialog is requested.
        getCreateEntryDialogForList: (parameters) =>
          $q
            .all([findList(parameters), findElements(parameters), findValues(parameters)])
            .then(
              ([list$, listElements$, entryPrototype]) =>
                appConfig.getInContext('getCreateEntryDialogForList', { list$, listElements$, entryPrototype, title: parameters.title })!,
            ),
        openCreateEntryDialogForList(parameters) {
          async function create() {
            const dialog = await service.getCreateEntryDialogForList(parameters);
            const entry = (await dialog.open()) as ListEntry | undefined;
            const list = parameters.list$?.getValue() ?? parameters.list;
            // The filter belongs to the given list, so an entry created in another list is not
            // checked. Without list$ or list there is no check either, even if listId was passed.
            // The check is not awaited: the caller gets the entry without delay, and a failed
            // check only leaves a warning in the console.
            if (entry?.uuid && list?.id === entry.listId) {
              reportIfFilterHides($injector, entry, list, parameters.filterTree).catch(console.warn);
            }
            return entry;
          }
          const created = $q.when(create());
          // closing the dialog is not an error, even if no caller handles the promise
          created.catch(noop);
          // The catch above created a separate promise, so a caller that waits for this one still
          // receives the rejection.
          return created;
        },
      };
      return service;
    },
  ),
);
