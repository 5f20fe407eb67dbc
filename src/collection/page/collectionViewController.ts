/*
 * Prepares the scope of the list page: the template reads what expose puts there, most of it
 * observables. The list and workspace start with the values the route has resolved and then follow
 * the shared cache; the selected view, notification count and visibility map are read from their
 * services again after changes. Values built with computed derive from these. Subscriptions made
 * here are tied to the scope through onScopeEnd or a helper that receives the scope, so leaving
 * the page has to end the scope.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import '/templates/collections/collection-view.html';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import { followSource } from '../followSource';
import { followListShortcuts } from './listShortcuts';
import { followLossOfList } from './lossOfList';

/** Views in which a click on a card can select it. */
const viewsWithSelectionMode = [listViewModi.LIST, listViewModi.KANBAN];

/** The frame of the list page, around the view. */
module('tavrin.collection').controller(
  'CollectionViewController',
  inject(
    [
      '$injector',
      '$scope',
      '$state',
      '$transition$',
      'initialElementcategories',
      'initialList',
      'initialWorkspaceWithLists',
      'appConfig',
      'AuthenticationService',
      'CollectionService',
      'EntryService',
      'NotificationService',
      'SelectedEntriesLogic',
      'SharedAppLogic',
      'TavrinAddonService',
      'TavrinUiDialogService',
      'UiVisibilityService',
      'WorkspacesAndListsLiveCache',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    (
      $injector,
      $scope,
      $state,
      $transition$,
      elementcategories,
      initialList,
      initialWorkspace,
      appConfig,
      AuthenticationService,
      CollectionService,
      EntryService,
      NotificationService,
      SelectedEntriesLogic,
      SharedAppLogic,
      TavrinAddonService,
      TavrinUiDialogService,
      UiVisibilityService,
      { allWorkspaces$ },
      isOnMobile,
      isOnMobilePhone,
      tavrinLazyLoad,
    ) => {
      // The cast allows the plain properties list and workspace to be assigned below, next to the
      // observables list$ and workspace$.
      const members = $scope as angular.IScope & Record<string, unknown>;
      const follow = followSource($scope);

      const list$ = ObservableValue(initialList);
      const workspace$ = ObservableValue(initialWorkspace);
      onScopeEnd(
        $scope,
        // include changes since the page has loaded its list
        allWorkspaces$.stream((workspaces) => {
          // The id comes from the initial list, while the list itself is searched in all
          // workspaces and is therefore found under whichever one contains it. If either is
          // missing from the cache, the last known value stays, so list$ never becomes undefined
          // here.
          const workspace = workspaces.find(({ id }) => id === initialList.workspaceId);
          const list = workspaces.flatMap(({ lists }) => lists ?? []).find(({ id }) => id === initialList.id);
          if (workspace) workspace$.setValue(workspace);
          if (list) list$.setValue(list);
        }),
      );
      onScopeEnd(
        $scope,
        list$.stream((list) => {
          members.list = list;
        }),
      );
      onScopeEnd(
        $scope,
        workspace$.stream((workspace) => {
          members.workspace = workspace;
        }),
      );

      followLossOfList($injector, $scope, list$);

      // The first argument subscribes to changes and the second reads the current value; the other
      // uses of follow in this controller have the same shape.
      const selectedView$ = follow(CollectionService.onSelectedViewChanged, CollectionService.getView);
      // One selection object serves the page, the phone code and the menu of selected entries. It
      // belongs to this scope and is destroyed with it.
      const selectedEntriesLogic = SelectedEntriesLogic();
      onScopeEnd($scope, () => selectedEntriesLogic.destroy());
      // This code is loaded on phones only. If loading fails, the page works without it and the
      // error is just logged.
      if (isOnMobilePhone) import('./phone/selectionOnPhone').then((phone) => phone.endOnBack($scope, selectedEntriesLogic), console.warn);

      const isListActivitiesDialogOpen$ = ObservableValue<boolean>(false);
      // The parameter opens the activities only if the target is the list itself, not its child
      // state for an entry. The dialog waits for the navigation to succeed; if that is cancelled,
      // the rejection is swallowed and the dialog stays closed.
      if ($transition$.params().a && $transition$.to().name === 'list') {
        $transition$.promise.then(() => isListActivitiesDialogOpen$.setValue(true)).catch(() => {});
      }
      onScopeEnd(
        $scope,
        NotificationService.commentToShow$.stream((comment) => {
          // Comments on an entry or for another list stay in the observable for other code. A
          // comment on this list is consumed by setting null before the dialog opens; should that
          // call this callback again, the missing comment ends it at once.
          if (!comment || comment.listEntryId || comment.listId !== initialList.id) return;
          NotificationService.commentToShow$.setValue(null);
          $transition$.promise.then(() => isListActivitiesDialogOpen$.setValue(true)).catch(() => {});
        }),
      );

      expose($scope, {
        isOnMobile,
        isOnMobilePhone,
        list$,
        workspace$,
        currentUser$: AuthenticationService.currentUser$,
        elementcategories,
        activityModus: 'list',
        isInitial: true,
        getListName: SharedAppLogic.getListName,
        uiVisibilityMap$: follow(UiVisibilityService.onChange, UiVisibilityService.getUiVisibilityMap),
        selectedView$,
        isCalendarSyncActive$: computed($scope, [list$], (list) => Boolean(TavrinAddonService.getEnabledSynchronizationAddonForList(list))),
        newNotificationsCount$: follow(NotificationService.onChange, () =>
          NotificationService.getNewNotificationsCount({ isMuted: false, listId: initialList.id }),
        ),
        isListActivitiesDialogOpen$,
        showFloatingPlusButton$: computed(
          $scope,
          [list$, selectedView$],
          (list, view) =>
            Boolean(view) &&
            view?.type !== listViewModi.FORM &&
            view?.type !== listViewModi.CALENDAR &&
            EntryService.useDialogForCreationOfEntriesInList({ list }),
        ),

        offersSelectionMode$: computed(
          $scope,
          [selectedView$],
          (view) => AuthenticationService.isAuthenticated() && viewsWithSelectionMode.some((type) => type === view?.type),
        ),
        selectedEntriesLogic,
        // The menu has a scope of its own, so its controller must expose the selection there
        // before the template can bind to it.
        SelectedEntriesDialog: () =>
          TavrinUiDialogService.createContextMenu({
            template:
              '<tavrin-selected-entries-action-sheet selected-entries-logic="selectedEntriesLogic"></tavrin-selected-entries-action-sheet>',
            controller: inject(['$dialog', '$element', '$scope'], ($dialog, $menu, dialogScope) => {
              expose(dialogScope, { selectedEntriesLogic });
              // rows that open a dialog keep the menu open until that dialog is closed
              $menu.on('click', '[ng-click]', () => void $dialog.submit());
              // the selected entries have been moved, or archived by somebody else
              onScopeEnd(
                dialogScope,
                selectedEntriesLogic.count$.onChange((count) => void (count === 0 && $dialog.submit())),
              );
            }),
          }),
        ListDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListDialog'),
        PublishListDialog: appConfig.getInContext('PublishListDialog', { list: initialList }),
        ListActivitiesDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListActivitiesDialog'),
        // The dialog is made at the time of the call, to bind it to the notifications of this
        // list.
        NotificationDialog: () => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'NotificationDialog')({ listId: initialList.id }),

        // The observable is passed instead of a snapshot of the list, whereas fields and filter
        // are read at the moment of the call. Without a current filter, filterTree is undefined.
        openCreateEntryDialog: () =>
          EntryService.openCreateEntryDialogForList({
            list$,
            listElements: CollectionService.getElements(),
            filterTree: CollectionService.getFilter()?.buildFilterCriteria(),
          }),
        // The add-on is looked up again, since it may have been switched off after the template
        // was drawn.
        openSyncAddonSettingsForList(list: typeof initialList) {
          const addon = TavrinAddonService.getEnabledSynchronizationAddonForList(list);
          if (addon) void TavrinAddonService.openSettingsForListAddon(list, addon);
          else console.warn('No synchronization add-on found for this collection.');
        },
      });

      // The shortcuts receive a function, so that they see the current list and not the one the
      // page has started with.
      if (!isOnMobile) followListShortcuts($scope, $injector, () => list$.getValue());
    },
  ),
);
