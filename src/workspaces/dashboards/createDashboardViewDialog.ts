/*
 * Registers a form dialog that asks for a name, stores a new dashboard view and hands that view to
 * the caller. The name travels through an observable exposed to the template, and the close
 * handler decides whether the dialog is cancelled, kept waiting or resolved.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { viewTypes } from '../../shared/constants/views';
import type { View } from '../../shared/records';

/** Adds a dashboard to a workspace. */
lazyModule('tavrin.corvano.dialogs').factory(
  'CorvanoCreateDashboardViewDialog',
  inject(
    ['$translate', 'TavrinStore', 'TavrinUiDialogService'],
    ($translate, TavrinStore, TavrinUiDialogService) =>
      ({ workspace }) =>
        TavrinUiDialogService.createDialog<{ view: View }>({
          title: $translate.instant('CREATE_WORKSPACE_DIALOG.CREATE_WORKSPACE', { workspaceType: 'dashboard' }),
          isForm: true,
          templateUrl: '/lazy-modules/tavrin.corvano.dialogs/create-dashboard-view-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const name$ = ObservableValue<string>('');
            expose($scope, { name$ });

            // Cancelling rejects without looking at the name. A name of only spaces is empty after
            // trimming, so the handler settles nothing and the user can still enter one.
            $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              const name = name$.getValue().trim();
              if (!name) return undefined;
              const model = TavrinStore.workspaceView({ workspaceId: workspace.id, uuid: createUuid() });
              // without sources, it would count the lists of all workspaces of the organization
              const settings = { sourceFilter: { mode: 'allowList', workspaceIds: [workspace.id], organizationIds: [], listIds: [] } };
              // The store's answer is awaited first, so the caller receives the view as
              // dispatched, and a failed dispatch never reaches `resolve`.
              return resolve({ view: await TavrinStore.dispatch<View>(model.create({ name, type: viewTypes.USER_WIDGETS, settings })) });
            });
          }),
        }),
  ),
);
