import { CODES } from '../../src/shared/records';
import { lists } from '../db/tables';
import { organizationIdOfList, stepFailure } from './places';
import { automations, isRunning, recordRun } from './store';

/**
 * Automations stay in their organization when their list goes to another one, because their steps may contain secrets. Logs a failed run,
 * so that whoever looks at them finds the reason, and stops them until somebody resets the errors. Call this after moving a list or a
 * workspace.
 */
export function stopAutomationsOfMoved(place: { listId: number } | { workspaceId: number }): void {
  const listIds = 'listId' in place ? [place.listId] : lists.where(place).map(({ id }) => id);
  for (const automation of automations.where({ watchedListId: listIds })) {
    if (!isRunning(automation) || automation.organizationId === organizationIdOfList(automation.watchedListId!)) continue;
    const { message, translation } = stepFailure('ERRORS.AUTOMATION_OTHER_ORGANIZATION');
    const error = { message, ...translation };
    recordRun(
      { ...automation, consecutiveErrorCount: CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT },
      { done: {}, failedAction: { uuid: automation.actions[0].uuid, error } },
    );
  }
}
