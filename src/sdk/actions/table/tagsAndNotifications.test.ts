/*
 * Tests three kinds of a user's own data: tags on entries, the tags themselves and new
 * notifications. Each test runs an action through tryAction and looks at the stages it returns:
 * shown is the state before the server's answer, merged the state after it, and requests what was
 * sent. Where a change can be predicted, the two states are compared separately, since the answer
 * may correct what was shown. Actions that cannot be predicted have isPossible false and are
 * judged by the merged state.
 */
import { describe, expect, it } from 'vitest';
import { tryAction } from '../testing';

/**
 * An assignment as it is shown early, without id or uuid. The stored variant below adds both, as
 * for a record the server already knows.
 */
const assignment = (listEntryId: number, tagIds: number[], further = {}) => ({ listId: 1, listEntryId, tagIds, userId: 7, ...further });
const stored = (listEntryId: number, tagIds: number[]) => assignment(listEntryId, tagIds, { id: listEntryId, uuid: `uuid-${listEntryId}` });
const payload = { listId: 1, listEntryId: 5, tagId: 3 };
const currentUser = { id: 7 } as any;
const url = 'users/me/lists/1/entries/5/tags/3';

describe('tags on entries', () => {
  it.each([
    ['ASSIGN_USER_TAG', [], [assignment(5, [3])]],
    ['ASSIGN_USER_TAG', [stored(5, [2, 3])], [stored(5, [2, 3])]],
    ['ASSIGN_USER_TAG', [stored(4, [3]), stored(5, [9])], [stored(4, [3]), stored(5, [9, 3])]],
    ['REMOVE_USER_TAG', [stored(5, [3])], [stored(5, [])]],
    ['REMOVE_USER_TAG', [stored(4, [3])], [stored(4, [3])]],
  ] as const)('%s is shown immediately: %j', async (name, userTagAssignments, expected) => {
    // The table is declared as const, so its arrays are readonly; the spread makes a mutable copy
    // that fits the state's type.
    const { shown, response, requests } = await tryAction(name, {
      payload,
      before: { currentUser, userTagAssignments: [...userTagAssignments] },
      response: stored(5, [3]),
    });
    // The cases cover a first tag on an entry, a tag that is already there and must not appear
    // twice, and a tag added to [9], giving [9, 3]. Removing the last tag keeps the assignment
    // with an empty list, and removing from an entry that has none leaves entry 4 alone.
    expect(shown.userTagAssignments).toEqual(expected);
    // This response is the whole list of assignments, not the single record given above as the
    // server's answer.
    expect(response).toEqual(expected);
    expect(requests).toEqual([{ method: name === 'ASSIGN_USER_TAG' ? 'post' : 'delete', url, isSilent: false }]);
  });

  it('is sent but not shown if the user is unknown', async () => {
    // Without a current user there is no userId for the new assignment, so nothing is shown, but
    // the request still goes out.
    const { shown, requests } = await tryAction('ASSIGN_USER_TAG', { payload, response: stored(5, [3]) });
    expect([shown.userTagAssignments, requests.length]).toEqual([[], 1]);
  });

  it('the response replaces the tags of the same entries', async () => {
    const before = { currentUser, userTagAssignments: [stored(4, [1]), stored(5, [1])] };
    const one = await tryAction('ASSIGN_USER_TAG', { payload, before, response: stored(5, [1, 3]) });
    // The answer for entry 5 replaces its old assignment instead of joining it, and moves to the
    // front, ahead of the untouched entry 4.
    expect(one.merged.userTagAssignments).toEqual([stored(5, [1, 3]), stored(4, [1])]);
    // The event carries the complete merged list, not just the changed assignment.
    expect(one.mergeEvents).toMatchObject([{ resource: 'USER_TAG_ASSIGNMENTS', userTagAssignments: one.merged.userTagAssignments }]);

    // Removing the tags of a whole list is not shown early. The answer holds an assignment for
    // each of the two entries, now with empty tagIds.
    const all = await tryAction('REMOVE_ALL_USER_TAGS_FROM_LIST', {
      payload: { listId: 1 },
      before,
      response: [stored(4, []), stored(5, [])],
    });
    expect([all.isPossible, all.requests[0].url]).toEqual([false, 'users/me/lists/1/tags/']);
    expect(all.merged.userTagAssignments).toEqual([stored(4, []), stored(5, [])]);
  });
});

