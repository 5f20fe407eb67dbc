import { afterEach, expect, test, vi } from 'vitest';
import 'virtual:tavrin:folder:/src/workspaces/gallery';
import type { ModuleName } from '../../framework/modules';
import { testInjector } from '../../framework/testing';
import type { GalleryTemplate } from '../../shared/records';

const listTemplate = { listToClone: { id: 7, name: 'Plan' } } as GalleryTemplate;
const workspaceTemplate = { workspaceToClone: { id: 8 } } as GalleryTemplate;
const hour = 3_600_000;

afterEach(() => vi.restoreAllMocks());

const sharedId = 50;

function start({ workspaceIds = [1], isGuest = false } = {}) {
  const stored = new Map<string, string>();
  const calls: string[] = [];
  const service = testInjector({
    modules: ['tavrin.templates' as ModuleName],
    provide: {
      $state: { go() {} },
      $translate: { instant: String },
      AuthenticationService: { isGuest: () => isGuest, whenInitialUserResourceSyncDone: Promise.resolve() },
      LocalStorageService: { getItem: stored.get.bind(stored), setItem: stored.set.bind(stored), removeItem: stored.delete.bind(stored) },
      ListModelService: {
        cloneListTemplate: async ({ workspaceAllId }: { workspaceAllId: number }) => calls.push(`copy into ${workspaceAllId}`),
      },
      WorkspaceModelService: {
        createWorkspaceForMe: async () => ({ id: 99 }),
        cloneAllListsOfWorkspaceToExistingWorkspace: async ({ targetWorkspaceAllId }: { targetWorkspaceAllId: number }) =>
          calls.push(`copy all into ${targetWorkspaceAllId}`),
      },
      TavrinUrlService: { runAfterCurrentStateTransition() {} },
      WorkspacesAndListsLiveCache: { getWorkspacesWithLists: async () => workspaceIds.map((id) => ({ id })) },
      tavrinLazyLoad: { makeDialog: () => async () => ({ open: () => calls.push('ask') && Promise.reject('cancelButtonClicked') }) },
      ToastService: { create: ({ message }: { message: string }) => calls.push(message) },
      TavrinStore: {
        currentUser: () => ({ hasPermissions: async ({ workspaceId }: { workspaceId: number }) => workspaceId !== sharedId }),
      },
    },
  }).get('TemplatesService');
  return { service, calls, stored };
}

test.each([
  ['no workspace', listTemplate, [], 0, ['copy into 99']],
  ['one workspace', listTemplate, [1], 24 * hour - 1, ['copy into 1']],
  ['a workspace of others, where the user cannot add lists', listTemplate, [sharedId], 0, ['copy into 99']],
  ['such a workspace and an own one', listTemplate, [sharedId, 1], 0, ['copy into 1']],
  ['several workspaces', listTemplate, [1, 2], 0, ['ask']],
  ['a workspace template', workspaceTemplate, [1], 0, ['ask']],
  ['a workspace template, and no workspace', workspaceTemplate, [], 0, ['copy all into 99']],
  ['a choice a day old', listTemplate, [1], 24 * hour, []],
])('a template chosen while signed out is used at most once: %s', async (_name, template, workspaceIds, age, expected) => {
  const { service, calls, stored } = start({ workspaceIds });
  vi.spyOn(Date, 'now').mockReturnValueOnce(0).mockReturnValue(age);
  service.addTemplateToLocalStorage(template);
  await Promise.all([service.createCachedTemplates(), service.createCachedTemplates()]);
  expect([calls, stored.size]).toEqual([expected, 0]);
});

test('the choice is kept while the user is a guest', async () => {
  const { service, calls, stored } = start({ isGuest: true });
  service.addTemplateToLocalStorage(listTemplate);
  await service.createCachedTemplates();
  expect([calls, stored.size]).toEqual([[], 1]);
});
