import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { Preview } from './setupStep';

const MIN_COLUMNS = 3;

/** Shows a sketch of the list that is being set up. Grey bars stand for missing information. */
lazyModule('tavrin.fendra.onboarding').component('tavrinPreAppSetupPreview', {
  templateUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-preview',
  controller: inject(
    ['$attrs', '$scope', 'CollectionService', 'tavgularComponentBindings'],
    ($attrs, $scope, CollectionService, tavgularComponentBindings) => {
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
        lanes$: computed($scope, [preview$], ({ elements = [], viewType }) => {
          if (viewType !== listViewModi.KANBAN) return [null];
          return elements.find(({ elementData }) => elementData?.predefinedCategories)?.elementData?.predefinedCategories ?? [{}, {}, {}];
        }),
        fields$: computed($scope, [preview$], ({ elements = [] }) =>
          elements.slice(1).map((element) => ({ name: element.name, icon: CollectionService.getIconClassNamesForListElement(element) })),
        ),
      });
    },
  ),
});
