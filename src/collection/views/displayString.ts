/*
 * Puts the title of an entry into the page, and tells users about entries that the current filter
 * hides. The directive recomputes the title's HTML from its bound observables and writes it in a
 * digest, with one of two classes for real and default titles. The factory shows one toast for
 * changed entries and another for added ones. Added entries are collected across calls until their
 * toast closes, so that its count and its button cover all of them.
 */
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ListEntry } from '../../shared/records';

/**
 * The attributes that the directive reads. The optional members match the bindings marked with "?"
 * in the link function, so both places must change together.
 */
type Bindings = {
  displayString$: Observable<string | null | undefined>;
  listEntryId$: Observable<number | undefined>;
  highlightMultiple$?: Observable<string[] | undefined>;
  list$?: Observable<List | undefined>;
  maxLength$?: Observable<number | undefined>;
};

const classes = { displayString: 'tavrin-displaystring', displayStringDefault: 'tavrin-displaystring-default' } as const;

module('tavrin.collection')
  .constant('TavrinDisplayStringDomInterface', { classes })

  /** Shows the title of an entry: `<span tavrin-display-string display-string="title$" list-entry-id="id$">`. */
  .directive(
    'tavrinDisplayString',
    inject(
      ['CollectionService', 'highlightMultipleFilter', 'tavgularBindings', 'utils'],
      (CollectionService, highlightMultiple, tavgularBindings, utils) => ({
        restrict: 'AE',
        link(scope, element, attributes) {
          const bindings = tavgularBindings<Bindings>(scope, attributes, {
            displayString$: '$',
            listEntryId$: '$',
            highlightMultiple$: '?$',
            list$: '?$',
            maxLength$: '?$',
          });
          // The callback receives the current values under the names of the observables: here
          // displayString$ is a string or empty, not an observable.
          const stop = ObservableValue.stream(
            bindings,
            ({ displayString$, listEntryId$, highlightMultiple$: terms, list$, maxLength$ }) => {
              const { displayString, isDefault } = CollectionService.getDisplayStringContainer(displayString$, listEntryId$, {
                list: list$,
                maxLength: maxLength$,
              });
              // Search terms are marked only in a real title, never in the default text that
              // stands in for a missing one. Without terms the length is undefined, and the
              // comparison with 0 is false.
              const html =
                !isDefault && (terms?.length as number) > 0
                  ? highlightMultiple(displayString, terms, { htmlIsAlreadyEscaped: true })
                  : displayString;
              // The values may change outside a digest, so the write to the element is queued for
              // one.
              scope.$evalAsync(() => {
                // Highlighting adds markup, so the title has to be set as HTML rather than as
                // text; it goes through sanitizeHTML first.
                element[0].innerHTML = utils.sanitizeHTML(html);
                // Exactly one of the two classes is set at a time, also when a title changes from
                // default to real.
                element.toggleClass(classes.displayStringDefault, isDefault).toggleClass(classes.displayString, !isDefault);
              });
            },
          );
          onScopeEnd(scope, stop);
        },
      }),
    ),
  )

  .factory(
    'CollectionServiceFilteredEntries',
    inject(['$injector', '$translate', 'ToastService'], ($injector, $translate, ToastService) => {
      // Entries announced by the toast that is open now, each with its list. The array outlives a
      // single call: one added entry followed by two more gives a count of 3.
      let added: { entry: ListEntry; list: List }[] = [];

      // CollectionService is looked up when a title is needed, not when this factory is built. The
      // title is requested unescaped because it becomes part of a message, and with a maximum
      // length of 80.
      const getTitle = (list: List, listEntry: ListEntry) =>
        $injector.get('CollectionService').getDisplayString({ list, listEntry, escapeHtmlAndAngular: false, maxLength: 80 });
      const openEntry = (list: List, listEntry: ListEntry) =>
        void ignoreCancel($injector.get('EntryService').openEntryModal({ list, listEntry, reloadListEntry: true }));

      // Reads the entries at the time of the click, so it also covers those added after the toast
      // appeared. A single entry is opened; for several, the filter is replaced by a default one.
      function showAdded() {
        const [{ entry, list }] = added;
        if (added.length === 1) return openEntry(list, entry);
        $injector.get('CollectionService').setFilter($injector.get('FilterDialogService').createDefaultFilter());
      }

      return {
        // in a table, a row would vanish without a word while its user goes on to the next cell
        changedListEntriesDontMatchFilter({ listEntries, list }) {
          // The message and the button use the first entry, so the list of changed entries must
          // not be empty.
          const [listEntry] = listEntries;
          const count = listEntries.length;
          const toast = ToastService.create({
            message: $translate.instant('CHANGED_ENTRIES_HIDDEN_BY_FILTER', { count, title: getTitle(list, listEntry) }),
            uniqueKey: 'tavrin-changed-entries-hidden-by-filter',
            showOkayButton: true,
            showCustomButton: count === 1,
            customButtonText: $translate.instant('BUTTONS.OPEN'),
            onCustomButtonClicked: () => openEntry(list, listEntry),
          });
          toast.setToastTimeout(10_000);
        },

        addedListEntriesDontMatchFilter({ listEntries, list }) {
          added = [...added, ...listEntries.map((entry) => ({ entry, list }))];
          const count = added.length;
          // The title comes from the newest batch, while the count covers everything collected so
          // far.
          const title = getTitle(list, listEntries[0]);
          // several entries can only be shown together on the page of their list
          const isShown = count === 1 || $injector.get('CollectionService').getFilterFor({ listId: list.id }) !== null;
          const fields = {
            message: $translate.instant('ADDED_ENTRIES_HIDDEN_BY_FILTER', { count, title }),
            showCustomButton: isShown,
            customButtonText: $translate.instant(count === 1 ? 'BUTTONS.OPEN' : 'FILTERS.CLEAR'),
          };
          const toast = ToastService.create({
            ...fields,
            showOkayButton: true,
            uniqueKey: 'tavrin-added-entries-hidden-by-filter',
            onCustomButtonClicked: showAdded,
            // Starts the next collection from zero. Without this, entries from a closed toast
            // would still be counted in the next one.
            onClose() {
              added = [];
            },
          });
          // Applies the same fields again, so that the text and the button fit the new count even
          // if create returns a toast that is already open under this key.
          toast.update(fields);
          toast.setToastTimeout(10_000);
        },
      };
    }),
  );
