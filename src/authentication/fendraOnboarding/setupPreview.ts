/*
 * Derives everything the sketch shows from one observable value, preview$, so the setup steps only
 * have to supply the parts they know. Defaults fill the gaps: without tasks there are three blank
 * titles, and without a view type the sketch is a table.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { Preview } from './setupStep';

/**
 * With one known element, the sketch still has max(3, 1) = 3 columns, two of them blank. With five
 * elements it has five.
 */
const MIN_COLUMNS = 3;

/** Shows a sketch of the list that is being set up. Grey bars stand for missing information. */
lazyModule('tavrin.fendra.onboarding').component('tavrinPreAppSetupPreview', {
  templateUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-preview',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'CollectionService', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, CollectionService, tavgularComponentBindings) => {
      const { preview$ } = tavgularComponentBindings<{ preview$: ReadOnlyObservableValue<Preview> }>($scope, $attrs, { preview$: '<' });
      expose($scope, {
        name$: computed($scope, [preview$], ({ name }) => name),
        titles$: computed($scope, [preview$], ({ tasks = ['', '', ''] }) => tasks),
        isTable$: computed($scope, [preview$], ({ viewType = listViewModi.TABLE }) => viewType === listViewModi.TABLE),
        columns$: computed($scope, [preview$], ({ elements = [] }) =>
          Array.from({ length: Math.max(MIN_COLUMNS, elements.length) }, (_, index) => ({
            name: elements[index]?.name ?? '',
            icon: elements[index] ? CollectionService.getIconClassNamesForListElement(elements[index]) : '',
          })),
        ),
        /** Returns the columns of a board, or the single column of a list. */
        lanes$: computed($scope, [preview$], ({ viewType, columnElement }) => {
          // A list is one null lane, and so is a board whose column field is not known yet. A
          // field with three preset values gives four lanes, because the lane for entries without
          // a value comes first.
          if (viewType !== listViewModi.KANBAN || !columnElement) return [null];
          const { name, elementData } = columnElement;
          // the first entries have no values yet
          return [{ name: $translate.instant('NO_VALUE_FOR_ELEMENT', { element: name }) }, ...(elementData?.predefinedCategories ?? [])];
        }),
      });
    },
  ),
});
