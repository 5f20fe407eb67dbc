import { tavrinSDKConstants } from '../../shared/sdkConstants';
import type { ActionDefinitions, ActionHandlers, ActionTools } from '../types';
import { type FamilyTools, makeActionRoutines, normalizeActionHandler } from './actionHandler';

/** A file of `table/` makes the actions of one family: see `table/tagsAndNotifications.ts`. */
const families = import.meta.glob(['./table/*.ts', '!./table/*.test.ts'], { eager: true, import: 'default' }) as Record<
  string,
  (tools: FamilyTools) => ActionDefinitions
>;

/** Every change that the client can ask the service for, by name. */
export function makeActionHandlers(tools: ActionTools): ActionHandlers {
  const handlers: ActionHandlers = {};
  const familyTools = { ...tools, ...makeActionRoutines(tools) };

  for (const make of Object.values(families)) {
    for (const [name, definition] of Object.entries(make(familyTools))) {
      if (!(name in tavrinSDKConstants.actions)) {
        console.warn('Action handler for non existent action found. Please add the action to constants.actions.', name, definition);
        continue;
      }
      handlers[name] = normalizeActionHandler(definition, tools.resourceHandlers[definition.resource]);
    }
  }
  return handlers;
}
