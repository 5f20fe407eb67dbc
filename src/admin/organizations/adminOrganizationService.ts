import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser } from '../../shared/records';
import { path } from '../../shared/urls';
import { describeError, errorOf } from '../../shared/utils/errorOf';
import type { ToastFields } from '../../ui/contracts';
import type { AdminOrganizationService } from '../contracts';
import { showError } from '../parts';

const transferCompleted = { message: 'Transfer completed.', showOkayButton: true };

lazyModule('tavrin.admin').factory(
  'AdminOrganizationService',
  inject(['TavrinRest', 'TavrinRestInternal', 'ToastService'], (TavrinRest, TavrinRestInternal, ToastService): AdminOrganizationService => {
    /** Shows a single toast that starts as a spinner and is then updated with the result. */
    async function withToast<Response>(
      request: PromiseLike<Response>,
      progress: string,
      success: ToastFields,
      failure: (error: unknown) => ToastFields,
    ) {
      const toast = ToastService.create({ message: progress, showSpinner: true });
      try {
        const response = await request;
        toast.update({ type: 'success', showSpinner: false, ...success });
        toast.setToastTimeout(1500);
        return response;
      } catch (error) {
        toast.update({ type: 'error', showSpinner: false, showOkayButton: true, ...failure(error) });
        throw errorOf(error);
      }
    }

    return {
      getOrganizations: ({ skip, email }) => TavrinRestInternal.get('admin/organizations', { skip, email: email || undefined }),
      getOrganization: (organizationId) => TavrinRestInternal.get(path`admin/organizations/${organizationId}`),
      updateOrganization: ({ organizationId, organization }) =>
        withToast(
          TavrinRestInternal.put(path`admin/organizations/${organizationId}`, organization),
          'Updating organization...',
          { message: 'Organization has been updated.' },
          () => ({ message: 'An error occurred when updating the organization.' }),
        ),
      async getUserByEmail(email) {
        const user = await TavrinRest.get<CurrentUser | null>('users/find-user-by-email', { email }).catch((error) => {
          showError(ToastService, { title: 'Could not search for the user.', message: describeError(error) });
          throw error;
        });
        if (user) return user;
        showError(ToastService, { message: `Could not find user with email "${email}".`, timeout: 3000 });
        throw TavrinErrorCodes.NOT_FOUND;
      },
      getUser: async (userId) => TavrinRest.get(path`users/${userId}`),
      async getWorkspacesForUser(userId) {
        try {
          return await TavrinRest.get(path`users/${userId}/workspaces`);
        } catch (error) {
          showError(ToastService, { message: 'Could not get workspaces for user.' });
          throw error;
        }
      },
      transferWorkspaceToOrganization: ({ workspaceId, organizationId }) =>
        withToast(
          TavrinRest.put(path`workspaces/${workspaceId}/organizations/${organizationId}`, {}),
          'Transferring workspace to organization',
          transferCompleted,
          () => ({ message: 'Could not transfer workspace.' }),
        ),
      transferUserToOrganization: ({ organizationId, userId }) =>
        withToast(
          TavrinRestInternal.put(path`admin/transfer/organizations/${organizationId}/users/${userId}`, {}),
          'Transferring user to organization',
          transferCompleted,
          (error) => ({ title: 'Could not transfer user!', message: describeError(error) ?? TavrinErrorCodes.UNKNOWN_ERROR.description }),
        ),
      addUsersFromEmailDomain: ({ organizationId, domain }) =>
        withToast(
          TavrinRestInternal.put(path`admin/organizations/${organizationId}/add-from-email-domain`, { domain }),
          'Adding users to organization',
          { message: 'The users have been added successfully.' },
          (error) => ({ message: errorOf(error)?.message ?? TavrinErrorCodes.UNKNOWN_ERROR.description }),
        ),
    };
  }),
);
