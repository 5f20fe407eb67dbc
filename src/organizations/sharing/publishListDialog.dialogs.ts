/*
 * Lets a user publish or unpublish a list and adjust what its visitors can do and see. The list,
 * its accesses and its views are followed in the store, and the state shown is computed from them
 * together with the user's rights. Handlers read the current values of these observables and
 * dispatch changes to the store, without setting the shown state themselves. Role, view and
 * preview settings open in separate dialogs.
 */
import { sortBy } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { computed, expose, followResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { CODES } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import { roles } from '../../shared/roles';
import type { ViewModel } from '../../workspaces/contracts';
import { findRole, isPublicAccess } from './accessRules';
import { alreadyReported, followAccesses } from './memberRows';

/** Gives access to a list to everybody who has its link. */
lazyModule('tavrin.dialogs').factory(
  'PublishListDialog',
  inject(
    [
      '$translate',
      'ListAccessDetailsDialog',
      'ListViewsPublicVisibilityDialog',
      'PublishListPreviewDialog',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
      'ViewModel',
    ],
    (
      $translate,
      ListAccessDetailsDialog,
      ListViewsPublicVisibilityDialog,
      PublishListPreviewDialog,
      TavrinConfirmService,
      TavrinStore,
      TavrinUiDialogService,
      View,
    ) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog({
          listId: list.id,
          title: $translate.instant('LIST_ADD_ONS.PUBLISH.NAME'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/publish-list-dialog',
          controller: inject(['$scope'], ($scope) => {
            const listId = list.id;
            const model = TavrinStore.list({ id: listId });
            const list$ = followResource($scope, model, list);
            const may = (permission: Permission) => followRight($scope, TavrinStore, { listId, workspaceId: list.workspaceId }, permission);
            // The right that counts depends on the current state: a user with only publishList can
            // publish a list, but cannot unpublish it afterwards.
            const canToggle$ = computed(
              $scope,
              [list$, may('publishList'), may('unpublishList')],
              ({ isPublic }, mayPublish, mayUnpublish) => (isPublic ? mayUnpublish : mayPublish),
            );

            // A change of the role is visible in the access at once, but in the list only after the server's push.
            const { accesses$, load } = followAccesses($scope, TavrinStore.listAccesses({ listId }));
            // Has to be called explicitly, because followAccesses only subscribes. Until it
            // resolves or a change arrives, the accesses are an empty array.
            load();
            // the server creates the access when it publishes the list
            const canChangeAccess$ = computed(
              $scope,
              [may('assignRolesInList'), accesses$],
              (mayAssign, held) => mayAssign && held.some(isPublicAccess),
            );
            // The list decides whether there is a public role, and the access decides which. If
            // the list still names the old role after a change, the role of the access is shown.
            // The list's own entry is used while the accesses are not loaded.
            const publicRole$ = computed($scope, [list$, accesses$], ({ publicAccess }, held) =>
              publicAccess ? findRole((held.find(isPublicAccess) ?? publicAccess).roleId) : undefined,
            );
            // Only a role that may read entries qualifies, and without a public role this is
            // false.
            const canBeIndexed$ = computed($scope, [publicRole$], (role) => role?.permissions.includes('getListEntries') ?? false);
            const isIndexed$ = computed($scope, [list$], ({ settings }) => Boolean(settings?.searchEngineOptimization));

            // Adapts the stream to the subscribe method that followResource expects. The views
            // start as an empty array.
            const records$ = followResource($scope, { subscribe: TavrinStore.listViews({ listId }).stream }, []);
            // Each change of the records builds new view objects, so a view taken from an earlier
            // value is not updated.
            const views$ = computed($scope, [records$], (records) => sortBy(records, 'name').map((record) => new View(record)));
            // The strict comparisons here and below leave a view whose isPublic is neither true
            // nor false out of both groups.
            const publicViews$ = computed($scope, [views$], (views) => views.filter(({ isPublic }) => isPublic === true));
            const privateViews$ = computed($scope, [views$], (views) => views.filter(({ isPublic }) => isPublic === false));

            // Rejects if the confirmation is cancelled, which stops it before the dispatch, so
            // callers must catch. The right is checked again here, not just in the template.
            async function togglePublished() {
              if (!canToggle$.getValue()) return;
              const { isPublic } = list$.getValue();
              // if the list has a form, let visitors fill it in, but not read the answers
              const hasForm = publicViews$.getValue().some(({ type }) => type === CODES.viewTypes.FORM);
              // Only publishing asks for confirmation. Unpublishing is dispatched at once.
              if (!isPublic) {
                await TavrinConfirmService.confirm({
                  title: $translate.instant('LIST_ADD_ONS.PUBLISH.NAME'),
                  text: $translate.instant(`LIST_ADD_ONS.PUBLISH.${hasForm ? 'FORM_CONFIRM_MESSAGE' : 'PUBLISH_CONFIRM_MESSAGE'}`),
                  okButtonText: $translate.instant('BUTTONS.PUBLISH'),
                });
              }
              // With a public form view, the list is published with the write-only role. Without
              // one, the empty object sends no role. The state read before the confirmation
              // decides between the two actions, so the action matches the text that was
              // confirmed.
              await TavrinStore.dispatch(
                isPublic ? model.unpublish() : model.publish(hasForm ? { roleId: roles.writeOnlyListUser.id } : {}),
              );
            }

            expose($scope, {
              isPublic$: computed($scope, [list$], ({ isPublic }) => isPublic),
              canToggle$,
              canChangeAccess$,
              publicRole$,
              canBeIndexed$,
              isIndexed$,
              publicViews$,
              privateViews$,
              joinViewNames: (views: ViewModel[]) => views.map(({ name }) => name).join(', '),
              togglePublished: () => togglePublished().catch(alreadyReported),
              toggleSEO() {
                // Does nothing while the public role cannot read entries. Otherwise the new
                // setting is the opposite of the current one, so true becomes false.
                if (!canBeIndexed$.getValue()) return;
                TavrinStore.dispatch(model.update({ settings: { searchEngineOptimization: !isIndexed$.getValue() } })).catch(
                  alreadyReported,
                );
              },
              // Returns null if there is no public access yet or the user may not assign roles.
              // The dialog gets the list and access as they are at the time of the call.
              PublicAccessDetailsDialog() {
                const access = accesses$.getValue().find(isPublicAccess);
                return access && canChangeAccess$.getValue() ? ListAccessDetailsDialog({ list: list$.getValue(), access }) : null;
              },
              ListViewsPublicVisibilityDialog: () => ListViewsPublicVisibilityDialog({ privateViews$ }),
              // The preview dialog only warns about an unpublished list or missing public views
              // and opens regardless, so both cases are stopped here.
              openPreviewDialog() {
                const [current, publicViews] = [list$.getValue(), publicViews$.getValue()];
                if (current.isPublic && publicViews.length)
                  PublishListPreviewDialog({ list: current, publicViews }).open().catch(alreadyReported);
              },
            });
          }),
        }),
  ),
);
