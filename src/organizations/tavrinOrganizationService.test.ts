/*
 * Tests the organization service with replaced store, REST and authentication services. setUp
 * builds a new injector at each call and leaves every load of the organizations pending, so that a
 * test decides when, and in which order, the answers arrive or fail. Sign-in is simulated by
 * setting isAuthenticated$, and changes by emitting an event on the root scope. Timers are faked
 * because the service delays reloads that follow each other quickly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import '../binding/scopeObservables';
import { testInjector } from '../framework/testing';
import type { OrganizationGroup, Organizations } from '../shared/records';
import './tavrinOrganizationService';

/**
 * The first id becomes the user's own organization: answerOf(1, 2) names 1 as own and contains
 * both. Without ids there is no own organization and the array is empty.
 */
const answerOf = (...ids: number[]) =>
  ({ myOrganizationId: ids[0], organizations: ids.map((id) => ({ id, name: `No ${id}` })) }) as Organizations;

function setUp({ isMobileApp = false, oAuthSupported = false } = {}) {
  // Gets one entry per call of getOrganizations, in the order of the calls, so its length counts
  // the loads.
  const loads: { resolve: (answer: Organizations) => void; reject: (error: Error) => void }[] = [];
  const isAuthenticated$ = ObservableValue(false);
  const rest = { post: vi.fn(), put: vi.fn(), delete: vi.fn(), get: vi.fn() };
  const toast = vi.fn();
  // No permission is granted, which the test of the settings dialog relies on.
  const hasPermissions = vi.fn(async () => false);
  const makeDialog = vi.fn();
  const authenticateThirdParty = vi.fn();
  const location = { href: '' };
  const injector = testInjector({
    modules: ['tavgular', 'tavrin.organizations'],
    provide: {
      LocalStorageService: {},
      $translate: { instant: (id: string, values: object = {}) => `${id} ${JSON.stringify(values)}` },
      TavrinStore: {
        getOrganizations: () => new Promise((resolve, reject) => loads.push({ resolve, reject })),
        currentUser: () => ({ hasPermissions }),
      },
      TavrinRest: rest,
      AuthenticationService: { isAuthenticated$, isAuthenticated: isAuthenticated$.getValue, currentUser: { id: 1 } },
      WorkspacesAndListsLiveCache: { getWorkspace: async ({ id }: any) => ({ id, organizationId: id * 10 }) },
      ToastService: { ERROR: 'error', SUCCESS: 'success', create: toast },
      tavrinLazyLoad: { makeDialog },
      globals: { isMobileApp },
      $window: { location },
      TavrinMobileService: { authenticateThirdParty },
      TavrinDesktopService: { oAuthSupported: () => oAuthSupported, authenticateThirdParty },
    },
  });
  const service = injector.get('TavrinOrganizationService');
  // Object keys are strings, listed in ascending order when they are integers, hence the
  // conversion and the sorted expectations.
  const ids = () => Object.keys(service.organizationsById$.getValue()).map(Number);
  const changed = () => injector.get('$rootScope').$emit('tavrin-organization-changed');
  return {
    service,
    loads,
    isAuthenticated$,
    rest,
    toast,
    makeDialog,
    authenticateThirdParty,
    location,
    ids,
    changed,
  };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});
/** Settles pending promises without advancing the time. */
const settle = () => vi.advanceTimersByTimeAsync(0);

test('after another sign-in, the organizations of the previous user are removed and do not reappear', async () => {
  const { service, loads, isAuthenticated$, ids, changed } = setUp();
  isAuthenticated$.setValue(true);
  loads[0].resolve(answerOf(1, 2));
  await settle();
  expect([ids(), service.primaryOrganizationId$.getValue(), service.stateIsLoaded]).toEqual([[1, 2], 1, true]);

  // This starts a second load that stays unanswered during the sign-out. Advancing by a whole
  // second lets it begin even if it is held back after the first one.
  changed();
  await vi.advanceTimersByTimeAsync(1000);
  expect(loads).toHaveLength(2);
  isAuthenticated$.setValue(false);
  // The state is emptied at once on sign-out, without waiting for an answer.
  expect([ids(), service.organizationOfCurrentUser$.getValue()]).toEqual([[], null]);

  isAuthenticated$.setValue(true);
  const own = service.getOrganizationOfCurrentUser();
  // Signing in and asking for the organization together cause one load, not two.
  expect(loads).toHaveLength(3);
  // The late answer belongs to the session that has ended, so it must not fill the state of the
  // new one.
  loads[1].resolve(answerOf(1, 2));
  await settle();
  expect(ids()).toEqual([]);
  loads[2].resolve(answerOf(5));
  expect((await own)?.id).toBe(5);
  expect(ids()).toEqual([5]);
});

