import { isEqual, mapValues, uniq } from 'lodash-es';
import { isValidExpression } from '../../src/shared/automations/expressions';
import { actionTypes, getListIdFromStep, getListIdsOfAutomation, hasValidSteps, triggerTypes } from '../../src/shared/automations/steps';
import { type ActivityType, type Automation, type AutomationInputs, CODES } from '../../src/shared/records';
import { may } from '../access/rights';
import { recordActivity } from '../activity/activities';
import { stopAutomationsOfMoved } from '../automations/movedLists';
import { organizationIdOfList } from '../automations/places';
import { runDueAutomations } from '../automations/runner';
import { automations, pageOfRuns, type StoredAutomation, toAutomation } from '../automations/store';
import { filterTree } from '../entries/queryParameters';
import { caller, isOAuthClient } from '../http/caller';
import { describedFailure, failure, found, type Refusal } from '../http/errors';
import { amount, boolean, type Check, fields, filledText, listOf, oneOf, optional, record, text, uuid } from '../http/parameters';
import { syncAutomations } from '../http/pushes';
import { route } from '../http/route';

const { activityTypes } = CODES;

/** Limited, since every run stores a copy of its automation. */
const MAXIMAL_SIZE = 200_000;

const invalid = (textId: Refusal) => describedFailure('API_VALIDATION_FAILED', textId);

const inputs: Check<AutomationInputs> = (value, name) =>
  mapValues(record(value, name), (input: unknown, key) => {
    if (input === null) return null;
    if (!isValidExpression(input)) throw failure('API_VALIDATION_FAILED', `"${key}" must be an expression.`);
    if (key.endsWith('Filter') && input.value != null) filterTree(input.value, key);
    return input;
  });

const trigger = fields({ type: oneOf(...Object.values(triggerTypes)), inputs });
const actions = listOf(fields({ uuid, type: oneOf(...Object.values(actionTypes)), inputs }), CODES.automation.MAX_ACTIONS_COUNT);
const details = { description: optional(text), active: optional(boolean) };
const paging = { skip: optional(amount), limit: optional(amount) };

/** Makes the user who saves the steps the owner. Otherwise one administrator could act with the rights of another. */
function adoptSteps(organizationId: number, steps: Pick<Automation, 'trigger' | 'actions'>) {
  const { holder, user } = caller();
  if (isOAuthClient()) throw failure('FORBIDDEN', 'The automation would outlast the consent.');
  if (!hasValidSteps(steps)) throw invalid('ERRORS.AUTOMATION_INCOMPLETE');
  if (uniq(steps.actions.map((action) => action.uuid)).length < steps.actions.length)
    throw failure('API_VALIDATION_FAILED', 'Two actions have the same uuid.');
  const mayUse = (listId: number) => organizationIdOfList(listId) === organizationId && may(holder, 'getListEntries', 'list', listId);
  if (!getListIdsOfAutomation(steps).every(mayUse)) throw invalid('ERRORS.AUTOMATION_LISTS');
  return { ownerId: found(user).id, watchedListId: getListIdFromStep({ step: steps.trigger }) };
}

function checkSize(automation: StoredAutomation): StoredAutomation {
  if (JSON.stringify(automation).length > MAXIMAL_SIZE) throw invalid('ERRORS.AUTOMATION_TOO_LONG');
  return automation;
}

const findAutomation = (organizationId: number, automationUUID: string) =>
  found(automations.first({ organizationId, uuid: automationUUID }));

const logChange = (type: ActivityType, automation: StoredAutomation, more = {}) =>
  recordActivity({ type, organizationId: automation.organizationId, changedData: { automation: toAutomation(automation), ...more } });

export const due = runDueAutomations;

export default [
  route('GET /api/v1/organizations/:organizationId/automations', 'organization: getOrganizationAutomations', {
    handle: ({ organization }) => ({ automations: automations.where({ organizationId: organization.id }).map(toAutomation) }),
  }),
  route('POST /api/v1/organizations/:organizationId/automations', 'organization: updateOrganizationAutomations', {
    body: { name: filledText, ...details, trigger, actions },
    handle({ organization: { id: organizationId }, body }) {
      const values = { description: '', active: true, ...body, organizationId, consecutiveErrorCount: 0 };
      const created = checkSize(automations.insert({ ...values, ...adoptSteps(organizationId, body) }));
      logChange(activityTypes.CREATED_AUTOMATION, created);
      syncAutomations(organizationId);
      return { automation: toAutomation(created) };
    },
  }),
  route('GET /api/v1/organizations/:organizationId/automations/activities', 'organization: getOrganizationAutomations', {
    query: paging,
    handle: ({ organization, query }) => pageOfRuns('organizationId', organization.id, query),
  }),

  route('GET /api/v1/organizations/:organizationId/automations/:automationUUID', 'organization: getOrganizationAutomations', {
    handle: ({ organization, params }) => ({ automation: toAutomation(findAutomation(organization.id, params.automationUUID)) }),
  }),
  route('PUT /api/v1/organizations/:organizationId/automations/:automationUUID', 'organization: updateOrganizationAutomations', {
    body: { name: optional(filledText), ...details, trigger: optional(trigger), actions: optional(actions) },
    handle({ organization, params, body }) {
      const before = findAutomation(organization.id, params.automationUUID);
      const ownership = body.trigger || body.actions ? adoptSteps(organization.id, { ...before, ...body }) : {};
      const after = checkSize(automations.update(before.id, { ...body, ...ownership }));
      const updatedAutomation = toAutomation(after);
      if (!isEqual({ ...toAutomation(before), active: after.active }, updatedAutomation)) {
        logChange(activityTypes.UPDATED_AUTOMATION, before, { updatedAutomation });
      }
      if (before.active !== after.active) logChange(activityTypes[after.active ? 'ACTIVATED_AUTOMATION' : 'DEACTIVATED_AUTOMATION'], after);
      if (!before.active && after.watchedListId) stopAutomationsOfMoved({ listId: after.watchedListId });
      syncAutomations(organization.id);
      return { automation: toAutomation(findAutomation(organization.id, params.automationUUID)) };
    },
  }),
  route('DELETE /api/v1/organizations/:organizationId/automations/:automationUUID', 'organization: updateOrganizationAutomations', {
    handle({ organization, params }) {
      const automation = findAutomation(organization.id, params.automationUUID);
      automations.remove(automation.id);
      logChange(activityTypes.DEPRECATED_AUTOMATION, automation);
      syncAutomations(organization.id);
    },
  }),
  route('PUT /api/v1/organizations/:organizationId/automations/:automationUUID/reset', 'organization: updateOrganizationAutomations', {
    handle({ organization, params }) {
      const { watchedListId } = automations.update(findAutomation(organization.id, params.automationUUID).id, { consecutiveErrorCount: 0 });
      if (watchedListId) stopAutomationsOfMoved({ listId: watchedListId });
      syncAutomations(organization.id);
    },
  }),
  route('GET /api/v1/organizations/:organizationId/automations/:automationUUID/activities', 'organization: getOrganizationAutomations', {
    query: paging,
    handle: ({ organization, params, query }) =>
      pageOfRuns('automationUUID', findAutomation(organization.id, params.automationUUID).uuid, query),
  }),
];
