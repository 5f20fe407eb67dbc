/**
 * The steps of an automation are its trigger and its actions. These functions build them, find their lists, and check whether they
 * are complete.
 */
import { omitBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import {
  type Automation,
  type AutomationAction,
  type AutomationExpression,
  type AutomationInputs,
  type AutomationTrigger,
  CODES,
  type FilterTree,
  type Uuid,
} from '../records';
import { isFilterEmpty } from '../utils/filters/filterTrees';
import {
  asExpression,
  buildConstantExpression,
  buildTemplateExpression,
  expressionTypes,
  getConstantExpressionValue,
  getElementValues,
  isValidExpression,
} from './expressions';

const { MAX_ACTIONS_COUNT, MAX_CONSECUTIVE_ERROR_COUNT } = CODES.automation;
export const triggerTypes = CODES.automation.triggers;
export const actionTypes = CODES.automation.actions;

/** A trigger or an action. It may be incomplete while it is being edited. */
export interface Step {
  /**
   * Actions get one from `buildAction`, and references find them by it. The triggers built here
   * have none, as the expression for the trigger's entry needs no uuid.
   */
  uuid?: Uuid;
  type?: string;
  inputs?: AutomationInputs;
}

/** The rest of the automation that the edited action belongs to. */
export interface ExpressionContext {
  automation: { organizationId?: number; trigger?: Step | null; actions?: readonly AutomationAction[] };
  action?: Step;
}

type MaybeContext = ExpressionContext | null | undefined;

/**
 * These steps carry their list as a constant in `listId`, so the search for a list ends at them.
 */
const listSteps = new Set<unknown>([...Object.values(triggerTypes), actionTypes.CREATE_ENTRY]);
/**
 * These steps have no list of their own. It is found through the entry in `entryIdentifiers`,
 * which may belong to another step. A new action type must be in one of the two sets, or
 * `getListId` returns null for it.
 */
const entrySteps = new Set<unknown>([actionTypes.UPDATE_ENTRY, actionTypes.DEPRECATE_ENTRY, actionTypes.CREATE_ENTRY_COMMENT]);

/** Whether later steps can use the entry of this step. */
export const returnsEntry = (step: Step | null | undefined) => listSteps.has(step?.type) || step?.type === actionTypes.UPDATE_ENTRY;

/* ----------------------------------------------------------------- building */

type Filter = FilterTree | null | undefined;
type OfList = { listId: number | null };
type OfEntry = { entryIdentifiers?: AutomationExpression };
type WithValues = { entryPrototype?: AutomationExpression };

/**
 * Removes undefined but keeps null, and returns a new object. An absent input therefore has no
 * key, which is how `withInputs` deletes one.
 */
const withoutAbsent = (inputs: AutomationInputs): AutomationInputs => omitBy(inputs, (input) => input === undefined);

/** Returns a copy with changed inputs. Undefined removes an input. */
export const withInputs = <Given extends Step>(step: Given, changes: AutomationInputs): Given => ({
  ...step,
  inputs: withoutAbsent({ ...step.inputs, ...changes }),
});

/**
 * Returns undefined for an empty filter so that `withoutAbsent` drops the input.
 */
export const buildFilterInput = (filter: Filter) => (isFilterEmpty(filter) ? undefined : buildConstantExpression(filter));

/**
 * A null list is still stored as a constant. The trigger can then be edited further, but
 * `isValidTrigger` rejects it.
 */
const buildTrigger = (type: AutomationTrigger['type'], listId: number | null, more: AutomationInputs = {}): AutomationTrigger => ({
  type,
  inputs: withoutAbsent({ listId: buildConstantExpression(listId), ...more }),
});

export const buildMatchedEntryTrigger = ({ listId, fromFilter, toFilter }: OfList & { fromFilter?: Filter; toFilter?: Filter }) =>
  buildTrigger(triggerTypes.MATCHED_ENTRY, listId, { fromFilter: buildFilterInput(fromFilter), toFilter: buildFilterInput(toFilter) });

export const buildCreatedEntryTrigger = ({ listId }: OfList) => buildTrigger(triggerTypes.CREATED_ENTRY, listId);

/**
 * Without an array the input is left out, which `getWatchedElementUUIDs` reads as null. An empty
 * array is stored and comes back as an empty array, so the two are not the same.
 */
export const buildUpdatedEntryTrigger = ({ listId, elementUUIDs }: OfList & { elementUUIDs?: Uuid[] | null }) =>
  buildTrigger(
    triggerTypes.UPDATED_ENTRY,
    listId,
    Array.isArray(elementUUIDs) ? { elementUUIDs: buildConstantExpression(elementUUIDs) } : {},
  );

/**
 * Each call makes a new uuid, so building an action again breaks the references to the earlier
 * one. To change an existing action, use `withInputs`, which keeps the uuid.
 */
const buildAction = (type: AutomationAction['type'], inputs: AutomationInputs): AutomationAction => ({
  uuid: createUuid(),
  type,
  inputs: withoutAbsent(inputs),
});

export const buildCreateEntryAction = ({ listId, entryPrototype }: OfList & WithValues) =>
  buildAction(actionTypes.CREATE_ENTRY, { listId: buildConstantExpression(listId), entryPrototype });

export const buildUpdateEntryAction = ({ entryIdentifiers, entryPrototype }: OfEntry & WithValues) =>
  buildAction(actionTypes.UPDATE_ENTRY, { entryIdentifiers, entryPrototype });

export const buildDeprecateEntryAction = ({ entryIdentifiers }: OfEntry) => buildAction(actionTypes.DEPRECATE_ENTRY, { entryIdentifiers });

/**
 * Without a message the input is an empty template instead of being absent. `isValidAction`
 * doesn't look at the message, so such a comment is complete.
 */
export const buildCreatedEntryCommentAction = ({ entryIdentifiers, message }: OfEntry & { message?: AutomationExpression }) =>
  buildAction(actionTypes.CREATE_ENTRY_COMMENT, { entryIdentifiers, message: message ?? buildTemplateExpression([]) });

/**
 * Splits one flat object into the edited action and the rest, which becomes the automation.
 */
export function getExpressionContextForAction({ action, ...automation }: ExpressionContext['automation'] & { action?: Step }) {
  return { automation, action } satisfies ExpressionContext;
}

/* ------------------------------------------------------- the list of a step */

export const getFilterOfTrigger = (trigger: Step | null | undefined, side: 'fromFilter' | 'toFilter') => {
  // A stored filter may be empty even though `buildFilterInput` never produces one, so it is read
  // as null here too.
  const filter = getConstantExpressionValue<FilterTree>(trigger?.inputs?.[side]);
  return isFilterEmpty(filter) ? null : filter;
};

/** Null means that all fields are watched. */
export function getWatchedElementUUIDs(trigger: Step | null | undefined): Uuid[] | null {
  const uuids = getConstantExpressionValue(trigger?.inputs?.elementUUIDs);
  return Array.isArray(uuids) ? uuids : null;
}

/** Returns the step whose entry the expression refers to. */
export function getStepOfExpression(expression: unknown, context: MaybeContext): Step | null | undefined {
  if (asExpression(expression, expressionTypes.AUTOMATION_TRIGGER_ENTRY)) return context?.automation.trigger;
  // For any other type of expression there is no `actionUUID`, so the uuid is null and the result
  // is undefined. A reference to an action that is not in the automation gives undefined as well.
  const uuid = getConstantExpressionValue(asExpression(expression, expressionTypes.AUTOMATION_ACTION_ENTRY)?.actionUUID);
  return uuid ? context?.automation.actions?.find((action) => action.uuid === uuid) : undefined;
}

/**
 * Takes either entry identifiers, whose `listId` is a constant, or such a constant itself, as in
 * the inputs of a trigger.
 */
function getFixedListId(expression: unknown): number | null {
  const id = getConstantExpressionValue<number>(asExpression(expression, expressionTypes.ENTRY_IDENTIFIERS)?.listId ?? expression);
  // The type argument above is only a cast, so the stored value is checked here. '12', 0, -3 and
  // 2.5 all give null, and strings are not converted.
  return id !== null && Number.isInteger(id) && id > 0 ? id : null;
}

/** Follows references between steps. Returns null if they are circular. */
export function getListIdFromExpression(expression: unknown, context: MaybeContext, visited: readonly Step[] = []): number | null {
  const step = getStepOfExpression(expression, context);
  // Without a step the expression is either fixed or a reference that can't be resolved. The
  // latter has neither of the shapes that `getFixedListId` reads, so it gives null.
  if (!step) return getFixedListId(expression);
  // Steps are compared by identity, so the context must keep the same objects during the walk. If
  // one refers to other and other to one, the walk from one visits other, then one, and stops with
  // null when it meets other again. Without this check it would never end.
  return visited.includes(step) ? null : getListId(step, context, [...visited, step]);
}

/**
 * Calls `getListIdFromExpression` and is called by it, one round per reference, until a step with
 * its own list is reached. Steps of an unknown type give null.
 */
function getListId(step: Step | null | undefined, context: MaybeContext, visited: readonly Step[]): number | null {
  if (listSteps.has(step?.type)) return getFixedListId(step?.inputs?.listId);
  return entrySteps.has(step?.type) ? getListIdFromExpression(step?.inputs?.entryIdentifiers, context, visited) : null;
}

/**
 * The context may be omitted for triggers and create actions, which hold their list themselves.
 * The other actions need it whenever they refer to the entry of another step.
 */
export const getListIdFromStep = ({ step, context }: { step: Step | null | undefined; context?: MaybeContext }) =>
  getListId(step, context, []);

/**
 * Steps without a list are dropped and repeated lists are kept, so lists 3, none and 7 give [3,
 * 7]. The positions therefore don't have to match those of the steps.
 */
export const getListIdsOfAutomation = (automation: Pick<Automation, 'trigger' | 'actions'>) =>
  [automation.trigger, ...automation.actions].flatMap((step) => getListIdFromStep({ step, context: { automation } }) ?? []);

/** Returns the actions before the edited one, or all actions if it is new. */
export function getRelevantActionsForPlaceholder({ automation: { actions = [] }, action }: ExpressionContext): readonly AutomationAction[] {
  const index = actions.findIndex(({ uuid }) => uuid === action?.uuid);
  // The index is -1 if the action isn't found. Passing that to `slice` would cut off the last
  // action instead of keeping all.
  return index < 0 ? actions : actions.slice(0, index);
}

/* --------------------------------------------------------------- validation */

const version4Uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/**
 * An entry needs a list that can be found. If it is given by fixed identifiers, it needs a version
 * 4 uuid too, in upper or lower case.
 */
function namesEntry(expression: unknown, context: MaybeContext): boolean {
  if (!isValidExpression(expression) || getListIdFromExpression(expression, context) === null) return false;
  const uuid = getConstantExpressionValue(expression.uuid);
  return expression.type !== expressionTypes.ENTRY_IDENTIFIERS || (typeof uuid === 'string' && version4Uuid.test(uuid));
}

export function isValidTrigger({ trigger }: { trigger: Step | null | undefined }): boolean {
  // No context is passed because a trigger holds its own list.
  if (getListIdFromStep({ step: trigger }) === null) return false;
  if (trigger?.type === triggerTypes.MATCHED_ENTRY) {
    // One filter that isn't empty is enough, on either side.
    return Boolean(getFilterOfTrigger(trigger, 'fromFilter') ?? getFilterOfTrigger(trigger, 'toFilter'));
  }
  // The type must be checked even though a list was found, because a create action has one as
  // well.
  return trigger?.type === triggerTypes.CREATED_ENTRY || trigger?.type === triggerTypes.UPDATED_ENTRY;
}

export function isValidAction({ action, context }: { action: Step | null | undefined; context?: MaybeContext }): boolean {
  // Counts the element values without looking inside them, so a field set to null counts too.
  const setsValues = getElementValues(action?.inputs?.entryPrototype).length > 0;
  if (action?.type === actionTypes.CREATE_ENTRY) return setsValues && getListIdFromStep({ step: action }) !== null;
  if (!entrySteps.has(action?.type) || !namesEntry(action?.inputs?.entryIdentifiers, context)) return false;
  // Only an update is pointless without values. Create actions have been handled above, and the
  // remaining types don't need a prototype.
  return setsValues || action?.type !== actionTypes.UPDATE_ENTRY;
}

export function hasValidSteps(automation: ExpressionContext['automation']): boolean {
  const { trigger, actions = [] } = automation;
  // The length is checked because `every` is true for an empty array. Each action gets the whole
  // automation as context, so that references to the trigger and to other actions can be resolved.
  return isValidTrigger({ trigger }) && actions.length > 0 && actions.every((action) => isValidAction({ action, context: { automation } }));
}

/**
 * The trigger only has to exist and may still be incomplete. The comparison is strict, so an
 * automation that already has the maximum number of actions gets no more.
 */
export const canAddActionsToAutomation = ({ trigger, actions }: ExpressionContext['automation']) =>
  Boolean(trigger) && (actions?.length ?? 0) < MAX_ACTIONS_COUNT;

/**
 * Reaching the maximum is not enough, the count must be above it. A missing automation or count is
 * treated as 0.
 */
export const didAutomationExceededConsecutiveErrorCount = (automation: Partial<Automation> | null | undefined) =>
  (automation?.consecutiveErrorCount ?? 0) > MAX_CONSECUTIVE_ERROR_COUNT;
