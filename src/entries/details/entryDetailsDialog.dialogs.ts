import { sortBy } from 'lodash-es';
import { getCurrentKey } from '../../binding/focus';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Activity, List, ListElement, ListEntry } from '../../shared/records';
import { unescapeHtml } from '../../shared/utils/html';
import { flag, validateParameters } from '../../shared/utils/validateParameters';
import { followScrolling } from './scrolling';
import { makeTitles } from './titles';

const describe = (collapsed: boolean, scrollDownInitially: boolean) =>
  ({
    listEntry: { type: 'object' },
    list: { type: 'object' },
    reloadListEntry: flag(false),
    closeOnStateChange: flag(true),
    collapsed: flag(collapsed),
    scrollDownInitially: flag(scrollDownInitially),
    replyToActivity: { type: ['object', 'null'], default: null },
    showActivities: flag(true),
  }) as const;
type Parameters = ReturnType<typeof validateParameters<ReturnType<typeof describe>>>;

const { NONE, COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;
const mode = activityModes.LIST_ENTRY;

const makeController = (
  { list, closeOnStateChange, scrollDownInitially, replyToActivity, showActivities }: Parameters,
  openTitle: ReturnType<typeof makeTitles>,
) =>
  inject(
    [
      '$dialog',
      '$element',
      '$injector',
      '$q',
      '$rootScope',
      '$scope',
      '$timeout',
      'AuthenticationService',
      'ChatInputLogic',
      'CollectionService',
      'ControlService',
      'EntryServiceArrowNavigation',
      'ListEntryRecurrenceLogic',
      'ListEntryRemindersLogic',
      'NotificationService',
      'ObservableValue',
      'TavrinActivityService',
      'TavrinFileService',
      'TavrinOrganizationService',
      'TavrinShortcutLogic',
      'TavrinStore',
      'TavrinUrlService',
      'WorkspacesAndListsLiveCache',
      'initialListElements',
      'initialListEntry',
      'FieldControls',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
      'utils',
    ],
    (
      $dialog,
      $element,
      $injector,
      $q,
      $rootScope,
      $scope,
      $timeout,
      AuthenticationService,
      ChatInputLogic,
      CollectionService,
      ControlService,
      controls,
      ListEntryRecurrenceLogic,
      ListEntryRemindersLogic,
      NotificationService,
      ObservableValue,
      TavrinActivityService,
      TavrinFileService,
      TavrinOrganizationService,
      TavrinShortcutLogic,
      TavrinStore,
      TavrinUrlService,
      WorkspacesAndListsLiveCache,
      initialListElements,
      initialListEntry,
      FieldControls,
      isOnMobile,
      isOnMobilePhone,
      tavrinLazyLoad,
      utils,
    ) => {
      const elementcategoryMap = TavrinStore.getEcMap();
      const elementcategories = Object.values(elementcategoryMap);

      /* ------------------------------------------------------------ closing */

      const isControlEdited = () =>
        controls.selectedControl?.data(controls.DATA_SCOPE)?.controlMode$.getValue() === controls.ControlModi.EDIT;

      $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
        if (reasonToClose === $dialog.reasonsToClose.stateChange && !closeOnStateChange) return;
        // the key takes back what was typed into the control
        if (reasonToClose === $dialog.reasonsToClose.escKeyPress && isControlEdited()) return;
        if (isSubmit) resolve();
        else reject(reasonToClose);
      });

      /* ------------------------------------------------------------ the entry, its list and its fields */

      const listEntry$ = ObservableValue<ListEntry>(initialListEntry);
      const { listId, uuid } = initialListEntry;
      const entryModel = TavrinStore.entry({ listId, uuid });
      onScopeEnd(
        $scope,
        entryModel.subscribe((entry) => listEntry$.setValue(entry)),
      );

      const list$ = ObservableValue<List>(list as List);
      onScopeEnd(
        $scope,
        TavrinStore.list({ id: list$.getValue().id }).subscribe((changed) => list$.setValue(changed)),
      );

      const reloadListEntry = async () => {
        try {
          listEntry$.setValue(await entryModel.load());
        } catch (error) {
          console.info(error); // what is shown stays
        }
      };

      const chooseElements = (elements: readonly ListElement[]) =>
        sortBy(
          elements.filter(({ elementcategory }) => !elementcategoryMap[elementcategory]?.isStatic),
          'sortOrder',
        );
      ControlService.init(initialListElements);
      const listElements$ = ObservableValue<ListElement[]>(chooseElements(initialListElements));
      onScopeEnd(
        $scope,
        TavrinStore.elements({ listId }).subscribe(({ elements, added }) => {
          listElements$.setValue(chooseElements(elements));
          // so that the entry has the keys of the new fields
          if (added?.length) void reloadListEntry();
        }),
      );
      const listElementsWithoutPrimary$ = computed($scope, [listElements$], (elements) => elements.filter(({ isPrimary }) => !isPrimary));

      const actions = $injector.get('makeEntryActions')({ list$, listElements$, listEntry$, $dialog });

      const title = openTitle();
      onScopeEnd(
        $scope,
        ObservableValue.stream([listEntry$, list$], ({ displayString, id }, currentList) => {
          const container = CollectionService.getDisplayStringContainer(unescapeHtml(displayString ?? ''), id, {
            list: currentList,
            escapeHtmlAndAngular: false,
          });
          title.show(container.displayString, currentList.name);
        }),
      );
      onScopeEnd($scope, title.end);

      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-collection-listentries-deleted', (_event, entries: readonly ListEntry[] = []) => {
          if (entries.some((entry) => entry.uuid === uuid && entry.listId === listId)) $dialog.cancel();
        }),
      );

      /* ------------------------------------------------------------ keys */

      const shortcuts = TavrinShortcutLogic(
        `entry-details-${$scope.$id}`,
        // Docked, the arrow keys belong to the view beside the details.
        () => ($dialog.docked$.getValue() && getCurrentKey()?.startsWith('Arrow') ? null : 'detailsViewPopupOrModalScope'),
        () => true,
        (action, event) => {
          if (action.type === 'SWITCH_ITEM') {
            // a field that has just got the focus gets the keys a moment later
            if ($dialog.docked$.getValue() || event.target?.matches?.(':read-write')) return;
            const entry = listEntry$.getValue();
            const next = action.direction === -1 ? CollectionService.getPreviousEntry(entry) : CollectionService.getNextEntry(entry);
            if (next) TavrinUrlService.goToEntryState({ entryAllId: next.shortId ?? next.uuid, entryName: next.displayString });
          }
          if (action.type === 'TOGGLE_MODE') {
            event.preventDefault();
            if ($dialog.docked$.getValue()) $dialog.undock();
            else $dialog.dock();
          }
          if (action.type === 'PRINT_ENTRY') {
            event.preventDefault();
            ignoreCancel(actions.PrintEntryDialog().then((dialog) => dialog.open()));
          }
        },
      );
      if (!isOnMobile) {
        const keydown = utils.getNamespaceEventsFn(`entryDetails${$scope.$id}`)('keydown');
        const page = angular.element(window) as JQuery<any>;
        page.on(keydown, (event: any) => shortcuts.handleKey(event));
        shortcuts.requestExclusiveKeyAccess();
        onScopeEnd($scope, () => {
          page.off(keydown);
          shortcuts.releaseExclusiveKeyAccess();
        });
        onScopeEnd(
          $scope,
          $dialog.docked$.onChange((isDocked, wasDocked) => {
            if (isDocked || !wasDocked) return;
            // the window that the dialog has now got asks for the keys too: the details stand above it
            $timeout(() => {
              if (($scope as any).$$destroyed) return;
              shortcuts.releaseExclusiveKeyAccess();
              shortcuts.requestExclusiveKeyAccess();
            });
          }),
        );
      }

      /* ------------------------------------------------------------ notifications and comments */

      const ofEntry = { listId, listEntryId: initialListEntry.id };
      if (NotificationService.getNewNotificationsCount(ofEntry) > 0) NotificationService.markAsRead(ofEntry);

      const workspace$ = computed($scope, [WorkspacesAndListsLiveCache.allWorkspaces$, list$], (workspaces, { workspaceId }) =>
        workspaces?.find(({ id }) => id === workspaceId),
      );
      const organization$ = computed($scope, [workspace$, TavrinOrganizationService.organizationsById$], (workspace, organizationsById) =>
        workspace?.organizationId ? organizationsById[workspace.organizationId] : undefined,
      );

      const chatInputLogic = ChatInputLogic({ list$, listEntry$, workspace$ });
      if (replyToActivity) chatInputLogic.replyTo$.setValue(replyToActivity as Activity);

      const supportedActivityFilters$ = computed($scope, [organization$], (organization) =>
        TavrinActivityService.areSystemActivitiesHiddenInModeForOrganization({ organization, mode })
          ? [COMMENTS]
          : [NONE, COMMENTS, SYSTEM_MESSAGES],
      );
      const selectedActivityFilter$ = computed(
        $scope,
        [supportedActivityFilters$, AuthenticationService.userSettings$],
        (supported, settings) => {
          const stored = (settings[TavrinActivityService.getActivityFilterSettingsKey(mode)] as typeof NONE | undefined) ?? NONE;
          return supported.includes(stored) ? stored : supported[0];
        },
      );

      const scrolling = followScrolling({ $scope, ObservableValue, chatInputLogic });
      const { scrollDown, showScrollDownButton$ } = scrolling;
      const showNewActivitiesIndicator$ = ObservableValue(false);
      // at the end there is nothing new below
      onScopeEnd(
        $scope,
        showScrollDownButton$.onChange((isShown) => !isShown && showNewActivitiesIndicator$.setValue(false)),
      );

      onScopeEnd(
        $scope,
        chatInputLogic.onCommentCreated((comment) => {
          $timeout(() => {
            if (selectedActivityFilter$.getValue() === COMMENTS) scrollDown(true);
            else {
              const element = $element.find(`[activity-uuid="${comment.uuid}"]`);
              if (element.length > 0) utils.scrollIntoView({ element, animationDuration: 300 });
            }
          });
        }),
      );

      /* ------------------------------------------------------------ files */

      async function uploadFilesForEntry(files: readonly File[]) {
        const entry = listEntry$.getValue();
        if (!list$.getValue() || !entry) return;
        const element = await $injector
          .get('ListElementGenerator')
          .getOrCreateFileElementForList({ list: list$.getValue(), elementcategories });
        await $injector
          .get('TavrinFileUploadService')
          .uploadFilesForEntry({ listId: entry.listId, elementUUID: element.uuid, entryUUID: entry.uuid, files });
      }
      onScopeEnd(
        $scope,
        TavrinFileService.onFilesPasted((files) => {
          if (controls.selectedControl || !shortcuts.hasKeyListenerAccess()) return;
          // whoever uploads tells of failures
          uploadFilesForEntry(files).catch((error) => console.info(error));
        }),
      );

      /* ------------------------------------------------------------ fields of the list */

      const addElementExampleIsDismissed$ = ObservableValue(
        AuthenticationService.isGuest() || AuthenticationService.getUserSettings().addElementExampleInDetailsViewDismissed === true,
      );
      const listElementHandler = {
        addElementExampleIsDismissed$,
        dismissAddElementExample() {
          addElementExampleIsDismissed$.setValue(true);
          AuthenticationService.updateUserSettings({ addElementExampleInDetailsViewDismissed: true });
        },
        learnMoreAboutElements: () =>
          TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.tutorials)),
      };

      const recurrenceLogic = ListEntryRecurrenceLogic({ list$, elements$: listElements$, entry$: listEntry$ });
      const absoluteRemindersLogic = ListEntryRemindersLogic({ list$, listEntry$ });
      onScopeEnd($scope, () => {
        recurrenceLogic.destroy();
        absoluteRemindersLogic.destroy();
      });

      expose($scope, {
        ...FieldControls,
        ...scrolling,
        isOnMobile,
        isOnMobilePhone,
        elementcategoryMap,
        elementcategories,
        currentUser: AuthenticationService.currentUser,
        getIconClassNamesForListElement: CollectionService.getIconClassNamesForListElement,
        getIconClassNamesForElementcategory: CollectionService.getIconClassNamesForElementcategory,

        listEntry$: listEntry$.readOnly(),
        list$,
        listElements$,
        listElementsWithoutPrimary$,
        taskData$: computed(
          $scope,
          [list$, listElements$],
          (currentList, listElements) => utils.getTaskData({ list: currentList, listElements, elementcategories }) ?? null,
        ),
        reloadListEntry,
        listElementHandler,
        recurrenceLogic,
        recurrenceRule$: recurrenceLogic.rule$,
        absoluteRemindersLogic,
        canRemind: AuthenticationService.isRegistered(),

        showActivities,
        chatInputLogic,
        supportedActivityFilters$,
        selectedActivityFilter$,
        showChatContent$: computed($scope, [selectedActivityFilter$], (filter) => filter === COMMENTS),
        hideActivityTimestamps$: computed($scope, [organization$], (organization) =>
          TavrinActivityService.isActivityTimestampHiddenForOrganization({ organization }),
        ),
        showNewActivitiesIndicator$,
        updateFilterSettings: (filter: number) => TavrinActivityService.updateActivityFilterSettings({ filter, mode }),
        onActivitiesAdded(activities: readonly Activity[]) {
          const comments = activities.filter(({ type }) => type === activityTypes.TYPE.COMMENT);
          const isByMe = ({ userId }: Activity) => userId === AuthenticationService.getCurrentUserId();
          if (comments.length > 0 && showScrollDownButton$.getValue() && !comments.some(isByMe)) showNewActivitiesIndicator$.setValue(true);
        },
        onChatInitialLoadComplete() {
          if (scrollDownInitially) $timeout(() => scrollDown());
        },

        uploadFilesForEntry,
        createChecklist: actions.createChecklist,
        canConfigureElements$: $scope.setupObservableValue<boolean>(
          TavrinStore.currentUser().setupObservablePermissions({
            listId,
            workspaceId: list$.getValue().workspaceId,
            permissions: ['updateListElements'],
          }),
        ),
        ElementSettingsChange: (_event: unknown, element: ListElement) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ElementDetailsDialog',
          )({ list: list$.getValue(), elements: listElements$.getValue(), element, entry: listEntry$.getValue() }),
        openElementSettingsAdd: () =>
          tavrinLazyLoad
            .makeDialog(
              'tavrin.dialogs',
              'CreateListElementDialog',
            )({ list: list$.getValue(), elements: listElements$.getValue(), selectableElementcategories: elementcategories })
            .then((dialog) => dialog.open())
            // closed without a new field
            .catch(() => $q.resolve(null)),
      });
    },
  );

