/*
 * Sends the requests for the automations of an organization and unwraps the answers. Paths grow
 * from the collection to one automation and its sub-resources. Most calls go through a wrapper
 * that reports a failure in a toast and then rejects, so callers needn't tell the user again but
 * must still handle the rejection.
 */
import { startAttempt } from '../../binding/failureToast';
import type { Injector } from '../../framework/injectables';
import { getListIdsOfAutomation } from '../../shared/automations/steps';
import type { Automation, AutomationRuns, Uuid } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { AutomationRequests } from '../contracts';

/**
 * The server wraps a single automation in an object, for reading as well as for creating and
 * updating.
 */
type One = { automation: Automation };

const pathOfAll = (organizationId: number) => `organizations/${organizationId}/automations`;
/**
 * Encodes the uuid so that it stays one segment of the path, whatever characters it has.
 */
const pathOfOne = (organizationId: number, uuid: Uuid) => `${pathOfAll(organizationId)}/${encodeURIComponent(uuid)}`;

export function makeRequests($injector: Injector): AutomationRequests {
  const $translate = $injector.get('$translate');
  const TavrinRest = $injector.get('TavrinRest');

  // Takes a request that has already been started by the caller. The attempt is registered before
  // the wait, and the function it returns reports the error.
  async function withErrorToast<Result>(titleId: TextId, request: PromiseLike<Result>): Promise<Result> {
    const tellFailure = startAttempt($injector, { title: $translate.instant(titleId) });
    try {
      // The `await` is needed: if the promise were returned directly, its rejection would bypass
      // the catch block and no toast would appear.
      return await request;
    } catch (error) {
      tellFailure(error);
      // Without this, callers would go on with undefined and fail when they read `automation` from
      // it.
      throw error;
    }
  }

  async function getAutomations({ organizationId }: { organizationId: number }) {
    const request = TavrinRest.get<{ automations: Automation[] }>(pathOfAll(organizationId));
    return (await withErrorToast('AUTOMATION_FAILED_TO_LOAD_AUTOMATIONS_TITLE', request)).automations;
  }

  const getRuns = (path: string, paging: { limit?: number; skip?: number }) =>
    withErrorToast('AUTOMATION_FAILED_TO_LOAD_AUTOMATION_ACTIVITIES_TITLE', TavrinRest.get<AutomationRuns>(path, paging));

  return {
    getAutomations,
    // Has no toast, so a failure reaches only the caller, who decides how to show it.
    getAutomation: async ({ organizationId, uuid }) => (await TavrinRest.get<One>(pathOfOne(organizationId, uuid))).automation,
    async createAutomation({ organizationId, automation }) {
      const request = TavrinRest.post<One>(pathOfAll(organizationId), automation);
      return (await withErrorToast('AUTOMATION_FAILED_TO_CREATE_AUTOMATIONS_TITLE', request)).automation;
    },
    async updateAutomation({ organizationId, automationUUID, updatedAutomation }) {
      const request = TavrinRest.put<One>(pathOfOne(organizationId, automationUUID), updatedAutomation);
      return (await withErrorToast('AUTOMATION_FAILED_TO_UPDATE_AUTOMATIONS_TITLE', request)).automation;
    },
    // Waits for the answer but resolves to null, so callers learn of success only by the promise
    // not rejecting.
    async deleteAutomation({ organizationId, automationUUID }) {
      await withErrorToast(
        'AUTOMATION_FAILED_TO_DEPRECATE_AUTOMATIONS_TITLE',
        TavrinRest.delete(pathOfOne(organizationId, automationUUID)),
      );
      return null;
    },
    async resetConsecutiveAutomationErrorCount({ organizationId, automationUUID }) {
      // The path says everything, so the body is empty.
      const request = TavrinRest.put(`${pathOfOne(organizationId, automationUUID)}/reset`, {});
      await withErrorToast('AUTOMATION_FAILED_TO_REACTIVATE_AUTOMATION_TITLE', request);
      return null;
    },
    // Everything except the two ids is passed on as paging, that is `limit` and `skip`.
    getAutomationActivities: ({ organizationId, automationUUID, ...paging }) =>
      getRuns(`${pathOfOne(organizationId, automationUUID)}/activities`, paging),
    getAutomationActivitiesForOrganization: ({ organizationId, ...paging }) => getRuns(`${pathOfAll(organizationId)}/activities`, paging),
    // Loads all automations of the organization and filters them here. One that involves lists 4
    // and 9 is returned for either of them. A failure shows the toast of `getAutomations`.
    getAutomationsForList: async ({ organizationId, listId }) =>
      (await getAutomations({ organizationId })).filter((automation) => getListIdsOfAutomation(automation).includes(listId)),
    // The context may lack this function, in which case there are no suggestions.
    getSuggestionsForList: async ({ listId }) =>
      $injector.get('appConfig').getInContext('getAutomationSuggestionsForList')?.({ listId }) ?? [],
  };
}