test('users get their organizations right after signing in, regardless of earlier requests as a visitor', async () => {
  const { service, loads, isAuthenticated$ } = setUp();
  const asVisitor = service.getOrganizationForWorkspace({ workspaceId: 1 });
  // The workspace is looked up asynchronously, so the visitor's load has to be given time to
  // start.
  await settle();
  isAuthenticated$.setValue(true);
  // Signing in starts its own load although the visitor's is still pending.
  expect(loads).toHaveLength(2);
  loads[0].resolve(answerOf());
  loads[1].resolve(answerOf(10));
  // The replaced cache places workspace 1 in organization 10. Only the second answer contains it,
  // so the earlier request must wait for that one and not settle for the visitor's empty answer.
  expect((await asVisitor)?.id).toBe(10);
  expect((await service.getOrganizationOfCurrentUser())?.id).toBe(10);
});

test('several quick changes cause one load immediately and one a second later', async () => {
  const { loads, isAuthenticated$, changed } = setUp();
  isAuthenticated$.setValue(true);
  // Moves well past the sign-in load, so that the next change is not held back by it.
  await vi.advanceTimersByTimeAsync(5000);
  changed();
  await vi.advanceTimersByTimeAsync(200);
  changed();
  changed();
  // One load comes from signing in and one from the first change. The two changes at 200 ms are
  // still waiting.
  expect(loads).toHaveLength(2);
  // 200 + 799 = 999 ms after the first change, which is one short of the full second.
  await vi.advanceTimersByTimeAsync(799);
  expect(loads).toHaveLength(2);
  // At exactly 1000 ms the two waiting changes are served by a single load.
  await vi.advanceTimersByTimeAsync(1);
  expect(loads).toHaveLength(3);
});

test('after a failed load there is no organization, and reading it does not retry', async () => {
  const { service, loads, isAuthenticated$ } = setUp();
  isAuthenticated$.setValue(true);
  const waiting = service.getOrganizationForWorkspace({ workspaceId: 1 });
  await settle();
  loads[0].reject(new Error('offline'));
  // The load error does not reach those who wait; they get null.
  expect(await waiting).toBeNull();
  expect(await service.getOrganizationOfCurrentUser()).toBeNull();
  // Still one load: the second read was answered from the failed state without a new request.
  expect([loads.length, service.stateIsLoaded]).toEqual([1, false]);
});

test('members: failures are shown and passed on; removing your own access reloads the organizations', async () => {
  const { service, loads, isAuthenticated$, rest, toast } = setUp();
  isAuthenticated$.setValue(true);
  // Without this pause, the reload expected at the end could be delayed instead of starting at
  // once.
  await vi.advanceTimersByTimeAsync(5000);

  const response = { data: { error: { description: 'Already a member.', message: 'For developers.' } } };
  rest.post.mockRejectedValueOnce(response);
  // toBe requires the very same response object, so callers can still inspect it. The toast takes
  // its description, not its message.
  await expect(service.addUserToOrganization({ organizationId: 1, userId: 2 })).rejects.toBe(response);
  expect(rest.post).toHaveBeenCalledWith('organizations/1/members', { userId: 2 }, undefined, { showsFailure: true });
  expect(toast).toHaveBeenCalledWith(expect.objectContaining({ type: 'error', message: 'Already a member.' }));

  rest.delete.mockResolvedValue({});
  await service.removeUserFromResourcesOfAllApps({ organizationId: 1, userId: 2 });
  // User 2 is not the signed-in user, whose id is 1, so the organizations stay as they are.
  expect(loads).toHaveLength(1);
  // Here userId is that of the signed-in user, who may lose an organization along with the access,
  // hence the immediate reload.
  await service.removeUserFromResourcesOfApp({ organizationId: 1, userId: 1, appType: 'fendra' });
  expect(rest.delete).toHaveBeenLastCalledWith('organizations/1/apps/fendra/users/1/accesses', undefined, undefined, {
    showsFailure: true,
  });
  expect(loads).toHaveLength(2);

  // An id of the wrong type throws synchronously instead of rejecting, so the call has to be
  // wrapped in a function.
  expect(() => service.installAppForUser({ organizationId: 1, userId: '2' as any, appType: 'fendra' })).toThrow();
  rest.get.mockRejectedValueOnce({ status: 500 });
  // Unlike the failure above, this one is not passed on as it came but as an error with a code.
  await expect(service.getSAMLUrlsForUser({ emailOrUsername: 'ada' })).rejects.toMatchObject({ code: 'S1' });
});

