/*
 * Edits the `entryIdentifiers` input of an action, which holds either a fixed list and entry or an
 * expression that refers to an earlier step. Which of the two applies is not stored separately:
 * `fixed$` is derived from the type of the expression, and the static mode, list and names follow
 * from it. The setters lead to `setExpression`, which writes to the action, and the derived values
 * then follow from the changed step.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import {
  asExpression,
  buildEntryIdentifiersExpression,
  expressionTypes,
  getConstantExpressionValue,
  isValidExpression,
} from '../../shared/automations/expressions';
import type { ExpressionContext, Step } from '../../shared/automations/steps';
import type { List, ListEntry, Uuid } from '../../shared/records';
import { describeDynamicEntry, distinct, setInputs } from '../model/editing';

interface Bindings {
  action$: ObservableValue<Step>;
  expressionContext$: ReadOnlyObservableValue<ExpressionContext>;
}

/** Selects the entry that an action changes: a fixed one, or that of an earlier step. */
lazyModule('tavrin.automations').component('tavrinAutomationSelectedEntryInput', {
  templateUrl: '/lazy-modules/tavrin.automations/selected-entry-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad', 'WorkspacesAndListsLiveCache'],
    ($attrs, $injector, $scope, $translate, tavgularComponentBindings, { makeDialog }, { listsById$ }) => {
      const { action$, expressionContext$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        action$: '=',
        expressionContext$: '$',
      });
      const getOrganizationId = () => expressionContext$.getValue().automation.organizationId;

      // Narrows the step to the one input used here, so that the values below depend on that input
      // and not on the whole step.
      const expression$ = distinct($scope, action$, ({ inputs }) => inputs?.entryIdentifiers);
      const fixed$ = computed($scope, [expression$], (expression) => {
        const fixed = asExpression(expression, expressionTypes.ENTRY_IDENTIFIERS);
        // Both parts are stored as constant expressions and are unwrapped here. A list can be set
        // while the entry is still missing, so readers check `listId` and `uuid` separately.
        return fixed && { listId: getConstantExpressionValue<number>(fixed.listId), uuid: getConstantExpressionValue<Uuid>(fixed.uuid) };
      });
      // Null covers both no selected list and a list that is not in the cache. The fallback key 0
      // only serves to make the lookup miss.
      const staticList$ = computed($scope, [fixed$, listsById$], (fixed, lists) => lists[fixed?.listId ?? 0] ?? null);

      function setExpression(entryIdentifiers: unknown) {
        // Null is let through because it clears the selection, which also switches to the dynamic
        // mode. Other values must be valid expressions, or the action stays as it is.
        if (entryIdentifiers === null || isValidExpression(entryIdentifiers)) setInputs(action$, { entryIdentifiers });
      }
      // Leaving out `uuid` resets the entry. `setStaticList` relies on this, because an entry of
      // the former list does not belong to the new one.
      const setFixed = (listId: number | null, uuid: Uuid | null = null) =>
        setExpression(buildEntryIdentifiersExpression({ listId, uuid }));

      async function loadEntryName(listId: number, uuid: Uuid) {
        // Show that an entry was deleted, instead of the previously selected one.
        const listEntry = await $injector
          .get('TavrinStore')
          .entry({ listId, uuid })
          .load()
          .catch(() => null);
        // A failed load of any kind ends here, since the `catch` above turns it into null.
        if (!listEntry) return $translate.instant('AUTOMATION_UNKNOWN_ENTRY');
        return $injector
          .get('CollectionService')
          .getDisplayString({ listEntry, list: staticList$.getValue(), escapeHtmlAndAngular: false });
      }

      expose($scope, {
        isStatic$: computed($scope, [fixed$], Boolean),
        // Static mode starts with the current list of the organization and no entry. Dynamic mode
        // starts empty, and the fixed selection is discarded.
        setExpressionType(isStatic: boolean) {
          if (isStatic)
            setFixed($injector.get('AutomationService').getCurrentListIdForOrganization({ organizationId: getOrganizationId() }));
          else setExpression(null);
        },

        staticList$,
        staticListName$: computed($scope, [fixed$, staticList$], (fixed, list) =>
          fixed?.listId ? $injector.get('SharedAppLogic').getListName(list) : $translate.instant('NO_SELECTION'),
        ),
        getListDialog: () =>
          $injector.get('SelectAutomationListDialog')({ organizationId: getOrganizationId(), selectedList: staticList$.getValue() }),
        setStaticList: (list: List | null | undefined) => list && setFixed(list.id),

        staticEntryName$: $scope.AsyncComputedObservableValue([fixed$], (fixed) =>
          fixed?.listId && fixed.uuid ? loadEntryName(fixed.listId, fixed.uuid) : $translate.instant('NO_SELECTION'),
        ),
        // Entries can only be chosen within a list, so there is no dialog until the list is known.
        getEntryDialog() {
          const childList = staticList$.getValue();
          return childList ? makeDialog('tavrin.dialogs', 'SelectReferenceDialog')({ childList, allowCreation: false }) : null;
        },
        // The list id is taken from the chosen entry, so that the stored pair belongs together.
        setStaticEntry: (entry: ListEntry | null | undefined) => entry && setFixed(entry.listId, entry.uuid),

        dynamicEntryPlaceholder$: $scope.AsyncComputedObservableValue([expression$, expressionContext$], (expression, context) =>
          describeDynamicEntry($injector, expression, context),
        ),
        // The context is read when the dialog is requested, so that the choices fit the automation
        // as it is at that moment.
        getDynamicEntryDialog: () => $injector.get('SelectEntryExpressionPlaceholderDialog')({ context: expressionContext$.getValue() }),
        setDynamicEntry: setExpression,
      });
    },
  ),
});
