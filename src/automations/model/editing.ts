/** Shared by the editors of triggers and actions. */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { type ExpressionContext, type Step, withInputs } from '../../shared/automations/steps';
import type { AutomationInputs, ListElement } from '../../shared/records';
import type { SelectDialogParams } from '../../ui/contracts';
import type { Placeholder } from '../contracts';

/** Names the draft of an action while its own dialog is open. `automation` is absent for a new one. */
export const actionDraftKey = (organizationId: number, automation: string | undefined, { uuid, type }: Step) =>
  `automation-action-${organizationId}-${automation ?? 'new'}-${uuid ?? type}`;

/** Broadcast before a step is saved, so that editors report pending changes. They prevent its default if their input is not valid. */
export const flushEditsEvent = 'tavrin-automation-flush-edits';

export const setInputs = (step$: ObservableValue<Step>, changes: AutomationInputs) => step$.setValue(withInputs(step$.getValue(), changes));

/** Follows a part of the step. Every edit replaces the whole step, which must not reload data that depends on other parts. */
export const distinct = <Value, Part>(scope: angular.IScope, source$: ReadOnlyObservableValue<Value>, read: (value: Value) => Part) =>
  computed(scope, [source$], read as (value: Value) => Part, { distinctUntilChanged: true });

export const makeSelectDialog = <Option>($injector: Injector, parameters: SelectDialogParams<Option>) =>
  $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')(parameters);

/** Undefined until the first load has finished. */
export const followElements = (scope: angular.IScope, $injector: Injector, listId$: ReadOnlyObservableValue<number | null>) =>
  scope.AsyncComputedObservableValue([listId$], async (listId): Promise<ListElement[]> => {
    if (!listId) return [];
    try {
      return await $injector.get('TavrinStore').elements({ listId }).load();
    } catch (error) {
      // Don't keep offering the fields of the previous list.
      console.error(error);
      return [];
    }
  });

export function withoutStaticElements($injector: Injector, elements: readonly ListElement[] = []) {
  const categories = $injector.get('TavrinStore').getEcMap();
  return elements.filter(({ elementcategory }) => categories[elementcategory]?.isStatic === false);
}

/** Describes the entry of an earlier step. Returns a placeholder if none is selected. */
export async function describeDynamicEntry($injector: Injector, expression: unknown, context: ExpressionContext): Promise<Placeholder> {
  if (!expression) return { title: $injector.get('$translate').instant('NO_SELECTION'), icon: 'tvi tvi-move', isUnset: true };
  return $injector.get('AutomationService').getEntryExpressionPlaceholder({ expression, context });
}

/** Asks for confirmation, because a step of another type starts empty. */
export async function changeType(
  $injector: Injector,
  step$: ObservableValue<Step>,
  type: string | undefined,
  [title, text]: [string, string],
) {
  const { uuid, type: formerType } = step$.getValue();
  if (!type || type === formerType) return;
  const $translate = $injector.get('$translate');
  const question = { title: $translate.instant(title), text: $translate.instant(text), okButtonText: $translate.instant('BUTTONS.CHANGE') };
  if (formerType && !(await ignoreCancel($injector.get('TavrinConfirmService').confirmDelete(question)))) return;
  step$.setValue({ ...(uuid && { uuid }), type });
}
