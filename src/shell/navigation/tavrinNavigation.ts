/*
 * Runs the navigation menu: it follows the current selection, prepares the workspaces, lists and
 * user views to show, and handles search, clicks, menus and dragging. Workspaces pass through
 * `getOwnContent` into `ownContent$` and from there, with the search text, through `findByName`.
 * Lists of other editions take a separate path through `getForeignLists`. The template reads one
 * part from the controller and another from the scope. Dropped rows are saved by services, and
 * `readContent` restores the known order when saving fails. Subscriptions end with the scope.
 */
import { hasRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ViewType, Workspace } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop, SheetAction } from '../../ui/contracts';
import type { ViewModel, WorkspaceOrSharedLists } from '../../workspaces/contracts';
import { getEditionUserViews } from '../apps/editions/userViewLinks';
import type { DialogName } from '../contracts';
import { findByName, getForeignLists, getOwnContent, mergeOrder } from './navigationContent';

const selectedClass = 'tavrin-navigation__selected-list';
/**
 * For the row of the screen that the user has just left. `classNames` adds it on phones only.
 */
const highlightedClass = 'tavrin-navigation__highlighted-row-during-mobile-transition';
const transitionCompleteClass = 'tavrin-navigation__content--mobile-transition-complete';

/** The states with short URLs for views over many lists, by type of view. */
const userViewStates: Record<string, string> = {
  USER_ALL: 'userAll',
  USER_AGENDA: 'userAgenda',
  USER_TODAY: 'userToday',
  USER_DONE: 'userDone',
  USER_TAGS: 'userTags',
  USER_ASSIGNMENTS: 'userAssignments',
  USER_CALENDAR: 'userCalendar',
};

/** User views that the navigation links to, in this order, if the user has enabled their add-ons. */
const userViewKinds = [
  ['USER_CALENDAR', 'userCalendar'],
  ['USER_ASSIGNMENTS', 'userAssignments'],
  ['USER_TAGS', 'userTags'],
  ['USER_FILES', 'userFiles'],
] as const;

