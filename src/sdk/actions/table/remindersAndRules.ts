/*
 * Defines how board sorting, reminders and recurrence rules are validated and sent to the server.
 * Control runs from the payload validation, which also fills in defaults, to save, which builds
 * the URL and returns the record to be stored. Sorting and creating a reminder reshape the answer
 * first, because the server does not send a plain record there; the other actions pass it on as it
 * is.
 */
import { pick } from 'lodash-es';
import type { Reminder } from '../../../shared/records';
import type { ActionDefinitions } from '../../types';
import { action, type FamilyTools } from '../actionHandler';
import { entryNamesOf } from '../entryRoutines/entryNames';

const number = { type: 'number' } as const;
const optionalText = { type: ['string', 'undefined'] } as const;
/**
 * A value that is left out becomes null. The check in CREATE_REMINDER compares with null and
 * depends on this default, as undefined would slip through it.
 */
const textOrNull = { type: ['string', 'null'], default: null } as const;

/**
 * Actions on reminders, recurrence rules and the order of a board's columns. They are not optimistic, because only the server knows
 * their effects.
 */
export default ({ resourceHandlers, tavrinFetch }: FamilyTools) => {
  const { LIST } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const failedToSave = () => ({ translateId: 'REMINDERS.REMINDER_MODAL.SAVE_ERROR' });

  return {
    SORT_CATEGORIES: action({
      resource: 'CATEGORY_SORT_ORDER',
      publishType: 'CHANGED',
      // a column can have several ids; -1 moves it to the front
      payloadValidation: { beforeAnchorId: { type: ['array', 'number'] }, toSortId: { type: 'array' } },
      // The server answers with the bare column order, so the ids are added to make a full record:
      // [[2],[1],[]] for element 2 of list 1 becomes { sortedCategoryIds: [[2],[1],[]], listId: 1,
      // elementId: 2 }.
      async save(_data, { listId, elementId }, payload) {
        const url = buildUrl('lists/:listAllId/elements/:elementAllId/kanbanSort', { listAllId: listId, elementAllId: elementId });
        return { sortedCategoryIds: await tavrinFetch.put(url, payload), listId, elementId };
      },
      // The message calls the entries what their list calls them, for example Tasks. It is built
      // from the held state when the error occurs, and it still works if the list is not held.
      getErrorMessage: (data, { listId }) => ({
        translateId: 'LIST_ENTRIES.ERRORS.REORDER_FAILED',
        translateValues: pick(entryNamesOf(LIST.get(data, { id: listId })), 'entryNamePlural'),
      }),
    }),

    CREATE_REMINDER: action({
      resource: 'REMINDER',
      publishType: 'ADDED',
      payloadValidation: {
        listId: number,
        entryId: number,
        elementId: { type: ['number', 'null'], default: null },
        alarmDate: textOrNull,
        offset: textOrNull,
      },
      async save(_data, { uuid }, payload) {
        // A reminder needs a point in time, either its own date or an element to take one from.
        // Throwing here keeps the request from being sent.
        if (payload.elementId === null && payload.alarmDate === null) {
          throw new Error('Reminder payload needs either an elementId or alarmDate.');
        }
        // The endpoint takes and returns arrays, so the single reminder is wrapped and then picked
        // out again by the uuid that the caller chose. If the answer does not contain it, the
        // result is undefined.
        const reminders = await tavrinFetch.post<Reminder[]>('users/me/reminders', { reminders: [{ uuid, ...payload }] });
        return reminders.find((reminder) => reminder.uuid === uuid);
      },
      getErrorMessage: failedToSave,
    }),

    UPDATE_REMINDER: action({
      resource: 'REMINDER',
      publishType: 'CHANGED',
      payloadValidation: {
        reminder: { type: ['object', 'undefined'] },
        timeToPostpone: optionalText,
        buildAlarmDates: { type: ['boolean', 'undefined'] },
        alarmDate: optionalText,
      },
      // The leading slash makes no difference to the request, which goes to reminders/r for uuid
      // r.
      save: (_data, { uuid }, payload) => tavrinFetch.put(buildUrl('/reminders/:uuid', { uuid }), payload),
      getErrorMessage: failedToSave,
    }),

    DEPRECATE_REMINDER: action({
      resource: 'REMINDER',
      publishType: 'REMOVED',
      save: (_data, { uuid }) => tavrinFetch.delete(buildUrl('/reminders/:uuid', { uuid })),
      getErrorMessage: () => ({ translateId: 'REMINDERS.REMINDER_MODAL.DELETE_ERROR' }),
    }),

    CREATE_RECURRENCE_RULE: action({
      resource: 'RECURRENCE_RULE',
      publishType: 'ADDED',
      identifierValidation: { listId: number },
      payloadValidation: { elementId: number, entryId: number, rule: { type: 'object' } },
      // The three ids go into the path and the rule alone forms the body, so { interval: 1 } is
      // sent without a wrapper.
      save: (_data, { listId }, { elementId, entryId, rule }) =>
        tavrinFetch.post(
          buildUrl('/lists/:listId/elements/:elementId/entries/:entryId/recurrence/rules', { listId, elementId, entryId }),
          rule,
        ),
    }),

    DEPRECATE_RECURRENCE_RULE: action({
      resource: 'RECURRENCE_RULE',
      publishType: 'REMOVED',
      // Unlike the deletion of a reminder, this one has a body: the payload, such as {
      // deprecateEntries: true }, travels with the request.
      save: (_data, { listId, id }, payload) =>
        tavrinFetch.delete(buildUrl('/lists/:listId/recurrence/rules/:ruleId', { listId, ruleId: id }), payload),
    }),
  } satisfies ActionDefinitions;
};
