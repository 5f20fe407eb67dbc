/*
 * Edits which entries a reference element gets in an automation: either a fixed set picked from
 * the target list or an entry that comes from the automation itself. Both are stored under
 * `references`, as a constant array of uuids or as an array of entry expressions, and the kind of
 * expression tells which mode is active. Edits go through `setFixed` or `setDynamic`, which
 * replace the whole value. Without access to the target list, neither selection dialog can be
 * opened.
 */
import { union, without } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import {
  buildConstantExpression,
  buildEntryReferenceArrayExpression,
  buildReferencesElementValueExpression,
  getConstantArray,
  getEntryReferenceArrayValues,
  isConstantExpession,
} from '../../shared/automations/expressions';
import type { AutomationExpression, List, ListEntry, Uuid } from '../../shared/records';
import { describeDynamicEntry } from '../model/editing';
import { bindValueInput, followEntries } from './valueInput';

lazyModule('tavrin.automations').component('tavrinAutomationReferencesElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/references-element-value-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavrinLazyLoad', 'utils'],
    ($attrs, $injector, $scope, $translate, { makeDialog }, utils) => {
      const { element$, expression$, expressionContext$, report } = bindValueInput($scope, $attrs, $injector);
      // Without access to the target list, `childList` is missing or has no id.
      const childList$ = computed($scope, [element$], ({ elementData: { childList } }) =>
        childList?.id ? (childList as List) : undefined,
      );
      // The uuids are read from the constant form, so they belong to the fixed mode.
      const uuids$ = computed($scope, [expression$], (expression) => getConstantArray<Uuid>(expression?.references));
      const setFixed = (uuids: Uuid[]) => report(buildReferencesElementValueExpression(buildConstantExpression(uuids)));
      const setDynamic = (entries: AutomationExpression[]) =>
        report(buildReferencesElementValueExpression(buildEntryReferenceArrayExpression(entries)));

      expose($scope, {
        isStatic$: computed($scope, [expression$], (expression) => isConstantExpession(expression?.references)),
        // Switching discards the selection. The empty array is stored in the form of the new mode,
        // because `isStatic$` recognizes the mode by that form.
        setExpressionType: (isStatic: boolean) => (isStatic ? setFixed([]) : setDynamic([])),

        staticEntries$: followEntries($scope, $injector, childList$, uuids$),
        addTitle$: computed($scope, [childList$], (list) =>
          $translate.instant('CONTROLS.REFERENCES.ADD_REFERENCE', { entryName: utils.getListEntryNameForList({ list: list ?? null }) }),
        ),
        getStaticReferenceDialog() {
          const childList = childList$.getValue();
          // The caller gets null instead of a dialog if the target list is not accessible.
          if (!childList) return null;
          return makeDialog(
            'tavrin.dialogs',
            'SelectReferenceDialog',
          )({ childList, excludedUUIDs: uuids$.getValue(), allowCreation: false });
        },
        // A picked entry goes to the end, and one that is already selected is not added twice. If
        // nothing was picked, the expression stays unchanged.
        addStaticReference: (entry: ListEntry | null | undefined) => entry && setFixed(union(uuids$.getValue(), [entry.uuid])),
        // Works on the uuids alone, so it does not depend on whether the entry could be loaded.
        removeStaticReference: (uuid: Uuid) => setFixed(without(uuids$.getValue(), uuid)),

        dynamicEntryPlaceholder$: $scope.AsyncComputedObservableValue([expression$, expressionContext$], (expression, context) =>
          describeDynamicEntry($injector, getEntryReferenceArrayValues(expression?.references)?.[0], context),
        ),
        getDynamicEntryDialog() {
          // The list id is handed to the dialog along with the context, as the picked entry has to
          // fit the target list of the element.
          const validListId = childList$.getValue()?.id;
          return validListId
            ? $injector.get('SelectEntryExpressionPlaceholderDialog')({ context: expressionContext$.getValue(), validListId })
            : null;
        },
        // Replaces the former entry instead of adding to it. The placeholder above describes just
        // the first entry of the array, so a second one would not be seen.
        setDynamicEntry: (entry: AutomationExpression) => setDynamic([entry]),
      });
    },
  ),
});
