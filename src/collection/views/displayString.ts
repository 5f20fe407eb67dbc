import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

const classes = { displayString: 'tavrin-displaystring', displayStringDefault: 'tavrin-displaystring-default' } as const;

module('tavrin.collection')
  .constant('TavrinDisplayStringDomInterface', { classes })

  /** Shows the title of an entry: `<span tavrin-display-string display-string="title$" list-entry-id="id$">`. */
  .directive(
    'tavrinDisplayString',
    inject(
      ['CollectionService', 'ObservableValue', 'highlightMultipleFilter', 'tavgularBindings', 'utils'],
      (CollectionService, ObservableValue, highlightMultiple, tavgularBindings, utils) => ({
        restrict: 'AE',
        link(scope, element, attributes) {
          const bindings = tavgularBindings(scope, attributes, {
            displayString$: '$',
            listEntryId$: '$',
            highlightMultiple$: '?$',
            list$: '?$',
            maxLength$: '?$',
          });
          const stop = ObservableValue.stream(
            bindings,
            ({ displayString$, listEntryId$, highlightMultiple$: terms, list$, maxLength$ }) => {
              const { displayString, isDefault } = CollectionService.getDisplayStringContainer(displayString$, listEntryId$, {
                list: list$,
                maxLength: maxLength$,
              });
              const html =
                !isDefault && terms?.length > 0 ? highlightMultiple(displayString, terms, { htmlIsAlreadyEscaped: true }) : displayString;
              scope.$evalAsync(() => {
                element[0].innerHTML = utils.sanitizeHTML(html);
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
    inject([], () => ({
      // a place for views to report to: the entries leave the view without a word
      changedListEntriesDontMatchFilter() {},
      addedListEntriesDontMatchFilter() {},
    })),
  );
