import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { elementRestrictionModes } from '../../shared/constants/access';
import type { ElementRestrictions, ListElement } from '../../shared/records';

const { DENY_LIST, ALLOW_LIST } = elementRestrictionModes;
const modes = [
  { id: DENY_LIST, translateId: 'ELEMENT_RESTRICTION_DENY_LIST_MODE' },
  { id: ALLOW_LIST, translateId: 'ELEMENT_RESTRICTION_ALLOW_LIST_MODE' },
];
type Mode = (typeof modes)[number];

interface Bindings {
  listId$: ReadOnlyObservableValue<number | undefined>;
  elementRestrictions$: ObservableValue<ElementRestrictions | null | undefined>;
}

/** Selects the fields that a member can see. */
lazyModule('tavrin.dialogs').component('elementRestrictionControl', {
  templateUrl: '/lazy-modules/tavrin.dialogs/element-restriction-control',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'CollectionService',
      'ListAccessService',
      'tavgularComponentBindings',
      'TavrinUiMultiSelectDialog',
      'TavrinUiSelectDialog',
    ],
    (
      $attrs,
      $scope,
      $translate,
      CollectionService,
      ListAccessService,
      tavgularComponentBindings,
      TavrinUiMultiSelectDialog,
      TavrinUiSelectDialog,
    ) => {
      const { listId$, elementRestrictions$: restriction$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listId$: '$',
        elementRestrictions$: '=',
      });
      const { isUnrestrictableElement } = ListAccessService;

      const { value$, hasFailed$, reload } = loadResource($scope, { subscribe: listId$.onChange }, async () => {
        const listId = listId$.getValue();
        return listId ? ListAccessService.getElementsForRestrictions({ listId }) : [];
      });
      const elements$ = computed($scope, [value$], (elements) => elements ?? []);
      const mode$ = computed($scope, [restriction$], (restriction) => modes.find(({ id }) => id === restriction?.mode));
      const selected$ = computed($scope, [restriction$, elements$], (restriction, elements) => {
        if (restriction?.elementIds.length) return elements.filter(({ id }) => restriction.elementIds.includes(id));
        return restriction?.mode === ALLOW_LIST ? elements.filter(isUnrestrictableElement) : [];
      });

      expose($scope, {
        isOn$: computed($scope, [restriction$], Boolean),
        mode$,
        elements$,
        hasFailed$,
        reload,
        modeTitle$: computed($scope, [mode$, elements$], (mode, { length }) =>
          $translate.instant(mode?.translateId ?? 'ELEMENT_RESTRICTION_ALLOW_LIST_COUNT', { count: length, total: length }),
        ),
        countTitle$: computed($scope, [mode$, selected$, elements$], (mode, selected, elements) =>
          $translate.instant(mode?.id === DENY_LIST ? 'ELEMENT_RESTRICTION_DENY_LIST_COUNT' : 'ELEMENT_RESTRICTION_ALLOW_LIST_COUNT', {
            count: selected.length,
            total: elements.length,
          }),
        ),
        selectedNames$: computed($scope, [selected$], (selected) => selected.map(({ name }) => name).join(', ')),

        toggle: () => restriction$.setValue(restriction$.getValue() ? null : { mode: DENY_LIST, elementIds: [] }),
        getModeDialog: () =>
          TavrinUiSelectDialog<Mode>({
            options: modes,
            key: 'id',
            displayKey: 'translateId',
            translateOptions: true,
            initialOption: mode$.getValue(),
          }),
        selectMode({ id }: Mode) {
          if (id !== restriction$.getValue()?.mode) restriction$.setValue({ mode: id, elementIds: [] });
        },
        getElementsDialog: () =>
          TavrinUiMultiSelectDialog<ListElement>({
            title: $translate.instant('QUOTAS.ELEMENTS'),
            options: elements$.getValue(),
            key: 'id',
            displayKey: 'name',
            // a field that was converted has the same name as the one that has replaced it
            groupBy: ({ deprecated_at }) => (deprecated_at ? 'removed' : null),
            getTitleForGroup: (key) => (key === 'removed' ? $translate.instant('LIST_SETTINGS_DIALOG.TABS.DEPRECATED_ELEMENTS') : null),
            initialOptions: selected$.getValue(),
            allowEmptySelection: true,
            getIconClassNamesForOption: CollectionService.getIconClassNamesForListElement,
            isOptionDisabled: isUnrestrictableElement,
          }),
        selectElements(chosen: ListElement[]) {
          const restriction = restriction$.getValue();
          // Stored restrictions are sorted as text, so 10 comes before 9.
          if (restriction)
            restriction$.setValue({
              ...restriction,
              elementIds: chosen
                .map(({ id }) => String(id))
                .sort()
                .map(Number),
            });
        },
      });
    },
  ),
});