test('single sign-on starts in the page, or in a separate window in the apps, and never at a URL that would run a script', () => {
  const request = { samlUrl: 'https://id.example.org/sign-in' };
  const browser = setUp();
  browser.service.authenticateWithSAMLUrl(request);
  expect([browser.location.href, browser.authenticateThirdParty.mock.calls]).toEqual([request.samlUrl, []]);
  expect(() => browser.service.authenticateWithSAMLUrl({ samlUrl: 'javascript:alert(1)' })).toThrow('not safe');
  // Either flag alone is enough to leave the page where it is. The mobile and desktop services
  // share one mock, so the test does not tell which of them was called.
  for (const app of [setUp({ isMobileApp: true }), setUp({ oAuthSupported: true })]) {
    app.service.authenticateWithSAMLUrl(request);
    expect([app.location.href, app.authenticateThirdParty.mock.calls]).toEqual(['', [[{ url: request.samlUrl }]]]);
  }
});

test('only users who may manage an organization can see its settings', async () => {
  const { service, makeDialog } = setUp();
  // The refusal comes before makeDialog, so the dialog is not even requested.
  expect(await service.openOrganizationSettingsDialog({ organizationId: 1 })).toBeNull();
  expect(makeDialog).not.toHaveBeenCalled();
});

test('an edition can be installed unless the organization forbids it', () => {
  const { service } = setUp();
  const isInstallable = (settings: object | undefined) =>
    service.isAppInstallableForOrganization({ organization: { settings }, appType: 'fendra' });
  // Only an explicit false forbids the installation; missing settings or a missing entry allow it.
  expect([undefined, {}, { installableApps: { fendra: true } }, { installableApps: { fendra: false } }].map(isInstallable)).toEqual([
    true,
    true,
    true,
    false,
  ]);
  expect(service.isAppInstallableForOrganization({ organization: null, appType: 'fendra' })).toBe(false);
});

test('groups contain users directly and through other groups', () => {
  const { service } = setUp();
  const group = (id: number, userIds: number[], subgroupIds: number[]) => ({ id, userIds, subgroupIds }) as OrganizationGroup;
  // Group 1 contains group 2, which contains group 3. User 9 is directly in 1 and 3, user 7 only
  // in 3.
  const groups = [group(1, [9], [2]), group(2, [], [3]), group(3, [7, 9], [])];
  // The direct group comes first, followed by those that contain it, from the inside out.
  expect(service.resolveGroupMembershipsForUser({ userId: 7, groups })).toEqual([3, 2, 1]);
  // Both direct groups come first, then 2, which contains 3. Group 1 is reached again through 2
  // but not repeated.
  expect(service.resolveGroupMembershipsForUser({ userId: 9, groups })).toEqual([1, 3, 2]);
  // The group itself is not part of its own memberships.
  expect(service.resolveGroupMembershipsForGroup({ groupId: 3, groups })).toEqual([2, 1]);
  expect(service.resolveGroupMembershipsForGroup({ groupId: 1, groups })).toEqual([]);
  // Only direct entries are counted: user 7, who is in group 1 through its subgroups, is not
  // included. A group without subgroups gets the shorter text.
  expect(service.getGroupMembershipSummary(groups[0])).toBe('USER_AND_SUBGROUP_COUNT {"users":1,"subgroups":1}');
  expect(service.getGroupMembershipSummary(groups[2])).toBe('USER_COUNT {"users":2}');
});
