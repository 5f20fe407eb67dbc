/*
 * Checks the synchronous availability queries on a started SDK, first with the data that `fill`
 * writes for list 7 and then with a deactivated record for list 8. The expectations show that list
 * 7 is held with its comments only, so asking for system messages or for everything fails.
 */
import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { activityTypes } from '../../../shared/constants/activities';
import { fill, useStore } from './testing';

const { started } = useStore();

it('returns which lists and which of their activities are available offline', async () => {
  const sdk = await started();
  await fill(sdk);
  const { db } = sdk;
  const { COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;
  expect(db.areListActivitiesAvailableOffline({ listId: 7, activitiesFilter: COMMENTS })).toBe(true);
  expect(db.areListActivitiesAvailableOffline({ listId: 7, activitiesFilter: SYSTEM_MESSAGES })).toBe(false);
  expect(db.areAllListActivitiesAvailableOffline({ listId: 7 })).toBe(false);
  // The value 1.5 is a number but not an integer, so validation throws and names the parameter.
  expect(() => db.isListAvailableOffline({ listId: 1.5 })).toThrow('listId');

  await db.update('LIST_SYNCHRONIZATION', { listId: 8 }, { listId: 8, deactivated_at: '2024-01-01' }, { forcePersist: true });
  expect(Object.keys(db.getActiveListSynchronizations())).toEqual(['7']);
  expect(Object.keys(db.getDeactivatedListSynchronizations())).toEqual(['8']);
  // The record of list 8 exists, but this getter hides deactivated ones.
  expect(db.getListSynchronization({ listId: 8 })).toBeUndefined();
});
