/*
 * Registers two dialogs for what visitors of a published list get: one to choose the public role,
 * the other to make hidden views public. The role dialog only returns a choice to its caller,
 * while the views dialog changes and saves a view directly.
 */
import { sortBy } from 'lodash-es';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { roles } from '../../shared/roles';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';

/** The roles that can be given to everybody in a list. */
const publicRoles = sortBy([roles.listUser, roles.writeOnlyListUser, roles.readOnlyListUser], 'sortOrder');

// The role that the list has now is preselected. Nothing is preselected if the list has no public
// access or has a role outside publicRoles.
lazyModule('tavrin.dialogs')
  .factory(
    'SelectPublicRoleDialog',
    inject(
      ['$translate', 'TavrinUiSelectDialog'],
      ($translate, TavrinUiSelectDialog) =>
        ({ list }) =>
          TavrinUiSelectDialog<(typeof publicRoles)[number]>({
            options: publicRoles,
            key: 'id',
            initialOption: publicRoles.find(({ id }) => id === list.publicAccess?.roleId) ?? null,
            getTitleForOption: ({ translateId }) => $translate.instant(translateId),
            getSubTitleForOption: ({ descriptionTranslateId }) => $translate.instant(descriptionTranslateId),
          }) as DialogHandle<(typeof publicRoles)[number]>,
    ),
  )

  /** Selects the views that are hidden from visitors of a published list. */
  .factory(
    'ListViewsPublicVisibilityDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) =>
        ({ privateViews$ }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('PRIVATE_VIEWS'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.dialogs/list-views-public-visibility-dialog',
            controller: inject(['$scope'], ($scope) => {
              // The observable belongs to the caller and is passed through unchanged, so the
              // dialog follows the caller's data while it is open.
              expose($scope, {
                privateViews$,
                // save takes no arguments, so the flag has to be set on the view before the call.
                publish(view: ViewModel) {
                  view.isPublic = true;
                  // the global handler for failed changes reports a failure
                  view.save().catch((error) => console.warn(error));
                },
              });
            }),
          }),
    ),
  );
