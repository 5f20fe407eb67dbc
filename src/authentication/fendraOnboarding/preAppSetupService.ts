/*
 * Decides whether a user has to set up a first list, and creates that list from the answers.
 * startPreAppSetup opens the dialogs only for an organization owner without lists; for others it
 * installs the app and returns the list to start with. The last dialog calls back into
 * createInitialList, which creates the workspace, then the list, then everything that depends on
 * the list's id. Failures up to the loading of the list's elements reject, while later ones are
 * only logged.
 */
import { maxBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, Workspace } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { guessFullnameFromEmail } from '../../shared/utils/names';
import type { ActionParams } from '../../shell/contracts';
import type { FendraPreAppSetupService, InitialList } from '../contracts';
import { makeTaskTags } from '../fendraDialogs/taskTags';
import { FendraPreAppSetupDialog } from './setupDialogs';

lazyModule('tavrin.fendra.onboarding').factory(
  'FendraPreAppSetupService',
  inject(
    ['$injector', '$translate', 'AuthenticationService', 'TavrinOrganizationService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
    ($injector, $translate, AuthenticationService, organizations, TavrinStore, cache): FendraPreAppSetupService => {
      // Undo must not remove parts of the first list.
      const dispatch = <Result>(action: ActionParams) =>
        TavrinStore.dispatch<Result>(action, { addToUndoStack: false, waitForServerResponse: true });
      // A copied template is the newest list, so the highest created_at wins; otherwise the first
      // list in the cache's order is taken. The promise is only tested for existence here, so
      // callers must have awaited it. Without lists the result is undefined.
      async function findFirstList() {
        const lists = (await cache.getWorkspacesWithLists()).flatMap((workspace) => workspace.lists);
        // others may have shared lists with the user before
        return AuthenticationService.whenChosenTemplateIsCopied ? maxBy(lists, 'created_at') : lists[0];
      }

      // The sync follows the installation so that the store also has what the installation
      // changed.
      async function installApp() {
        await dispatch(TavrinStore.currentUser().installApp({ appType: $injector.get('globals').appType }));
        await TavrinStore.syncAllUserResources();
      }

      async function ownsOrganization() {
        const organization = await organizations.getOrganizationOfCurrentUser();
        if (!organization) return false;
        // Rejects for a user without access.
        const access = await TavrinStore.access({ organizationId: organization.id })
          .load()
          .catch(() => undefined);
        return access?.roleId === 'organizationOwner';
      }

      // Takes the first element of type 'Categories' as the stage, its first category as to do and
      // its last as done. With categories A, B and C, the tags point to A and C. With fewer than
      // two, both tags would need the same category, so the list stays untagged.
      async function tagAsTaskList(listId: number, elements: ListElement[]) {
        const stage = elements.find((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Categories');
        const categories = stage?.elementData?.predefinedCategories ?? [];
        if (!stage || categories.length < 2) return;
        await TavrinStore.addResourceTags(makeTaskTags(listId, stage.id, categories[0], categories[categories.length - 1]));
      }

      async function createTasks(listId: number, elements: ListElement[], tasks: string[]) {
        // The cast relies on the setup, which marks one element as primary before the list is
        // created.
        const primary = elements.find(({ isPrimary }) => isPrimary) as ListElement;
        await dispatch(
          TavrinStore.entries({ listId }).create(tasks.map((text) => ({ ...toEntryValues(primary, { text }), sortOrder: 'highest' }))),
        );
      }

      // The invitation comes first because it returns the user whose uuid the list access needs.
      async function inviteMember(listId: number, email: string) {
        const organization = await organizations.getOrganizationOfCurrentUser();
        if (!organization) throw new Error('The user has no organization to invite into.');
        const name = guessFullnameFromEmail(email);
        const { user } = await organizations.inviteUserToOrganization({ organizationId: organization.id, email, name });
        await dispatch(TavrinStore.listAccesses({ listId }).create({ uuid: createUuid(), userUUID: user.uuid }));
      }

      return {
        async startPreAppSetup() {
          // Before that, the cache may lack a list that another user has shared.
          await AuthenticationService.whenInitialUserResourceSyncDone;
          // a template that was chosen before signing up is the first list
          await AuthenticationService.whenChosenTemplateIsCopied?.then(() => TavrinStore.syncAllUserResources());
          // The organization is only looked up when there is no list. The dialog path skips
          // installApp below, because createInitialList does it.
          if (!(await findFirstList()) && (await ownsOrganization())) return FendraPreAppSetupDialog($injector).open();
          await installApp();
          return findFirstList();
        },

        async createInitialList({ listTypeId, listPrototype, listElements, tasks, emails }: InitialList) {
          await installApp();
          const workspace = await dispatch<Workspace>(
            TavrinStore.workspaces().create({ name: $translate.instant('DEFAULT_WORKSPACE_NAME') }),
          );
          const list = await dispatch<List>(
            TavrinStore.workspace({ id: workspace.id }).createListWithElements({ list: listPrototype, elements: listElements }),
          );
          const elements = await TavrinStore.elements({ listId: list.id }).load();
          // These steps need the list and its elements but not each other, so they run together.
          // For other list types the first item is just false, which counts as fulfilled. The set
          // keeps an address entered twice from being invited twice.
          const results = await Promise.allSettled([
            listTypeId === 'tasks' && tagAsTaskList(list.id, elements),
            createTasks(list.id, elements, tasks),
            $injector.get('SubscriptionService').subscribeMeToList(list.id),
            ...[...new Set(emails)].map((email) => inviteMember(list.id, email)),
          ]);
          // The list is also useful without them, and the store and the organization service report their own failures.
          for (const result of results)
            if (result.status === 'rejected') console.error('Failed to initialize default project', result.reason);
          void $injector.get('TavrinOnboardingService').trackEvent({ name: 'pre-app-finished' });
          return list;
        },
      };
    },
  ),
);
