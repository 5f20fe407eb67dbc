import { noop } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { startAttempt } from '../../binding/failureToast';
import { hasRight } from '../../binding/followRight';
import { isCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { GalleryTemplate } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { describedError } from '../../shared/utils/errorOf';
import type { TemplateParameters, TemplatesService } from '../contracts';
import { openCopy } from '../creation/openCopy';

const storageKey = 'tavrin-template-chosen-while-logged-out';
const maxAgeOfChoice = 24 * 60 * 60 * 1000;

lazyModule('tavrin.templates').factory(
  'TemplatesService',
  inject(
    [
      '$injector',
      '$state',
      '$translate',
      'AuthenticationService',
      'ListModelService',
      'LocalStorageService',
      'tavrinLazyLoad',
      'TavrinStore',
      'WorkspaceModelService',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $injector,
      $state,
      $translate,
      AuthenticationService,
      ListModelService,
      storage,
      { makeDialog },
      TavrinStore,
      WorkspaceModelService,
      liveCache,
    ): TemplatesService => {
      function startCopy() {
        const tellFailure = startAttempt($injector, { action: 'use template' });
        return (textId: TextId) => tellFailure(describedError($translate.instant(textId)));
      }
      const goHome = (workspaceId?: number) => $state.go('index', { scrollDownToWorkspaceById: workspaceId });

      async function tellFailureOf(copying: Promise<void>) {
        const tellFailure = startCopy();
        try {
          await copying;
        } catch (error) {
          if (isCancel(error)) return;
          tellFailure(TavrinStore.isOnline() ? 'TEMPLATES.ERRORS.TEMPLATE_CREATION_FAILED' : 'TEMPLATES.ERRORS.NOT_SUPPORTED_OFFLINE');
        }
      }

      async function askForTarget({ template, userJustLoggedInOrRegistered = false }: TemplateParameters) {
        const kind = template.listToClone ? { isSingleCollectionTemplate: true } : { isWorkspaceTemplate: true };
        const parameters = { list: null, ...kind, template, displayTemplateTitle: userJustLoggedInOrRegistered };
        await (await makeDialog('tavrin.dialogs', 'CloneListDialog')(parameters)).open();
      }

      /** Invited users see workspaces of others, to which they cannot add lists. */
      async function findOpenWorkspaces() {
        // a new device has no rights before
        await AuthenticationService.whenInitialUserResourceSyncDone.then(undefined, noop);
        const workspaces = await liveCache.getWorkspacesWithLists();
        const mayAdd = await Promise.all(workspaces.map(({ id }) => hasRight(TavrinStore, { workspaceId: id }, 'createListsInWorkspace')));
        return workspaces.filter((_workspace, index) => mayAdd[index]);
      }

      const createFirstWorkspace = () => WorkspaceModelService.createWorkspaceForMe({ name: 'My Workspace' });

      async function copyListTemplate(parameters: TemplateParameters) {
        const list = parameters.template.listToClone!;
        const workspaces = parameters.currentWorkspace ? [parameters.currentWorkspace] : await findOpenWorkspaces();
        if (workspaces.length > 1) return askForTarget(parameters);
        goHome(workspaces[0]?.id);
        const workspace = workspaces[0] ?? (await createFirstWorkspace());
        return service.cloneListTemplate({ list, workspaceId: workspace.id });
      }

      async function copyWorkspaceTemplate(parameters: TemplateParameters) {
        const { template, currentWorkspace } = parameters;
        if (!currentWorkspace && (await findOpenWorkspaces()).length > 0) return askForTarget(parameters);
        goHome(currentWorkspace?.id);
        const workspace = currentWorkspace ?? (await createFirstWorkspace());
        await WorkspaceModelService.cloneAllListsOfWorkspaceToExistingWorkspace({
          sourceWorkspaceAllId: template.workspaceToClone!.id,
          targetWorkspaceAllId: workspace.id,
        });
      }

      const service: TemplatesService = {
        addTemplateToLocalStorage: (template) => storage.setItem(storageKey, JSON.stringify({ timestamp: Date.now(), template })),
        removeTemplateFromLocalStorage: () => storage.removeItem(storageKey),

        useTemplate: (parameters) =>
          (parameters.template.listToClone ? service.useListTemplate : service.cloneWorkspaceTemplate)(parameters),
        useListTemplate: (parameters) => tellFailureOf(copyListTemplate(parameters)),
        cloneWorkspaceTemplate: (parameters) => tellFailureOf(copyWorkspaceTemplate(parameters)),

        async cloneListTemplate({ list, workspaceId }) {
          const tellFailure = startCopy();
          const copy = await ListModelService.cloneListTemplate({
            listAllId: list.id,
            workspaceAllId: workspaceId,
            payload: { name: list.name, uuid: createUuid(), cloneEntries: true },
          }).catch(() => tellFailure('TEMPLATES.ERRORS.LIST_CLONING_FAILED'));
          if (copy) openCopy($injector, copy);
        },

        async createCachedTemplates() {
          const stored = storage.getItem(storageKey);
          if (!stored || AuthenticationService.isGuest()) return;
          // Remove it first. All open tabs are notified of the sign-in, but only one of them may create the copy.
          service.removeTemplateFromLocalStorage();
          const { timestamp, template }: { timestamp: number; template: GalleryTemplate } = JSON.parse(stored);
          if (Date.now() - timestamp < maxAgeOfChoice) await service.useTemplate({ template, userJustLoggedInOrRegistered: true });
        },
      };
      return service;
    },
  ),
);
