import { map, pick } from 'lodash-es';
import { didAutomationExceededConsecutiveErrorCount } from '../../src/shared/automations/steps';
import { type Automation, type AutomationRuns, type ChangedData, CODES, type Json, type Uuid } from '../../src/shared/records';
import { isActive, may, ownerOfOrganization } from '../access/rights';
import { activities, addActivity } from '../activity/activities';
import { toActivity } from '../activity/activityResponses';
import { sendMail } from '../activity/mails';
import { editionsOf, settingsOf } from '../activity/notifications';
import { toUser } from '../auth/people';
import { table } from '../db/database';
import { lists, users } from '../db/tables';
import { attempt, caller, seenBy } from '../http/caller';
import type { Refusal } from '../http/errors';
import { syncAutomations } from '../http/pushes';
import { translate } from '../http/translate';

const { activityTypes, activityCreatedIn } = CODES;

export interface StoredAutomation extends Automation {
  id: number;
  /** The trigger's list. Not named `listId`: the automation outlives it and can be pointed at another one. */
  watchedListId: number | null;
  /** The automation runs with this user's rights. */
  ownerId: number;
}

export const automations = table<StoredAutomation>('automations', { columns: ['uuid', 'organizationId', 'watchedListId'] });

export const toAutomation = (stored: StoredAutomation): Automation =>
  pick(stored, 'uuid', 'organizationId', 'name', 'description', 'active', 'trigger', 'actions', 'consecutiveErrorCount');

export const isRunning = (automation: StoredAutomation) => automation.active && !didAutomationExceededConsecutiveErrorCount(automation);

const watching = new Map<number, number[]>();
let watchingFor = 0;

/** Returns the ids of the automations that watch a list. They are read only once while many entries are written. */
export function findWatching(listId: number): number[] {
  if (watchingFor !== automations.version()) watching.clear();
  watchingFor = automations.version();
  const read = () => automations.where({ watchedListId: listId }).filter(isRunning);
  if (!watching.has(listId)) watching.set(listId, map(read(), 'id'));
  return watching.get(listId)!;
}

export interface Outcome {
  /** The completed actions, by their uuids. */
  done: Record<Uuid, Json>;
  failedAction?: ChangedData['failedAction'];
}

/** Whether the user whose rights the automation has can no longer mend it: they have no account, or no longer manage the automations there. */
const isAbandoned = ({ ownerId, organizationId }: StoredAutomation): boolean =>
  !isActive(ownerId) || !may({ userId: ownerId }, 'updateOrganizationAutomations', 'organization', organizationId);

/** The reasons for which every run of an abandoned automation fails, until somebody takes it over. */
const lostRights: readonly unknown[] = [
  'ERRORS.AUTOMATION_OWNER_GONE',
  'ERRORS.AUTOMATION_OWNER_DEACTIVATED',
  'ERRORS.AUTOMATION_RIGHTS_MISSING',
] satisfies Refusal[];

/**
 * Tells the user whose rights the automation has why it has stopped, or the owner of the organization if it is abandoned. Single failures only
 * show among its runs.
 */
function mailStop(automation: StoredAutomation, { error }: NonNullable<Outcome['failedAction']>): void {
  const { name, ownerId, organizationId, watchedListId } = automation;
  const receiver = isAbandoned(automation) ? ownerOfOrganization(organizationId) : users.get(ownerId);
  const list = lists.get(watchedListId);
  const isWanted = receiver && settingsOf(receiver, 'fendra').notificationSettings?.general?.email;
  const address = isWanted && toUser(receiver).email;
  // who moves the list to another organization has been told before
  if (!address || caller().user?.id === receiver.id) return;
  seenBy(receiver, () => {
    const reason = error.descriptionId ? translate(error.descriptionId as Refusal, error.descriptionValues) : error.message;
    const subject = translate('MAILS.AUTOMATION_STOPPED', { name });
    const text = [subject, reason, translate('AUTOMATION_STOPPED_MESSAGE')].join('\n\n');
    const { appType } = editionsOf(list?.resourceTags ?? []);
    const mayOpen = list && may({ userId: receiver.id }, 'getList', 'list', list.id);
    // opens the settings of the receiver's own organization
    const settings = receiver.organizationId === organizationId ? '/organization' : undefined;
    sendMail(address, subject, text, mayOpen ? `/c/${list.shortId}` : settings, { appType });
  });
}

/**
 * Logs a run with a copy of the automation as it was, and counts failures in a row. A text that is too long does not count: it comes from an
 * entry, and the automation works for the others.
 */
export function recordRun(automation: StoredAutomation, { done, failedAction }: Outcome): void {
  addActivity({
    type: activityTypes.AUTOMATION_RUN,
    created_in: activityCreatedIn.ORGANIZATION,
    organizationId: automation.organizationId,
    userId: null,
    automationUUID: automation.uuid,
    automationName: automation.name,
    changedData: { automation: toAutomation(automation), context: { actions: done }, ...(failedAction && { failedAction }) },
  });
  if (failedAction?.error.descriptionId === ('ERRORS.AUTOMATION_TEXT_TOO_LONG' satisfies Refusal)) return;
  const isFinal = lostRights.includes(failedAction?.error.descriptionId) && isAbandoned(automation);
  const formerCount = isFinal ? CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT : automation.consecutiveErrorCount;
  const consecutiveErrorCount = failedAction ? formerCount + 1 : 0;
  if (consecutiveErrorCount === automation.consecutiveErrorCount) return;
  const changed = automations.update(automation.id, { consecutiveErrorCount });
  syncAutomations(automation.organizationId);
  if (failedAction && isRunning(automation) && !isRunning(changed))
    attempt(`The mail about automation ${automation.id}`, () => mailStop(changed, failedAction));
}

/** Runs of an organization or of one automation, newest first. */
export function pageOfRuns(column: 'organizationId' | 'automationUUID', value: number | Uuid, { skip = 0, limit = 50 }): AutomationRuns {
  const size = Math.min(Math.max(limit, 0), 100);
  const condition = `"${column}" = ? AND "type" = ? ORDER BY id DESC LIMIT ? OFFSET ?`;
  const runs = activities.select(condition, value, activityTypes.AUTOMATION_RUN, size + 1, Math.max(skip, 0));
  return { activities: runs.slice(0, size).map(toActivity), thereAreMoreResults: runs.length > size };
}
