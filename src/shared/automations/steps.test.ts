/*
 * Checks how steps are resolved to lists and when they count as complete, using steps made by the
 * real builders. The first two tests follow references between steps to their lists, including
 * chains that never reach one. The others cover the validation of actions and triggers, with a
 * small automation as context where a reference has to be resolved.
 */
import { expect, it } from 'vitest';
import type { AutomationExpression } from '../records';
import * as x from './expressions';
import * as steps from './steps';

const triggerEntry = x.buildAutomationTriggerEntryExpression();
const trigger = steps.buildCreatedEntryTrigger({ listId: 3 });
/**
 * One element value is enough for a prototype to count as setting something, even though the value
 * is null: validation looks at the number of element values.
 */
const entryPrototype = x.buildEntryPrototypeExpression([{ elementUUID: x.buildConstantExpression('a'), value: null }]);
const archive = (entryIdentifiers?: AutomationExpression) => steps.buildDeprecateEntryAction({ entryIdentifiers });
const fixed = (uuid: string | null) => x.buildEntryIdentifiersExpression({ listId: 5, uuid });

it('finds the list of a step through the trigger and earlier actions', () => {
  const create = steps.buildCreateEntryAction({ listId: 7, entryPrototype });
  const update = steps.buildUpdateEntryAction({ entryIdentifiers: x.buildAutomationActionEntryExpression(create), entryPrototype });
  const actions = [archive(triggerEntry), create, update, archive(x.buildAutomationActionEntryExpression(update)), archive(fixed(null))];
  // The trigger has list 3, and so does the action that archives its entry. The create action has
  // its own list 7, which the update reaches in one step and the next archive action in two. The
  // last one has a fixed list 5, whose missing uuid doesn't matter here.
  expect(steps.getListIdsOfAutomation({ trigger, actions })).toEqual([3, 3, 7, 7, 7, 5]);
  // The create action is missing from this context, so the reference of the update leads nowhere
  // and no list is found.
  expect(steps.isValidAction({ action: update, context: { automation: { trigger, actions: [update] } } })).toBe(false);
  // The update is at index 2, so only the two actions before it remain.
  expect(steps.getRelevantActionsForPlaceholder({ automation: { actions }, action: update })).toEqual(actions.slice(0, 2));
});

it('returns no list for circular references, invalid ids, and steps that refer to another step', () => {
  // The uuids are replaced after building because the builder makes random ones, and each of these
  // two actions must name the other.
  const one = { ...archive(x.buildAutomationActionEntryExpression({ uuid: 'other' })), uuid: 'one' };
  const other = { ...archive(x.buildAutomationActionEntryExpression(one)), uuid: 'other' };
  const badIds = ['12', 0, -3, 2.5].map((listId) => steps.buildCreatedEntryTrigger({ listId: listId as number }));
  // The list of a create action must be a constant. The reference to the trigger is not followed,
  // although the trigger has list 3.
  const pointing = { type: steps.actionTypes.CREATE_ENTRY, inputs: { listId: triggerEntry } };
  for (const step of [one, pointing, ...badIds]) {
    expect(steps.getListIdFromStep({ step, context: { automation: { trigger, actions: [one, other] } } })).toBeNull();
  }
});

it.each([
  ['a fixed entry in upper case', archive(fixed(crypto.randomUUID().toUpperCase())), true],
  ['a list without an entry', archive(fixed(null)), false],
  ['a version 1 uuid', archive(fixed('2c5ea4c0-4067-11e9-8bad-9b1deb4d3b7d')), false],
  ['an empty comment', steps.buildCreatedEntryCommentAction({ entryIdentifiers: triggerEntry }), true],
  ['a new entry without values', steps.buildCreateEntryAction({ listId: 7, entryPrototype: x.buildEntryPrototypeExpression([]) }), false],
  ['a change without values', steps.buildUpdateEntryAction({ entryIdentifiers: triggerEntry }), false],
])('validates an action with %s', (_name, action, isValid) => {
  // The context has only the trigger, which is all that the rows referring to its entry need.
  expect(steps.isValidAction({ action, context: { automation: { trigger } } })).toBe(isValid);
});

it('removes empty filters from a trigger that requires a filter', () => {
  const [empty, filter] = [{ AND: { TERMS: [] } }, { AND: { TERMS: [{ elementId: 1 }] } }] as never[];
  const withTarget = steps.buildMatchedEntryTrigger({ listId: 3, fromFilter: empty, toFilter: filter });
  // Compares the keys because an empty filter has to leave no input at all, not one that is
  // undefined.
  expect(Object.keys(withTarget.inputs)).toEqual(['listId', 'toFilter']);
  expect(steps.isValidTrigger({ trigger: withTarget })).toBe(true);
  // The list is valid, but the only filter was empty and therefore dropped, so nothing is left to
  // match.
  expect(steps.isValidTrigger({ trigger: steps.buildMatchedEntryTrigger({ listId: 3, fromFilter: empty }) })).toBe(false);
});
