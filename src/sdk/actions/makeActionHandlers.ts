/*
 * Builds the handlers by action name from the eagerly loaded families. Each family is built once
 * with the plain tools to obtain its definitions, and again for each save or look-up, with clients
 * that carry the key of that action. Both run the same `save`; with `isLookUp`, its write requests
 * become look-ups of the stored response.
 */
import { pick } from 'lodash-es';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import type { ActionDefinitions, ActionHandlers, ActionTools, IdempotentRequest } from '../types';
import { type FamilyTools, makeActionRoutines, normalizeActionHandler } from './actionHandler';
import { withIdempotencyKey } from './idempotency';

/** Each file of `table/` defines the actions for one subject. For an example, see `table/tagsAndNotifications.ts`. */
const families = import.meta.glob(['./table/*.ts', '!./table/*.test.ts'], { eager: true, import: 'default' }) as Record<
  string,
  (tools: FamilyTools) => ActionDefinitions
>;

/**
 * The routines are made from the tools passed in, so after `toolsFor` they also use the keyed
 * clients.
 */
const withRoutines = (tools: ActionTools): FamilyTools => ({ ...tools, ...makeActionRoutines(tools) });

/** Returns the handlers of all actions by name. */
export function makeActionHandlers(tools: ActionTools): ActionHandlers {
  const handlers: ActionHandlers = {};
  const toolsFor = (request: IdempotentRequest) =>
    withRoutines({
      ...tools,
      tavrinFetch: withIdempotencyKey(tools.tavrinFetch, request),
      tavrinFetchPreventSockets: withIdempotencyKey(tools.tavrinFetchPreventSockets, request),
    });

  for (const make of Object.values(families)) {
    for (const [name, definition] of Object.entries(make(withRoutines(tools)))) {
      if (!(name in tavrinSDKConstants.actions)) {
        console.warn('Action handler for non existent action found. Please add the action to constants.actions.', name, definition);
        continue;
      }
      // Builds the actions again with clients that send the action's key, so that no `save` can forget it.
      const saveWith =
        (isLookUp: boolean): typeof definition.save =>
        (data, identifiers, payload, updatePayload, action) => {
          // The uuid stays the same when an action is sent again, so the server can recognise the
          // repetition.
          const request = {
            ...pick(action, 'unchangedSince', 'isFollowed', 'undone', 'list', 'isPart', 'timestamp'),
            key: action.uuid,
            isLookUp,
          };
          // Variables inside `make` are new for each call, so a family cannot share state between
          // saves through them.
          return make(toolsFor(request))[name].save(data, identifiers, payload, updatePayload, action);
        };
      const keyed = { ...definition, save: saveWith(false), lookUpResponse: saveWith(true) };
      handlers[name] = normalizeActionHandler(keyed, tools.resourceHandlers[definition.resource]);
    }
  }
  return handlers;
}
