/*
 * Lets the user put together an aggregation formula from three choices: an operator, a References
 * field and a field of the list it refers to. Changing the reference loads the fields of that
 * list, which sets the available options, the selected field and a possible problem message.
 * Whenever one of the choices changes, the formula is written straight into the edited element,
 * and an event tells the surrounding scopes whether it is complete.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { formulaErrorEvent } from './formulaEvents';

/**
 * `name` goes into the formula as it stands, while `translateId` is for display. The first
 * operator is the default.
 */
const aggregationOperators = [
  { name: 'sum', translateId: 'AGGREGATION_WIZARD.OPERATORS.SUM' },
  { name: 'avg', translateId: 'AGGREGATION_WIZARD.OPERATORS.AVERAGE' },
  { name: 'count', translateId: 'AGGREGATION_WIZARD.OPERATORS.COUNT' },
];

const controller = inject(
  ['$attrs', '$scope', 'TavrinStore', 'connectSettingsEditor', 'tavrinLazyLoad'],
  ($attrs, $scope, TavrinStore, connectSettingsEditor, tavrinLazyLoad) => {
    const { element, elements } = connectSettingsEditor($scope, $attrs);
    const categoryOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());
    const referenceElements = elements.filter((candidate) => categoryOf(candidate) === 'References');

    const selectedAggregationOperator$ = ObservableValue(aggregationOperators[0]);
    const selectedReferenceElement$ = ObservableValue<ListElement | undefined>(referenceElements[0]);
    const selectedForeignElement$ = ObservableValue<ListElement | undefined>(undefined);
    const foreignElements$ = ObservableValue<ListElement[]>([]);
    const problemId$ = ObservableValue<string | null>(null);

    async function loadForeignElements(reference: ListElement | undefined) {
      const listId = reference?.elementData.childList?.id;
      // A failed load ends as undefined after the warning, which keeps it distinct from an empty
      // list. The messages below depend on that difference.
      const loaded = listId === undefined ? [] : await TavrinStore.elements({ listId }).load().catch(console.warn);
      // Another reference may have been chosen during the loading. The late result is then
      // dropped, or it would overwrite the fields of the newer choice.
      if (reference !== selectedReferenceElement$.getValue()) return;
      const fields = (loaded ?? []).filter((field) => !field.deprecated_at && ['Number', 'Formula'].includes(categoryOf(field)));
      foreignElements$.setValue(fields);
      // Keeps the selected field if it is among the new ones, otherwise takes the first. Without
      // suitable fields the selection becomes undefined, and so no formula is built.
      selectedForeignElement$.setValue(fields.find(({ uuid }) => uuid === selectedForeignElement$.getValue()?.uuid) ?? fields[0]);

      // The missing reference is tested first, because it also yields an empty list and would
      // otherwise be reported as a lack of number fields.
      if (!reference) problemId$.setValue('AGGREGATION_WIZARD.NO_REFERENCES');
      else if (!loaded) problemId$.setValue('AGGREGATION_WIZARD.LOADING_FAILED');
      else problemId$.setValue(fields.length === 0 ? 'AGGREGATION_WIZARD.NO_NUMBERS' : null);
    }

    onScopeEnd(
      $scope,
      selectedReferenceElement$.stream(loadForeignElements),
      ObservableValue.stream(
        [selectedAggregationOperator$, selectedReferenceElement$, selectedForeignElement$],
        (operator, reference, field) => {
          // For the operator sum, a reference named Orders and a field named Price, this gives
          // sum({Orders:Price}). If either field is missing, the formula is null.
          const formula = reference && field ? `${operator.name}({${reference.name}:${field.name}})` : null;
          element.elementData.formula = formula;
          // Emitted with null as well, so that an earlier error is cleared once the choices are
          // complete.
          $scope.$emit(formulaErrorEvent, formula ? null : { code: 'FORM' });
        },
      ),
    );

    const TavrinUiSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
    const chooseField = (titleTranslateId: TextId, options: ListElement[], initialOption: ListElement | undefined) =>
      TavrinUiSelectDialog({ titleTranslateId, key: 'uuid', displayKey: 'name', options, initialOption });

    expose($scope, {
      selectedAggregationOperator$,
      selectedReferenceElement$,
      selectedForeignElement$,
      problemId$,
      getOperatorDialog: () =>
        TavrinUiSelectDialog({
          titleTranslateId: 'AGGREGATION_WIZARD.OPERATOR',
          key: 'name',
          displayKey: 'translateId',
          translateOptions: true,
          options: aggregationOperators,
          initialOption: selectedAggregationOperator$.getValue(),
        }),
      getReferenceDialog: () => chooseField('AGGREGATION_WIZARD.REFERENCE', referenceElements, selectedReferenceElement$.getValue()),
      // The options are read when the dialog is opened, since they change with the selected
      // reference.
      getForeignElementDialog: () =>
        chooseField('AGGREGATION_WIZARD.FIELD', foreignElements$.getValue(), selectedForeignElement$.getValue()),
    });
  },
);

/** Builds the formula of an aggregation from an operator, a References field, and a field of the referenced entries. */
lazyModule('tavrin.controls.settings').directive(
  'kelbroUiAggregationSettings',
  inject([], () => ({ restrict: 'E', scope: {}, templateUrl: '/lazy-modules/tavrin.controls.settings/aggregation_settings', controller })),
);