/** Shows the user's workspaces, lists and views. It is rendered once, in the navigation dialog or on the home screen of a phone. */
module('kelbro').component('tavrinNavigation', {
  templateUrl: '/templates/layout/tavrin-navigation',
  controllerAs: 'navigationController',
  controller: inject(
    [
      '$element',
      '$injector',
      '$scope',
      '$state',
      '$translate',
      'appConfig',
      'AuthenticationService',
      'globals',
      'MobileStateTransitionService',
      'moveDroppedList',
      'NavigationBarParameterService',
      'SelectedOrganizationService',
      'SharedAppLogic',
      'TavrinAddonService',
      'TavrinControlsShared',
      'TavrinGlobalEventService',
      'TavrinHistoryService',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
      'TavrinRecentListsService',
      'TavrinStore',
      'TavrinUiActionSheet',
      'TavrinUrlService',
      'TavrinWorkspaceSettingsDialogService',
      'WorkspacesAndListsLiveCache',
      'workspaceVisibility',
    ],
    function (
      this: object,
      $element,
      $injector,
      $scope,
      $state,
      $translate,
      appConfig,
      AuthenticationService,
      { appType },
      MobileStateTransitionService,
      moveDroppedList,
      NavigationBarParameterService,
      SelectedOrganizationService,
      SharedAppLogic,
      TavrinAddonService,
      TavrinControlsShared,
      TavrinGlobalEventService,
      TavrinHistoryService,
      isOnMobile,
      isOnMobilePhone,
      tavrinLazyLoad,
      TavrinRecentListsService,
      TavrinStore,
      TavrinUiActionSheet,
      TavrinUrlService,
      TavrinWorkspaceSettingsDialogService,
      WorkspacesAndListsLiveCache,
      workspaceVisibility,
    ) {
      const { userAddons, userViewModi } = TavrinControlsShared;
      const { workspaces$, workspacesById$, lists$, workspacesWithSharedLists$ } = SelectedOrganizationService;

      // the current selection
      const selectedWorkspace$ = ObservableValue<Workspace | null>(null);
      const selectedList$ = ObservableValue<List | null>(null);
      const view$ = ObservableValue<ViewModel | null>(null);
      // Copies the whole selection at every change. Absent parameters become `null`, so a value
      // from the previous screen cannot linger.
      const readParams = () => {
        const { workspace, selectedList, view } = NavigationBarParameterService.getParams();
        selectedWorkspace$.setValue(workspace ?? null);
        selectedList$.setValue(selectedList ?? null);
        view$.setValue(view ?? null);
      };
      // Needed besides the subscription, which reports only later changes and would leave the
      // selection empty until then.
      readParams();
      onScopeEnd($scope, NavigationBarParameterService.onChange(readParams));

      // the available content
      const ownContent$ = ObservableValue<WorkspaceOrSharedLists[]>([]);
      // `getOwnContent` builds new workspace objects with new arrays of lists. Running it again
      // therefore discards an order that exists only in the navigation and returns to that of the
      // service.
      const readContent = () => ownContent$.setValue(getOwnContent(workspacesWithSharedLists$.getValue(), appType));
      readContent();
      onScopeEnd($scope, workspacesWithSharedLists$.onChange(readContent));
      // Starts from all lists instead of `ownContent$`, from which the lists of other editions
      // have already been removed.
      const foreignLists$ = computed($scope, [lists$], (lists) => getForeignLists(lists, appType));

      const query$ = ObservableValue<string>('');
      // The text is not trimmed here. A search for a single space shows everything, as
      // `findByName` ignores it, but still counts as a search and prevents dragging.
      const isQueryEmpty = () => query$.getValue() === '';
      // A search changes the height of the content, so the scroll pane is told to measure again.
      // Throttling keeps fast typing from causing an update for every letter.
      if (!isOnMobile) {
        onScopeEnd(
          $scope,
          ObservableValue.throttle(query$, 50).onChange(() => $scope.$emit('tavrin-ui-scrollpane-update')),
        );
      }

      // the views of enabled add-ons
      const isAddonOn = ({ id }: { id: string }) =>
        appType === 'fendra' && !AuthenticationService.isGuest() && TavrinAddonService.getUserAddon(id).enabled;
      // Returns a handler. The add-on is looked up at the click and not when the handler is made,
      // so the dialog gets its current state.
      const showSettingsOf = (addon: { id: string }) => () =>
        TavrinAddonService.openSettingsForUserAddon(TavrinAddonService.getUserAddon(addon.id));
      // Joins the fixed list of views with their add-ons. Each view gets its own `isShown$`, which
      // is used both for the links on the scope and for the separate flags on the controller.
      const userViews = userViewKinds.map(([viewType, state]) => {
        const { iconClassNames, name } = userAddons[viewType];
        const isShown$ = ObservableValue<boolean>(isAddonOn(userAddons[viewType]));
        return { viewType, state, name, iconClassNames, isShown$, showSettings: showSettingsOf(userAddons[viewType]) };
      });
      // Assigned by position, so the names must follow the order of `userViewKinds`: calendar,
      // assignments, tags, files. A changed order there would switch the wrong links on and off.
      const [showGlobalCalendarLink$, showUserAssignmentsLink$, showUserTagsLink$, showUserFilesLink$] = userViews.map(
        ({ isShown$ }) => isShown$,
      );
      onScopeEnd(
        $scope,
        AuthenticationService.onChange(() => {
          // Signing out also triggers this callback. The flags then keep their values, because the
          // add-ons are only asked about while there is a user.
          if (!AuthenticationService.currentUser$.getValue()) return;
          for (const { viewType, isShown$ } of userViews) isShown$.setValue(isAddonOn(userAddons[viewType]));
        }),
      );

      // on phones, the previous row stays highlighted until the transition has ended
      const lastState = TavrinHistoryService.getLastState();
      // The history gives either the name of a state or the state itself, and there may be no last
      // state at all.
      const lastStateName = typeof lastState === 'string' ? lastState : lastState?.name;
      const { listShortId: lastListShortId } = TavrinHistoryService.getLastStateParams();
      // A row can get both classes, one of them or none. On a desktop, `classNames(true, true)`
      // gives only the class for the selection.
      const classNames = (isSelected: boolean, isHighlighted: boolean) => [
        ...(isSelected ? [selectedClass] : []),
        ...(isOnMobilePhone && isHighlighted ? [highlightedClass] : []),
      ];
      // Once no transition is in progress, the content is marked as complete. `find` looks only at
      // descendants, so `addBack` includes the element itself in case it is the content.
      if (isOnMobilePhone) {
        onScopeEnd(
          $scope,
          ObservableValue.whenNot(MobileStateTransitionService.inProgress$, () =>
            $element.find('.tavrin-navigation__content').addBack('.tavrin-navigation__content').addClass(transitionCompleteClass),
          ),
        );
      }

      // A list holds only the id of its workspace, while the dialogs below need the record.
      const findWorkspaceOf = (list: List) => WorkspacesAndListsLiveCache.getWorkspace({ id: list.workspaceId });
      const makeDialog = <Name extends DialogName>(name: Name) => tavrinLazyLoad.makeDialog('tavrin.dialogs', name);
      // Loads the workspace before the dialog. If either fails, the promise rejects and nothing
      // opens. The result is the promise of the opened dialog, so a cancellation reaches the
      // caller, and the list menu wraps the call in `ignoringCancel`.
      const openListAccessDialog = async (list: List) => {
        const workspace = await findWorkspaceOf(list);
        return (await makeDialog('ListAccessDialog')({ list, workspace })).open();
      };
      // Unlike the access dialog, this one expects observables. They are made for this one opening
      // and are not linked to the selection of the navigation.
      const openListSettingsDialog = async (list: List) => {
        const workspace = await findWorkspaceOf(list);
        return (await makeDialog('ListDialog')({ list$: ObservableValue(list), workspace$: ObservableValue(workspace) })).open();
      };
      // The dialog belongs to the edition. Without one, both optional calls are skipped and the
      // promise resolves to `undefined`.
      const openAddEntryDialogForList = async (selectedList: List) =>
        (await appConfig.getInContext('GlobalAddEntryDialog')?.({ selectedList }))?.open();
      /** Cancelling the dialog is not an error. */
      const ignoringCancel = (open: (list: List) => Promise<unknown>) => (list: List) => void ignoreCancel(open(list));

      // The service is fetched at the click instead of being injected into the controller. Inside
      // the async function, a failure to get it becomes a rejection like any other.
      const deprecateList = ignoringCancel(async (list) => $injector.get('ListActionsService').deprecateList(list));

      // drag and drop
      const listDndInProgress$ = ObservableValue<boolean>(false);
      // Shared by lists and workspaces. Dragging is off during a search, because the visible rows
      // are then only a selection and a position among them says nothing about the position in the
      // full list.
      const dragOptions = {
        direction: 'vertical',
        axis: 'y',
        mirrorContainer: document.body,
        animationDuration: 200,
        moves: isQueryEmpty,
      } as const;
      // A row carries the `uuid` of its list, but the cache asks for the numeric id. A row whose
      // list is not found passes `undefined` on as the id.
      const canPlaceRow = (row: Element, workspaceId: number) => {
        const listId = lists$.getValue().find(({ uuid }) => uuid === row.getAttribute('list-uuid'))?.id;
        return WorkspacesAndListsLiveCache.canPlaceList({ listId, workspaceId });
      };
      const listDndConfig: DragAndDropConfiguration = {
        name: 'tavrin-navigation-list-dnd',
        options: {
          ...dragOptions,
          // Replaces the shared condition with a stricter one: a row can only be picked up if at
          // least one workspace would take it. Otherwise the user could start a drag that has
          // nowhere to end.
          moves: (row) => isQueryEmpty() && workspaces$.getValue().some(({ id }) => canPlaceRow(row, id)),
          // Asked for each container under the row. The attribute is text, so it is converted
          // before it is compared with ids.
          accepts: (row, container) => canPlaceRow(row, Number(container.getAttribute('workspace-id'))),
        },
        on: {
          drag: () => listDndInProgress$.setValue(true),
          // A drag without a drop ends here. After a drop, the flag is cleared only when the
          // attempt to save has finished.
          cancel: () => listDndInProgress$.setValue(false),
          // At this point the row has already moved in the model: `target` is the list array of
          // the receiving workspace and `targetIndex` the new position in it.
          async 'drop-model'(_event, _row: JQLite, container: JQLite, _source: JQLite, { target, targetIndex }: ModelDrop<List>) {
            // The id is read from the container, since the dropped list may still name its former
            // workspace.
            const isStored = await moveDroppedList({ target, targetIndex, targetWorkspaceId: Number(container.attr('workspace-id')) });
            // if the change was not saved, the row returns to its old position
            if (!isStored) readContent();
            // Comes after the possible reset, so that the drag counts as in progress until the
            // rows have their final order.
            listDndInProgress$.setValue(false);
          },
        },
      };
      const workspaceDndConfig: DragAndDropConfiguration = {
        name: 'tavrin-navigation-workspace-dnd',
        options: dragOptions,
        inProgressClass: 'tavrin-navigation-workspace-dnd-in-progress',
        on: {
          'drop-model'(_event, _row, _container, _source, { target }: ModelDrop<WorkspaceOrSharedLists>) {
            // The group of shared lists is shown among the workspaces but is not one of them, so
            // its id must not get into the saved order.
            const shownIds = target.filter(({ isSharedListsWorkspace }) => !isSharedListsWorkspace).map(({ id }) => id);
            // Users who have never sorted their workspaces have no saved order yet.
            const saved = AuthenticationService.getUserSettings().sortedWorkspaceIds ?? [];
            // The visible workspaces are only those of this edition, so the others have to be
            // carried over. If 3 and 1 are shown in this order and [9, 1, 8, 3] was saved, [3, 1,
            // 9, 8] is stored. Saving only the visible ids would lose the order of the rest.
            AuthenticationService.updateUserSettings({ sortedWorkspaceIds: mergeOrder(shownIds, saved) }).catch(readContent);
          },
        },
      };

      // Extends the controller itself, which the template knows as `navigationController`.
      // `Object.assign` returns the same object, so functions on the scope can call its methods
      // through `navigation`.
      const navigation = Object.assign(this, {
        workspacesWithListsAreLoading$: SelectedOrganizationService.isLoading$,
        selectedWorkspace$,
        selectedList$,
        view$,
        currentUser$: AuthenticationService.currentUser$,
        workspacesAndListsOfCurrentApp$: ownContent$.readOnly(),
        /** The workspaces and lists that match the search field. */
        foundWorkspaces$: computed($scope, [ownContent$, query$], findByName),
        recentLists$: SelectedOrganizationService.recentLists$,
        query$,
        globalSearchIsActive$: ObservableValue<boolean>(false),
        showRecentLists$: computed(
          $scope,
          [workspaces$, AuthenticationService.userSettings$],
          (workspaces) =>
            TavrinAddonService.areRecentListsVisibleInNavigationBarListsMenu() &&
            workspaces.reduce((count, { lists }) => count + lists.length, 0) >= TavrinRecentListsService.getMinNumberOfLists(),
        ),
        showGlobalCalendarLink$,
        showUserTagsLink$,
        showUserAssignmentsLink$,
        showUserFilesLink$,
        listDndInProgress$: listDndInProgress$.readOnly(),

        isOnMobile,
        isOnMobilePhone,
        defaultListIconClassNames: TavrinControlsShared.defaultListIconClassNames,
        getUserTagsIcon: () => userAddons.USER_TAGS.iconClassNames,
        getUserAssignmentsIcon: () => userAddons.USER_ASSIGNMENTS.iconClassNames,
        userCalendarAddonName: userAddons.USER_CALENDAR.name,
        userTagsAddonName: userAddons.USER_TAGS.name,
        userAssignmentsAddonName: userAddons.USER_ASSIGNMENTS.name,
        userFileAddonName: userAddons.USER_FILES.name,

        // Opens a list, or loads it again if it is already open. Calls without an event skip the
        // checks and always navigate.
        goToOrReloadList({ list, event }: { list: List; selectedList?: List | null; event?: JQuery.TriggeredEvent }) {
          // the click was for a button in the row, or opens the link in another tab
          if (event?.isDefaultPrevented?.() || (event && TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event))) return;
          // The row is a link, so without this the browser would follow its address in addition to
          // the router. It must come after the check above, which leaves the default in place for
          // links opened in a new tab.
          event?.preventDefault();
          // Without `reload`, the router would do nothing for a click on the list that is already
          // shown.
          TavrinUrlService.goToListState({ listShortId: list.shortId, listName: list.name, options: { reload: true } });
        },
        deprecateList,
        openListAccessDialog,
        openListSettingsDialog,
        openAddEntryDialogForList,
        openWorkspaceModal: ({ workspace }: { workspace: Workspace }) =>
          TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace }),
        // Answers at once from the loaded workspaces, without a request. If the workspace is not
        // among them, a translated text takes the place of its name.
        getWorkspaceNameForWorkspaceOfList: ({ list }: { list: List }) =>
          WorkspacesAndListsLiveCache.allWorkspacesById$.getValue()[list.workspaceId]?.name ?? $translate.instant('ERRORS.NOT_FOUND.NAME'),
        // Builds the menu when it is requested, so that the rights are those of this moment. The
        // members and settings are offered to everyone, adding and archiving only with the right
        // to do so. Somebody who may archive but not add gets members, settings and archive, in
        // this order.
        async getMenuForList(list: List) {
          // Both rights are asked for at the same time, and the menu waits for the slower answer.
          // If one request fails, no menu is opened.
          const [mayAdd, mayArchive] = await Promise.all([
            hasRight(TavrinStore, list, 'createListEntries'),
            hasRight(TavrinStore, list, 'deprecateList'),
          ]);
          const adding: SheetAction = {
            title: $translate.instant('NAVIGATION.LIST_MENU.ADD_ENTRY'),
            iconClassNames: 'tvi tvi-add',
            // Wrapped here because the function itself rejects when its dialog is cancelled, and
            // nothing waits for the result of a menu item.
            onClick: () => ignoringCancel(openAddEntryDialogForList)(list),
          };
          const archiving: SheetAction = {
            title: $translate.instant('BUTTONS.DEPRECATE'),
            iconClassNames: 'tvi tvi-archive',
            destructive: true,
            // Already wrapped where it is defined, so it needs no `ignoringCancel` here.
            onClick: () => deprecateList(list),
          };
          return TavrinUiActionSheet([
            ...(mayAdd ? [adding] : []),
            {
              title: $translate.instant('NAVIGATION.LIST_MENU.MEMBERS'),
              iconClassNames: 'tvi tvi-3members-o',
              onClick: () => ignoringCancel(openListAccessDialog)(list),
            },
            {
              title: $translate.instant('NAVIGATION.LIST_MENU.SETTINGS'),
              iconClassNames: 'tvi tvi-settings',
              onClick: () => ignoringCancel(openListSettingsDialog)(list),
            },
            ...(mayArchive ? [archiving] : []),
          ]);
        },

        showRecentListsAddonSettings: showSettingsOf(userAddons.RECENT_LISTS),
        showUserCalendarAddonSettings: showSettingsOf(userAddons.USER_CALENDAR),
        showUserFilesAddonSettings: showSettingsOf(userAddons.USER_FILES),
        showUserTagsAddonSettings: showSettingsOf(userAddons.USER_TAGS),
        showUserAssignmentsAddonSettings: showSettingsOf(userAddons.USER_ASSIGNMENTS),

        // Reads the selection by itself instead of taking it as a parameter. Without a selected
        // workspace, the id is compared with `undefined` and the result is an empty class.
        getClassForWorkspace: ({ id }: Pick<Workspace, 'id'>) =>
          id === selectedWorkspace$.getValue()?.id ? 'tavrin-navigation-bar-lists-menu_selected-workspace' : '',
        // The selected list is compared by id, but the previous screen by short id, because the
        // history only keeps the parameters of the state. The state has to be `list` as well, as
        // other states may have a parameter of the same name.
        getClassNamesForList: ({ selectedList, list }: { selectedList?: List | null; list: List }) =>
          classNames(selectedList?.id === list.id, lastStateName === 'list' && lastListShortId === list.shortId),
        getClassNamesForUserView: ({
          selectedView,
          viewType,
        }: {
          selectedView?: { type: ViewType } | null;
          /**
           * The key of a view leads to two values: its type, which is compared with the selected
           * view, and the name of its state, which is compared with the last one.
           */
          viewType: keyof typeof userViewModi;
        }) => classNames(selectedView?.type === userViewModi[viewType], lastStateName === userViewStates[viewType]),

        listDndConfig,
        workspaceDndConfig,
      });

      // Decides whether a list from another edition is presented as its workspace. The three
      // functions for foreign lists below all ask here, so that icon data, title and subtitle
      // describe the same thing. A workspace that is not in `workspacesById$` gives `undefined`,
      // and the list then stands for itself.
      const isWorkspaceShownFor = (list: List) => {
        const workspace = workspacesById$.getValue()[list.workspaceId];
        return workspace && SharedAppLogic.shouldDisplayWorkspaceForList(list) ? workspace : undefined;
      };
      // These values are read directly from the scope, unlike those on the controller.
      expose($scope, {
        /** Rows can be dragged to another workspace. */
        navigationScope: $scope,
        supportsDashboards: appConfig.get('supportsDashboards'),
        // `inherit: false` keeps parameters of the current screen out of the link.
        getWorkspaceHref: ({ shortId }: Workspace) => $state.href('workspace', { workspaceShortId: shortId }, { inherit: false }),
        userViewLinks$: computed(
          $scope,
          userViews.map(({ isShown$ }) => isShown$),
          (...areShown) =>
            [...getEditionUserViews(appConfig), ...userViews.filter((_view, index) => areShown[index])].map((view) => ({
              ...view,
              href: $state.href(view.state),
            })),
        ),
        openUserView({ state }: { state: string }, event: JQuery.TriggeredEvent) {
          // As with lists, a click that was already handled, or that is meant for a new tab, is
          // left alone. The event is required here.
          if (event.isDefaultPrevented() || TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
          // Stops the browser from following the link, since the router opens the state in the
          // next step.
          event.preventDefault();
          $state.go(state);
        },
        /** The selected workspace is a parameter, so that the class is updated when it changes. */
        getClassForWorkspace: (workspace: Workspace, _selected: Workspace | null) => navigation.getClassForWorkspace(workspace),
        workspacesById$,
        // lists that others have shared belong to their organization
        hasSeveralOrganizations$: computed($scope, [SelectedOrganizationService.selectableOrganizations$], ({ length }) => length > 1),
        listsByForeignAppType$: foreignLists$,
        areThereAnyListsFromAnotherApp$: computed($scope, [foreignLists$], (lists) => Object.keys(lists).length > 0),
        userViewModi,
        workspaceVisibility,
        GlobalResourceSearchDialog: makeDialog('GlobalResourceSearchDialog'),
        ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
        getListHref: ({ shortId, name }: List) => TavrinUrlService.getListHref({ listShortId: shortId, listName: name }),
        getWorkspaceName: SharedAppLogic.getWorkspaceName,
        getAppShortName: SharedAppLogic.getAppShortName,
        getPrivateChatUser: SharedAppLogic.getPrivateChatUser,
        isPrivateChatWorkspace: SharedAppLogic.isPrivateChatWorkspace,
        getAppIconClassNames: SharedAppLogic.getAppIconClassNames,
        getForeignListResource: (list: List) => isWorkspaceShownFor(list) ?? list,
        // For a list "Lectures" in a workspace "School", the title is the name of the workspace if
        // that is shown, and "Lectures" otherwise.
        getForeignListTitle: (list: List) => {
          const workspace = isWorkspaceShownFor(list);
          return workspace ? SharedAppLogic.getWorkspaceName(workspace) : list.name;
        },
        // Names the workspace only where the title does not: "Lectures" gets the subtitle
        // "School". An unknown workspace gives an empty subtitle.
        getForeignListSubTitle: (list: List) =>
          isWorkspaceShownFor(list) ? '' : (workspacesById$.getValue()[list.workspaceId]?.name ?? ''),
      });
    },
  ),
});
