/*
 * Holds what the value inputs of automations have in common. `bindValueInput` connects an input
 * with its parent: element, expression and context come in, and new expressions go out through
 * `report`. `followEntries` turns stored uuids into entries with names for the inputs that refer
 * to other entries.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ExpressionContext } from '../../shared/automations/steps';
import type { AutomationExpression, List, ListElement, Uuid } from '../../shared/records';
import { distinct } from '../model/editing';

interface Bindings {
  element$: ReadOnlyObservableValue<ListElement>;
  /**
   * Can be null or undefined, so inputs must cope with a value that is not set yet.
   */
  expression$: ReadOnlyObservableValue<AutomationExpression | null | undefined>;
  expressionContext$: ReadOnlyObservableValue<ExpressionContext>;
  onUpdate(locals: { value: unknown }): void;
}

/** Returns the bindings that all value inputs share. An input never changes its expression, but reports a new one. */
export function bindValueInput(scope: angular.IScope, attributes: angular.IAttributes, $injector: Injector) {
  const tavgularComponentBindings = $injector.get('tavgularComponentBindings');
  const { element$, expression$, expressionContext$, onUpdate } = tavgularComponentBindings<Bindings>(scope, attributes, {
    element$: '$',
    expression$: '$',
    expressionContext$: '$',
    onUpdate: '&',
  });
  // Element and expression pass through `distinct`, so that inputs can react to actual changes.
  // The context is handed on as it came.
  return {
    element$: distinct(scope, element$, (element) => element),
    expression$: distinct(scope, expression$, (expression) => expression),
    expressionContext$,
    // The key `value` is the name under which the expression in the `on-update` attribute of the
    // parent receives the new value.
    report: (value: unknown) => onUpdate({ value }),
  };
}

/** Loads the selected entries with their names. Leaves out those that cannot be loaded. */
export const followEntries = (
  scope: angular.IScope,
  $injector: Injector,
  list$: ReadOnlyObservableValue<Partial<List> | undefined>,
  uuids$: ReadOnlyObservableValue<Uuid[]>,
) =>
  scope.AsyncComputedObservableValue(
    [list$, uuids$],
    async (list, uuids) => {
      // Without a usable list or any uuids there is nothing to load, and the request is skipped.
      if (!list?.id || uuids.length === 0) return [];
      const entries = await $injector.get('TavrinStore').entries({ listId: list.id }).loadViaUUID({ uuids });
      const { getDisplayString } = $injector.get('CollectionService');
      // The order is that of the loaded entries, not necessarily that of the uuids.
      return entries.map((listEntry) => ({
        uuid: listEntry.uuid,
        name: getDisplayString({ listEntry, list, escapeHtmlAndAngular: false }),
      }));
    },
    [],
  );
