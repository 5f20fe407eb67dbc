import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import type { FormPage } from '../../../forms/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List } from '../../../shared/records';
import { roles } from '../../../shared/roles';
import type { ViewModel } from '../../../workspaces/contracts';
import { makeFormRun } from '../formRun';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  view$: ReadOnlyObservableValue<ViewModel>;
  pages$: ReadOnlyObservableValue<FormPage[]>;
  modes$: ReadOnlyObservableValue<unknown[]>;
  mode$: Observable<unknown>;
  canEdit$: ReadOnlyObservableValue<boolean>;
}

const coverPreviewSize = { width: 32, height: 32 };

/** The modes of a form view, its cover image, its public link and its preview. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewToolbar', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/toolbar',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      'FormService',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUrlService',
      'utils',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $attrs,
      $injector,
      $scope,
      FormService,
      tavgularComponentBindings,
      { makeDialog },
      TavrinStore,
      TavrinUrlService,
      utils,
      { workspacesById$ },
    ) => {
      const { list$, view$, pages$, modes$, mode$, canEdit$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        view$: '<',
        pages$: '<',
        modes$: '<',
        mode$: '=',
        canEdit$: '<',
      });
      const { id: listId, workspaceId } = list$.getValue();
      const listModel = TavrinStore.list({ id: listId });
      const coverImageId$ = computed($scope, [list$], ({ coverImageId }) => coverImageId);
      const uploadingCoverImage$ = ObservableValue(false);
      const workspace$ = computed($scope, [workspacesById$], (workspaces) => workspaces[workspaceId]);

      const preview = makeFormRun($injector, $scope, {
        getSource: () => ({ list: list$.getValue(), view: view$.getValue(), pages: pages$.getValue() }),
        formOptions: { isPreview: true, hideBranding: true },
        getDialogOptions: () => ({}),
      });
      onScopeEnd($scope, FormService.setupFullscreenPreviewDialog(preview.currentDialog$));

      expose($scope, {
        modes$,
        mode$,
        canEdit$,
        coverImageId$,
        uploadingCoverImage$,
        coverImagePreviewSrc$: $scope.AsyncComputedObservableValue(
          [coverImageId$],
          () => FormService.loadCoverImage(list$.getValue(), coverPreviewSize),
          null,
        ),
        canUpdateList$: $scope.setupObservableValue<boolean>(
          TavrinStore.currentUser().setupObservablePermissions({ listId, workspaceId, permissions: ['updateList'] }),
        ),
        async uploadCoverImage(file: File | undefined) {
          if (!file || uploadingCoverImage$.getValue()) return;
          uploadingCoverImage$.setValue(true);
          // the dialog for failed actions reports a failure
          await TavrinStore.dispatch(listModel.uploadCoverImage({ file })).catch(() => {});
          uploadingCoverImage$.setValue(false);
        },
        clearCoverImage: () => coverImageId$.getValue() && TavrinStore.dispatch(listModel.deleteCoverImage()),

        /** Why visitors cannot send the form, as a translation id. */
        publicProblem$: computed($scope, [list$, view$], ({ isPublic, publicAccess }, view) => {
          if (!isPublic || !publicAccess) return 'FORMS.PUBLIC.NOT_PUBLISHED';
          if (!roles[publicAccess.roleId].permissions.includes('createListEntries')) return 'FORMS.PUBLIC.READ_ONLY';
          return view.isPublic ? null : 'FORMS.PUBLIC.PRIVATE_VIEW';
        }),
        getListDialog: () => makeDialog('tavrin.dialogs', 'ListDialog')({ list$, workspace$, initialTab: 'accesses' }),
        copyPublicLink() {
          const { shortId, name } = list$.getValue();
          return utils.copyToClipboardWithToast(
            TavrinUrlService.getPublicFormUrl({ listShortId: shortId, listName: name, viewShortId: view$.getValue().shortId }),
          );
        },
        openFormDialog: preview.start,
      });
    },
  ),
});