/** One entry with everything that belongs to it. */
lazyModule('tavrin.dialogs').factory(
  'EntryDetailsDialog',
  inject(
    ['EntryService', 'TavrinStore', 'TavrinTitleService', 'TavrinUiDialogService', 'appConfig', 'tavrinLazyLoad'],
    (EntryService, TavrinStore, TavrinTitleService, TavrinUiDialogService, appConfig, tavrinLazyLoad) => {
      const openTitle = makeTitles(TavrinTitleService);
      return (options) => {
        const parameters = validateParameters(
          options,
          describe(appConfig.get('EntryDetailsDialog.collapsed'), appConfig.get('EntryDetailsDialog.scrollDownInitially')),
        );
        const { list, listEntry, reloadListEntry } = parameters;

        return TavrinUiDialogService.createDialog({
          templateUrl: '/lazy-modules/tavrin.dialogs/entry-details-dialog',
          // not shown: it names the dialog for screen readers
          title: unescapeHtml(listEntry.displayString ?? '') || list.name,
          showHeader: false,
          isForm: false,
          dialogClassNames: ['tavrin-entry-details-dialog'],
          shouldCloseOnClickOutsideInInlineMode: EntryService.shouldCloseEntryDetailsOnClickOutsideInInlineMode,
          resolve: {
            FieldControls: inject([], () =>
              tavrinLazyLoad.load('tavrin.collection.entry', ['FieldControls']).then((loaded) => loaded.FieldControls),
            ),
            initialListElements: inject([], () => TavrinStore.elements({ listId: list.id }).load()),
            initialListEntry: inject([], () =>
              reloadListEntry ? TavrinStore.entry({ listId: listEntry.listId, uuid: listEntry.uuid }).load() : listEntry,
            ),
          },
          controller: makeController(parameters, openTitle),
        });
      };
    },
  ),
);