describe('the user’s tags', () => {
  const tag = (id: number, sortOrder: number) => ({ id, uuid: `tag-${id}`, name: `Tag ${id}`, sortOrder }) as any;

  it('adds a new tag at its place and returns it', async () => {
    // The answer has sortOrder 0, lower than the held 1 and 2, so the new tag has to come first
    // and the ids read 3, 1, 2. Appending it would fail the test.
    const { saved, merged, mergeEvents } = await tryAction('CREATE_USER_TAG', {
      payload: { name: 'Tag 3', colorHex: '#fff' },
      before: { userTags: [tag(1, 1), tag(2, 2)] },
      response: tag(3, 0),
    });
    // The caller gets the new tag itself, while the event below carries the whole list.
    expect(saved).toEqual(tag(3, 0));
    expect(merged.userTags.map(({ id }) => id)).toEqual([3, 1, 2]);
    expect(mergeEvents).toEqual([{ resource: 'USER_TAGS', identifiers: {}, userTags: merged.userTags }]);
    // It is enough that the error text contains the word name, the field at fault.
    await expect(tryAction('CREATE_USER_TAG', { payload: { name: '', colorHex: '#fff' } })).rejects.toThrow('name');
  });

  it('replaces all tags', async () => {
    const tags = [tag(2, 1), tag(1, 2)];
    // The payload is the array of tags, but the request body wraps it as { tags }.
    const { requests, merged } = await tryAction('UPDATE_USER_TAGS', { payload: tags, response: tags });
    expect(requests[0]).toMatchObject({ method: 'put', url: 'users/me/tags', body: { tags } });
    expect(merged.userTags).toEqual(tags);
  });
});

describe('new notifications', () => {
  const notification = (id: number, listId: number) => ({ id, uuid: `n-${id}`, listId, isNew: true }) as any;
  // Notifications 1 and 2 belong to list 1 and notification 3 to list 2, so a filter on list 1
  // must leave 3.
  const before = { minimalNewNotifications: [notification(1, 1), notification(2, 1), notification(3, 2)] };
  const idsOf = (notifications: any[]) => notifications.map(({ id }) => id);

  it.each([
    [{ notificationId: 1 }, [2, 3]],
    [{ listId: 1 }, [3]],
    [{}, []],
  ])('read: %j', async (where, remaining) => {
    // The answer contains the notifications just read and, in addition, number 3. With
    // notificationId 1 it holds 1 and 3, so 2 and 3 are shown at first and only 2 is left after
    // merging.
    const { shown, merged, requests } = await tryAction('MARK_NOTIFICATIONS_AS_READ', {
      payload: { where },
      before,
      response: before.minimalNewNotifications.filter(({ id }) => id === 3 || !(remaining as number[]).includes(id)),
    });
    expect(idsOf(shown.minimalNewNotifications)).toEqual(remaining);
    // Number 3 is gone in every case, because the server reported it as read too, even where the
    // filter did not cover it.
    expect(idsOf(merged.minimalNewNotifications)).toEqual(remaining.filter((id) => id !== 3));
    expect(requests[0].body).toEqual({ where, update: { isNew: false, isRead: true } });
  });

  it('new again: immediately if the notifications are loaded, otherwise with the response', async () => {
    const renewed = [notification(3, 2), notification(4, 2)];
    // The payload brings the notifications along, so they can be shown at once. Number 3 is
    // already held and must not appear twice; number 4 is added.
    const known = await tryAction('MARK_NOTIFICATIONS_AS_NEW', {
      payload: { where: { listId: 2 }, minimalNewNotifications: renewed },
      before,
      response: renewed,
    });
    expect(idsOf(known.shown.minimalNewNotifications)).toEqual([1, 2, 3, 4]);

    // With just a filter the client cannot know number 4, so the change waits and the answer
    // supplies it. Both routes end in the same list.
    const unknown = await tryAction('MARK_NOTIFICATIONS_AS_NEW', { payload: { where: { listId: 2 } }, before, response: renewed });
    expect([unknown.isPossible, idsOf(unknown.merged.minimalNewNotifications)]).toEqual([false, [1, 2, 3, 4]]);
  });

  it('marks all as read if the response does not contain the changed ones', async () => {
    const { requests, merged } = await tryAction('MARK_NOTIFICATIONS_AS_READ', {
      payload: { where: { listId: 1 } },
      before,
      // Answers by method: the put returns nothing useful, and the get that follows returns a
      // fresh list.
      response: ({ method }: any) => (method === 'get' ? [notification(9, 9)] : undefined),
    });
    // The order matters: the list is fetched after the update, so that it reflects the
    // notifications already marked as read.
    expect(requests.map((request) => `${request.method} ${request.url}`)).toEqual([
      'put users/me/notifications',
      'get users/me/new-notifications-in-minimal-format',
    ]);
    // The fetched list replaces the held one entirely, so even number 3 of the other list is gone.
    expect(idsOf(merged.minimalNewNotifications)).toEqual([9]);
  });
});
