/*
 * Opens the dialog for the settings of one view and decides what happens to the changes when it
 * closes. The factory at the end wraps the record in a view model and finds the workspace, and
 * makeController then follows permissions, name and saved filters for the template. Edits go
 * straight into the shared view model, whose change notifications feed view$ and the values
 * computed from it. The close handler is the one place where the view is saved, reset or deleted.
 */
import { followRight, followRightInAll } from '../../../binding/followRight';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { CODES } from '../../../shared/records';
import type { Permission } from '../../../shared/roles';
import type { ViewModel } from '../../../workspaces/contracts';
import { followAttachedFilter } from './attachedFilter';

/**
 * Must stay equal to the key in SwitchViewDialog, since the shared container makes the settings a
 * page of that dialog.
 */
const containerKey = 'tavrin-view-settings-dialog';
/**
 * A reason for closing that deprecateView submits and the close handler recognises as a confirmed
 * deletion.
 */
const deprecateView = 'tavrin-view-settings-dialog-deprecate-view';
/** If a view has not offered any settings after this time, it has none. For instance, a required field may be missing. */
const MAX_WAIT_FOR_SETTINGS_MS = 3000;

interface Options {
  view: ViewModel;
  /** Needed for permission checks, since list views do not know their workspace. */
  workspaceId: number | undefined;
  showName: boolean;
  offerDelete: boolean;
}

const makeController = ({ view, workspaceId, showName, offerDelete }: Options) =>
  inject(
    ['$dialog', '$injector', '$scope', '$state', '$timeout', '$translate', 'AuthenticationService', 'TavrinConfirmService', 'TavrinStore'],
    ($dialog, $injector, $scope, $state, $timeout, $translate, { currentUser$ }, TavrinConfirmService, TavrinStore) => {
      const listId = view.listId ?? undefined;
      const isListView = listId !== undefined;
      // A view with a listId belongs to a list, one with just a workspaceId to a workspace, and
      // one with neither to the user.
      const isUserView = !isListView && workspaceId === undefined;

      // Creates a new object on every change, because the view itself is mutable.
      const view$ = $scope.setupObservableValue<Pick<ViewModel, 'name' | 'isPublic' | 'settings'>>((observable) => {
        const show = () => observable.setValue({ name: view.name, isPublic: view.isPublic, settings: view.getSettings() });
        show();
        return view.onChange(show);
      });
      /** Views over many lists belong to the user, who needs no permissions for them. */
      const follow = (ofLists: Permission, ofWorkspaces: Permission, followHere = followRight) =>
        isUserView ? ObservableValue(true) : followHere($scope, TavrinStore, { listId, workspaceId }, isListView ? ofLists : ofWorkspaces);
      // Public forms need the right through followRightInAll, for renaming as well as for
      // deleting. Other views use followRight.
      const followShared = view.type === CODES.viewTypes.FORM && view.isPublic ? followRightInAll : followRight;
      const canUpdate$ = follow('updateListViews', 'updateWorkspaceViews');
      // users with read access have their own settings, but the name of a shared view is the same for everyone
      const canRename$ = follow(view.isPublic ? 'createListViews' : 'updateListViews', 'updateWorkspaceViews', followShared);
      const canDeprecate$ = follow('deprecateListViews', 'deprecateWorkspaceViews', followShared);

      const nameAtOpening = view.name;
      const name$ = ObservableValue(nameAtOpening);
      // Keeps the previous name if the input is empty, since the tab would be invisible.
      const writeName = () => {
        // Only the check trims the input. Three spaces count as empty and bring back the old name,
        // while a name with outer spaces is stored as typed.
        view.name = name$.getValue().trim() ? name$.getValue() : nameAtOpening;
      };
      onScopeEnd(
        $scope,
        name$.onChange(writeName),
        canRename$.onChange((may, could) => {
          // Acts only when an existing right is lost while the name has been edited. The first
          // answer of the permission check, with no right before it, is ignored.
          if (!could || may || name$.getValue() === nameAtOpening) return;
          // The typed name must be handed over before the next line overwrites it. Setting name$
          // also runs writeName, which puts the old name back into the view.
          offerLostTexts($injector, nameAtOpening, name$.getValue());
          name$.setValue(nameAtOpening);
        }),
      );
      // Deleting a list view stays disabled until the stream has reported how many views there
      // are.
      const deprecateViewDisabled$ = ObservableValue(isListView);
      // A list must keep at least one view: with one view deletion is disabled, with two it is
      // enabled. Workspace and user views are not restricted here.
      const followViews = ({ length }: readonly unknown[]) => isListView && deprecateViewDisabled$.setValue(length <= 1);
      const views = isListView
        ? TavrinStore.listViews({ listId })
        : workspaceId !== undefined && TavrinStore.workspaceViews({ workspaceId });
      if (views) onScopeEnd($scope, views.stream(followViews));

      const isWaitingForSettings$ = ObservableValue(true);
      const timer = $timeout(() => isWaitingForSettings$.setValue(false), MAX_WAIT_FOR_SETTINGS_MS);
      // Cancels the timer so that it does not run after the dialog is gone.
      onScopeEnd($scope, () => $timeout.cancel(timer));

      // Waits for the store before navigating, so that the page does not load the deleted view
      // again. If the action fails, the error reaches the close handler and no navigation follows.
      // A user view needs none.
      async function deleteView() {
        await TavrinStore.dispatch(view.getModel().deprecate());
        if (isListView) void $state.reload();
        else if (!isUserView) void $state.go('workspace', { v: null }, { reload: true });
      }

      $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
        // These four reasons discard the changes. Closing in another way, even as a cancel, leads
        // to the last branch and saves.
        const { cancelButtonClicked, escKeyPress, listLost, recordRemoved } = $dialog.reasonsToClose;
        if (reasonToClose === deprecateView) {
          await deleteView();
          resolve(null);
        } else if (isCancel && [cancelButtonClicked, escKeyPress, listLost, recordRemoved].includes(reasonToClose ?? '')) {
          view.reset();
          reject();
        } else {
          // An update by another user may have replaced the name in the meantime.
          if (name$.getValue() !== nameAtOpening) writeName();
          // The result is delivered after the save has finished. The right to rename is passed
          // along as it is at this moment, since it may have changed while the dialog was open.
          await view.save({ isPermitted: canRename$.getValue() });
          resolve(view);
        }
      });

      const supportsPrivateViews = $injector.get('appConfig').get('supportsPrivateListViews');
      // The right to rename is not enough here. The current user must also be the one whose id the
      // view carries.
      const mayMakePrivate$ = computed($scope, [currentUser$, canRename$], (user, mayChange) => mayChange && user?.id === view.userId);
      expose($scope, {
        name$,
        isListView,
        canUpdate$,
        mayMakePrivate$,
        isWaitingForSettings$,
        ...followAttachedFilter({ $injector, scope: $scope, view, view$ }),
        deprecateViewDisabled$,
        title$: computed($scope, [view$], ({ name }) => (showName ? name : $translate.instant('VIEW'))),
        showViewNameInput$: computed($scope, [canRename$], (canRename) => showName && !isUserView && Boolean(canRename)),
        canDeprecateView$: computed($scope, [canDeprecate$], (canDeprecate) => offerDelete && Boolean(canDeprecate)),
        isPublic$: computed($scope, [view$], ({ isPublic }) => isPublic),
        showPublicRow$: computed($scope, [view$], ({ isPublic }) => supportsPrivateViews || !isPublic),

        // Tells the listeners of the view about a name that writeName has set, so that view$ and
        // the title take it up.
        announceName: () => view.triggerChange(),
        // Changes the view in memory and notifies its listeners. The new visibility is stored when
        // the dialog closes.
        togglePublic() {
          if (!mayMakePrivate$.getValue()) return;
          view.isPublic = !view.isPublic;
          view.triggerChange();
        },
        async deprecateView() {
          // Checked here as well, because the action must not run for the last view of a list even
          // if the template calls it.
          if (deprecateViewDisabled$.getValue()) return;
          const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
            title: $translate.instant('CHOOSE_VIEW_DROPDOWN.DELETE_VIEW_CONFIRMATION.TITLE', { name: view.name }),
            text: $translate.instant('CHOOSE_VIEW_DROPDOWN.DELETE_VIEW_CONFIRMATION.MESSAGE'),
            okButtonClass: 'tavrin-button-danger',
            okButtonText: $translate.instant('BUTTONS.DELETE'),
          });
          // Deletion itself happens in the close handler. If the user declines, the dialog stays
          // open with its edits.
          if (isConfirmed) $dialog.submit(deprecateView);
        },
      });
    },
  );

