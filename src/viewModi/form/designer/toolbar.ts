import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight } from '../../../binding/followRight';
import { ignoreCancel } from '../../../binding/ignoreCancel';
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

/** Returns the titles of questions that visitors cannot answer: they see no people, and no entries of lists without public access. */
function findUnanswerable(pages: readonly FormPage[], lists: Readonly<Record<number, List>>): string[] {
  return pages
    .flatMap(({ controls }) => controls)
    .filter(({ type, element, allowSearch, formViewUUID }) => {
      if (type !== 'referencesInput') return type === 'personsInput';
      const { isPublic, publicAccess } = lists[element?.elementData.childList?.id ?? -1] ?? {};
      const permissions = isPublic && publicAccess ? roles[publicAccess.roleId].permissions : [];
      const canChoose = allowSearch && permissions.includes('getListEntries');
      return !canChoose && !(formViewUUID && permissions.includes('createListEntries'));
    })
    .map(({ title, element }) => title || element?.name || '');
}

/** Shows the modes of a form view, its cover image, its public link and its preview. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewToolbar', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/toolbar',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      'FormService',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUrlService',
      '$translate',
      'utils',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $attrs,
      $injector,
      $scope,
      FormService,
      tavgularComponentBindings,
      TavrinConfirmService,
      TavrinStore,
      TavrinUrlService,
      $translate,
      utils,
      { allListsById$ },
    ) => {
      const { list$, view$, pages$, modes$, mode$, canEdit$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        view$: '<',
        pages$: '<',
        modes$: '<',
        mode$: '=',
        canEdit$: '<',
      });
      const { id: listId } = list$.getValue();
      const listModel = TavrinStore.list({ id: listId });
      const coverImageId$ = computed($scope, [list$], ({ coverImageId }) => coverImageId);
      const uploadingCoverImage$ = ObservableValue(false);

      const publicProblem$ = computed($scope, [list$, view$], ({ isPublic, publicAccess }, view) => {
        if (!isPublic || !publicAccess) return 'FORMS.PUBLIC.NOT_PUBLISHED';
        if (!roles[publicAccess.roleId].permissions.includes('createListEntries')) return 'FORMS.PUBLIC.READ_ONLY';
        return view.isPublic ? null : 'FORMS.PUBLIC.PRIVATE_VIEW';
      });

      const preview = makeFormRun($injector, $scope, {
        getSource: () => ({ list: list$.getValue(), view: view$.getValue(), pages: pages$.getValue() }),
        formOptions: { isPreview: true, hideBranding: true },
        getDialogOptions: () => ({}),
      });
      onScopeEnd($scope, FormService.setupFullscreenPreviewDialog(preview.currentDialog$));

      /** Gives visitors the role that can submit the form but not read answers. */
      async function publish() {
        const { isPublic } = list$.getValue();
        const translate = $translate.instant;
        await TavrinConfirmService.confirm({
          title: translate('FORMS.PUBLIC.PUBLISH_QUESTION'),
          text: translate(isPublic ? 'FORMS.PUBLIC.CLOSE_ANSWERS' : 'LIST_ADD_ONS.PUBLISH.FORM_CONFIRM_MESSAGE'),
          okButtonText: translate('BUTTONS.PUBLISH'),
        });
        const roleId = roles.writeOnlyListUser.id;
        if (!isPublic) return TavrinStore.dispatch(listModel.publish({ roleId }));
        const accesses = TavrinStore.listAccesses({ listId });
        const access = (await accesses.load()).find(({ provider }) => provider === 'PUBLIC');
        return access && TavrinStore.dispatch(accesses.update({ uuid: access.uuid, roleId }));
      }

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
        canPublish$: followRight($scope, TavrinStore, list$, 'publishList', 'assignRolesInList'),
        canUpdateList$: followRight($scope, TavrinStore, list$, 'updateList'),
        async uploadCoverImage(file: File | undefined) {
          if (!file || uploadingCoverImage$.getValue()) return;
          uploadingCoverImage$.setValue(true);
          // the dialog for failed actions reports a failure
          await TavrinStore.dispatch(listModel.uploadCoverImage({ file })).catch(() => {});
          uploadingCoverImage$.setValue(false);
        },
        clearCoverImage: () => coverImageId$.getValue() && TavrinStore.dispatch(listModel.deleteCoverImage()),

        /** The translation id of the reason why visitors cannot submit the form. */
        publicProblem$,
        unanswerableTitles$: computed($scope, [pages$, publicProblem$, allListsById$], (pages, problem, lists) =>
          problem ? '' : findUnanswerable(pages, lists).join(', '),
        ),
        publish: () => ignoreCancel(publish()),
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
