/*
 * Builds the two selection dialogs for terms: one picks the element for a new term, the other the
 * modus of an existing term. Both turn their input into flat options and hand these to
 * TavrinUiSelectDialog. Neither changes the filter; each option carries the original element or
 * modus, so that the caller can apply the result.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DialogHandle } from '../../ui/contracts';

lazyModule('tavrin.controls.filter')
  .factory(
    'AddFilterTermDialog',
    inject(
      ['CollectionService', 'ListFilterService', 'TavrinStore', 'TavrinUiSelectDialog'],
      (CollectionService, ListFilterService, TavrinStore, TavrinUiSelectDialog) =>
        ({ elements, includeTermToFilterAllElements = true }) => {
          // Elements whose category is not in the map go into the default group, like those that
          // are not static.
          const options = elements.map((element) => ({
            key: element.uuid as string,
            name: element.name,
            group: TavrinStore.getEcMap()[element.elementcategory]?.isStatic ? 'static' : 'default',
            iconClassNames: CollectionService.getIconClassNamesForListElement(element),
            element,
          }));
          const anyElement = ListFilterService.filterAllElements;
          if (includeTermToFilterAllElements && anyElement) {
            // Goes to the front, ahead of the real elements. The fixed key stands in for a uuid.
            options.unshift({
              key: 'all-element-term',
              name: anyElement.name,
              group: 'default',
              iconClassNames: 'tvi tvi-filter',
              element: anyElement as (typeof elements)[number],
            });
          }
          return TavrinUiSelectDialog({
            options,
            key: 'key',
            displayKey: 'name',
            groupBy: 'group',
            getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
            titleTranslateId: 'FILTERS.ADD_TERM.DROPDOWN_HEADING',
            submitOnSelect: true,
          }) as DialogHandle<(typeof options)[number]>;
        },
    ),
  )
  .factory(
    'SelectFilterModusDialog',
    inject(['TavrinUiSelectDialog'], (TavrinUiSelectDialog) => ({ filterTerm }) => {
      // Lists all plain modi first and then all negated ones: A and B become A, B, ANegated,
      // BNegated. The suffix keeps the keys distinct, since both variants share one serverName.
      const options = [false, true].flatMap((negated) =>
        filterTerm.MODI.map((modus) => ({
          key: negated ? `${modus.serverName}Negated` : modus.serverName,
          translateId: negated ? modus.negatedTranslateId : modus.translateId,
          iconClassNames: negated ? modus.negatedIcon : modus.icon,
          negated,
          modus,
        })),
      );
      return TavrinUiSelectDialog({
        options,
        key: 'key',
        displayKey: 'translateId',
        translateOptions: true,
        // The current option is found by serverName and negation together, as the modus alone
        // would match two options. Without a match, nothing is preselected.
        getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
        initialOption: options.find(
          ({ modus, negated }) => modus.serverName === filterTerm.modus?.serverName && negated === filterTerm.negated,
        ),
        titleTranslateId: 'CONTROLS.FILTER_CONTROL_HEADER.DROPDOWN_HEADING',
      }) as DialogHandle<(typeof options)[number]>;
    }),
  );