/**
 * The settings of a list, workspace or user view. The visible view adds its own settings through the portal "tavrin-view-settings".
 * Changes apply to the view in memory. Closing the dialog saves them, and Cancel or Escape resets them.
 */
lazyModule('tavrin.dialogs').factory(
  'ViewSettingsDialog',
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService', 'ViewModel'],
    ($injector, $translate, TavrinUiDialogService, ViewModelOfRecord) =>
      ({ view: given, list = null, showName = true, offerDelete = true }) => {
        // An existing view model is used as it is, so the page that shares it sees the edits at
        // once. A plain record gets a model of its own.
        const view = given instanceof ViewModelOfRecord ? given : new ViewModelOfRecord(given);
        const isListView = Number.isFinite(view.listId);
        // List views take the workspace from the passed list, other views from themselves. Without
        // a list the id stays undefined, hence the warning below.
        const workspaceId = (isListView ? list?.workspaceId : view.workspaceId) ?? undefined;
        if (isListView) {
          if (workspaceId === undefined) console.warn('Need to pass a list for list filters for permissions to work');
          // Not awaited, so the dialog opens without delay and followAttachedFilter picks up the
          // filters when they arrive. A failure is only logged.
          $injector.get('FilterDialogService').loadSavedFilters().catch(console.warn);
        }
        // The dialog resolves with the saved view, or with null after the view was deleted.
        return TavrinUiDialogService.createDialog<ViewModel | null>({
          listId: view.listId ?? undefined,
          about: { listId: view.listId ?? undefined, workspaceId, viewUuid: view.uuid },
          title: showName ? view.name : $translate.instant('VIEW'),
          templateUrl: '/templates/viewModi/tavrin-view-settings-dialog',
          containerKey,
          isForm: true,
          controller: makeController({ view, workspaceId, showName, offerDelete }),
        });
      },
  ),
);
