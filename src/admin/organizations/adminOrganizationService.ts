/*
 * Wraps the requests for organizations, users and workspaces. Operations that change something go
 * through `withToast`, which shows progress and result, while reads show no progress. Failures
 * reach the caller as rejections, and `getOrganizations`, `getOrganization` and `getUser` report
 * nothing themselves, so their callers have to.
 */
import { startAttempt } from '../../binding/failureToast';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser } from '../../shared/records';
import { path } from '../../shared/urls';
import { errorOf } from '../../shared/utils/errorOf';
import type { ToastFields } from '../../ui/contracts';
import type { AdminOrganizationService } from '../contracts';

const transferCompleted = { message: 'Transfer completed.', showOkayButton: true };

lazyModule('tavrin.admin').factory(
  'AdminOrganizationService',
  inject(['$injector', 'TavrinRest', 'TavrinRestInternal'], ($injector, TavrinRest, TavrinRestInternal): AdminOrganizationService => {
    const ToastService = $injector.get('ToastService');

    /** Shows a toast with a spinner, and then the result. */
    async function withToast<Response>(request: PromiseLike<Response>, progress: string, success: ToastFields, failureTitle: string) {
      // The request is already under way, since callers start it while passing the arguments; the
      // toast only accompanies it.
      const tellFailure = startAttempt($injector, { title: failureTitle });
      const toast = ToastService.create({ message: progress, showSpinner: true });
      try {
        const response = await request;
        toast.update({ type: 'success', showSpinner: false, ...success });
        // The timeout is set only now, since the duration of the request is unknown when the toast
        // is created.
        toast.setToastTimeout(1500);
        return response;
      } catch (error) {
        // The progress toast goes away because `tellFailure` reports the error separately. The
        // error is then thrown again, so that the caller does not continue as if the change had
        // succeeded.
        toast.dismiss();
        tellFailure(error);
        throw errorOf(error);
      }
    }

    return {
      // An empty email becomes undefined, the same as when the caller gives none.
      getOrganizations: ({ skip, email }) => TavrinRestInternal.get('admin/organizations', { skip, email: email || undefined }),
      getOrganization: (organizationId) => TavrinRestInternal.get(path`admin/organizations/${organizationId}`),
      updateOrganization: ({ organizationId, organization }) =>
        withToast(
          TavrinRestInternal.put(path`admin/organizations/${organizationId}`, organization),
          'Updating organization...',
          { message: 'Organization has been updated.' },
          'An error occurred when updating the organization.',
        ),
      // Resolves only with a user. A failed request is reported and thrown again, while an empty
      // answer shows its own toast and throws the bare NOT_FOUND code. The catch belongs to the
      // request alone, so a missing user is not reported twice.
      async getUserByEmail(email) {
        const tellFailure = startAttempt($injector, { title: 'Could not search for the user.' });
        const user = await TavrinRest.get<CurrentUser | null>('users/find-user-by-email', { email }).catch((error) => {
          tellFailure(error);
          throw error;
        });
        if (user) return user;
        ToastService.create({ type: 'error', message: `Could not find user with email "${email}".`, showOkayButton: true, timeout: 3000 });
        throw TavrinErrorCodes.NOT_FOUND;
      },
      // The contract allows null here, so unlike with `getUserByEmail` the caller must handle a
      // missing user.
      getUser: async (userId) => TavrinRest.get(path`users/${userId}`),
      async getWorkspacesForUser(userId) {
        const tellFailure = startAttempt($injector, { title: 'Could not get workspaces for user.' });
        try {
          // The `await` is needed: without it a rejection would leave the function without
          // reaching the catch block, and no failure would be shown.
          return await TavrinRest.get(path`users/${userId}/workspaces`);
        } catch (error) {
          tellFailure(error);
          throw error;
        }
      },
      transferWorkspaceToOrganization: ({ workspaceId, organizationId }) =>
        withToast(
          TavrinRest.put(path`workspaces/${workspaceId}/organizations/${organizationId}`, {}),
          'Transferring workspace to organization',
          transferCompleted,
          'Could not transfer workspace.',
        ),
      transferUserToOrganization: ({ organizationId, userId }) =>
        withToast(
          TavrinRestInternal.put(path`admin/transfer/organizations/${organizationId}/users/${userId}`, {}),
          'Transferring user to organization',
          transferCompleted,
          'Could not transfer user!',
        ),
      addUsersFromEmailDomain: ({ organizationId, domain }) =>
        withToast(
          TavrinRestInternal.put(path`admin/organizations/${organizationId}/add-from-email-domain`, { domain }),
          'Adding users to organization',
          { message: 'The users have been added successfully.' },
          'Could not add the users.',
        ),
    };
  }),
);
