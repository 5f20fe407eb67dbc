/*
 * Lets the user edit the field values stored in an action's `entryPrototype` input. The list is
 * derived from the step and its context, its elements are followed, and stored values are joined
 * with those elements into rows. Each edit reads the current values from the action, builds a new
 * array and writes it back as one expression, from which the rows are computed again. When the
 * list changes, the values of the former list are set aside and those of the new one are put in
 * place.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import {
  buildEntryPrototypeExpression,
  getConstantExpressionValue,
  getElementValues,
  getSupportedElementcategoryNames,
  isValidExpression,
} from '../../shared/automations/expressions';
import { type ExpressionContext, getListIdFromStep, type Step } from '../../shared/automations/steps';
import type { AutomationElementValue, ListElement, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { followElements, makeSelectDialog, setInputs, withoutStaticElements } from '../model/editing';

interface Bindings {
  action$: ObservableValue<Step>;
  expressionContext$: ReadOnlyObservableValue<ExpressionContext>;
}

/**
 * The uuid is stored as a constant expression, so it must be unwrapped before it can be compared
 * with the uuid of an element.
 */
const uuidOf = (elementValue: AutomationElementValue) => getConstantExpressionValue<Uuid>(elementValue?.elementUUID);

/** Shows the fields that an action sets, one per row. */
lazyModule('tavrin.automations').component('tavrinAutomationEntryPrototypeSettings', {
  templateUrl: '/lazy-modules/tavrin.automations/entry-prototype-settings',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'AutomationService', 'CollectionService', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $injector, $scope, $translate, AutomationService, CollectionService, tavgularComponentBindings, TavrinStore) => {
      const { action$, expressionContext$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        action$: '=',
        expressionContext$: '$',
      });
      const listId$ = computed($scope, [action$, expressionContext$], (step, context) => getListIdFromStep({ step, context }));
      const elements$ = followElements($scope, $injector, listId$);
      const selectableElements$ = computed($scope, [elements$], (elements) => withoutStaticElements($injector, elements));

      // Read from the action at each call, so that an edit starts from the latest values and not
      // from those of an earlier render.
      const getValues = () => getElementValues(action$.getValue().inputs?.entryPrototype);
      const setValues = (values: AutomationElementValue[]) => setInputs(action$, { entryPrototype: buildEntryPrototypeExpression(values) });

      // Gives 'invalid' in three cases: the element is not found, it has no category name, or that
      // category is not supported in expressions.
      function getElementType(element: ListElement | undefined) {
        const name = element && getElementCategoryName(element, TavrinStore.getEcMap());
        return name && getSupportedElementcategoryNames().includes(name) ? name : 'invalid';
      }

      // Another list has other fields. Keep the values of each list, because the user may return to it.
      let listId = listId$.getValue();
      const valuesOfLists = new Map<number, AutomationElementValue[]>();
      onScopeEnd(
        $scope,
        listId$.onChange((next) => {
          // A missing list leaves `listId` as it was. Going from 1 to nothing and back to 1
          // therefore changes no values, while going from 1 to nothing to 2 still stores the
          // values under 1.
          if (!next || next === listId) return;
          const former = listId;
          listId = next;
          if (!former) return;
          // The action still holds the values of the former list here, so they must be stored
          // before `setValues` replaces them. A list not visited before starts with no values.
          valuesOfLists.set(former, getValues());
          setValues(valuesOfLists.get(next) ?? []);
        }),
      );

      function toRows(values: AutomationElementValue[], elements: ListElement[]) {
        return values.map((elementValue, index) => {
          const uuid = uuidOf(elementValue);
          const element = elements.find((candidate) => candidate.uuid === uuid);
          const type = getElementType(element);
          // True for the second and later values with the same uuid. Their index becomes part of
          // the key to keep keys distinct: the first gives "u,Text,false", a repeat at index 2
          // gives "u,Text,2".
          const isRepeated = values.findIndex((other) => uuidOf(other) === uuid) < index;
          return {
            // Does not change while the user types, so that the editor and its caret are kept.
            key: [uuid, type, isRepeated && index].join(),
            index,
            type,
            element,
            expression: elementValue?.value,
            name: element?.name ?? $translate.instant('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT'),
            icon: type === 'invalid' ? 'fa fa-exclamation-triangle' : CollectionService.getIconClassNamesForListElement(element),
          };
        });
      }

      // `rows$` depends on `action$` although it ignores that argument, because `getValues` reads
      // the action and the rows must follow each edit. Without elements there are no rows, since
      // each value would otherwise be shown as an unknown field.
      expose($scope, {
        expressionContext$,
        selectableElements$,
        rows$: computed($scope, [action$, elements$], (_action, elements) => (elements ? toRows(getValues(), elements) : [])),
        updateElementExpression(index: number, value: unknown) {
          // An invalid expression is ignored and the stored value remains. Spreading `other` keeps
          // the uuid of the field that the value belongs to.
          if (isValidExpression(value)) setValues(getValues().map((other, place) => (place === index ? { ...other, value } : other)));
        },
        // `toSpliced` returns a copy, so the array read from the action is not changed in place.
        removeElementExpression: (index: number) => setValues(getValues().toSpliced(index, 1)),
        getElementDialog() {
          const options = selectableElements$.getValue();
          const taken = getValues().map(uuidOf);
          if (options.length === 0) return null;
          return makeSelectDialog($injector, {
            key: 'uuid',
            displayKey: 'name',
            titleTranslateId: 'BULK_OPERATIONS.ELEMENT_SELECTION_HEADING',
            options,
            getIconClassNamesForOption: CollectionService.getIconClassNamesForListElement,
            // Fields that cannot be set remain listed but disabled, as do those that already have
            // a row, so that the dialog adds a field only once.
            isOptionDisabled: (element) => getElementType(element) === 'invalid' || taken.includes(element.uuid),
          });
        },
        addElement(element: ListElement | null) {
          if (element) setValues([...getValues(), AutomationService.buildEntryPrototypeElementValue({ element })]);
        },
      });
    },
  ),
});
