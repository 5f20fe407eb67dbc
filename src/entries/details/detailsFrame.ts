/** Shared logic of the entry details and the task details: options, keys, comments, recurrence and reminders. */

import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { offerDrafts } from '../../binding/texts/offerDrafts';
import { getCurrentKey } from '../../binding/utils/focus';
import { type Injectables, type Injector, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Activity, List, ListElement, ListEntry } from '../../shared/records';
import { unescapeHtml } from '../../shared/utils/html';
import { newCommentPart } from '../../shared/utils/texts/textPlace';
import { flag, typed, type ValidatedParameters, validateParameters } from '../../shared/utils/validateParameters';
import type { DialogOptions, DialogPage } from '../../ui/contracts';
import type { OpenedEntry } from '../contracts';
import { followScrolling } from './scrolling';
import { showCommentOfNotification } from './showComment';

const describe = (collapsed: boolean, scrollDownInitially: boolean) =>
  ({
    listEntry: typed<OpenedEntry>('object'),
    list: typed<List>('object'),
    reloadListEntry: flag(false),
    closeOnStateChange: flag(true),
    collapsed: flag(collapsed),
    scrollDownInitially: flag(scrollDownInitially),
    replyToActivity: { ...typed<Activity | null>('object', 'null'), default: null },
    editTitle: flag(false),
    showActivities: flag(true),
  }) as const;
export type DetailsParameters = ValidatedParameters<ReturnType<typeof describe>>;

const { NONE, COMMENTS, SYSTEM_MESSAGES } = activityTypes.FILTER;
const mode = activityModes.LIST_ENTRY;

/** It is not visible, but names the dialog for screen readers. */
const getTitle = ({ displayString }: Pick<OpenedEntry, 'displayString'>, list: List) => unescapeHtml(displayString ?? '') || list.name;

/** The controller gets `FieldControls`, `initialListElements` and `initialListEntry` injected. */
export function createDetailsDialog(
  $injector: Injector,
  options: Parameters<Injectables['EntryDetailsDialog']>[0],
  describeLayout: (parameters: DetailsParameters) => DialogOptions,
) {
  const appConfig = $injector.get('appConfig');
  const TavrinStore = $injector.get('TavrinStore');
  const parameters = validateParameters(
    options,
    describe(appConfig.get('EntryDetailsDialog.collapsed'), appConfig.get('EntryDetailsDialog.scrollDownInitially')),
  );
  const { list, reloadListEntry } = parameters;
  const listEntry = ObservableValue.isObservable(parameters.listEntry)
    ? (parameters.listEntry.getValue() as ListEntry)
    : parameters.listEntry;

  return $injector.get('TavrinUiDialogService').createDialog({
    listId: list.id,
    title: getTitle(listEntry, list),
    showHeader: false,
    isForm: false,
    dialogClassNames: ['tavrin-entry-details-dialog'],
    shouldCloseOnClickOutsideInInlineMode: $injector.get('EntryService').shouldCloseEntryDetailsOnClickOutsideInInlineMode,
    resolve: {
      FieldControls: inject([], () =>
        $injector
          .get('tavrinLazyLoad')
          .load('tavrin.collection.entry', ['FieldControls'])
          .then((loaded) => loaded.FieldControls),
      ),
      initialListElements: inject([], () => TavrinStore.elements({ listId: list.id }).load()),
      initialListEntry: inject([], () =>
        reloadListEntry ? TavrinStore.entry({ listId: listEntry.listId, uuid: listEntry.uuid }).load() : listEntry,
      ),
    },
    templateUrl: '/lazy-modules/tavrin.dialogs/details-frame',
    ...describeLayout(parameters),
  });
}

/** Scrolls docked details that have the focus themselves. The browser only does that for an element inside of the scrolled part. */
function scrollByKey(event: JQuery.TriggeredEvent, details: HTMLElement) {
  const isOfPanel = event.target.matches?.('[role="region"]') && event.target.contains(details);
  if (!isOfPanel || event.isDefaultPrevented() || event.ctrlKey || event.metaKey || event.altKey) return;
  const body = details.querySelector('.tavrin-entry-detail-popup-body');
  if (!body) return;
  const isBack = event.key === 'PageUp' || (event.key === ' ' && event.shiftKey);
  if (!isBack && event.key !== 'PageDown' && event.key !== ' ') return;
  event.preventDefault();
  body.scrollBy({ top: isBack ? -body.clientHeight : body.clientHeight });
}

interface Details {
  $injector: Injector;
  $scope: angular.IScope;
  $element: JQLite;
  $dialog: DialogPage;
  parameters: DetailsParameters;
  /** The key of the template for the fields, which are shown between the title and the comments. */
  fieldsTemplate: string;
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  listEntry$: ReadOnlyObservableValue<ListEntry>;
  /** The filters to offer, unless the organization hides system activities. The first one is the default. */
  activityFilters: readonly number[];
}

/** Except for `shortcuts`, the result belongs on the dialog's scope. */
export function setUpDetails({
  $injector,
  $scope,
  $element,
  $dialog,
  parameters,
  fieldsTemplate,
  list$,
  listElements$,
  listEntry$,
  activityFilters,
}: Details) {
  const { scrollDownInitially, replyToActivity, showActivities } = parameters;
  const $timeout = $injector.get('$timeout');
  const AuthenticationService = $injector.get('AuthenticationService');
  const CollectionService = $injector.get('CollectionService');
  const NotificationService = $injector.get('NotificationService');
  const TavrinActivityService = $injector.get('TavrinActivityService');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const utils = $injector.get('utils');
  const actions = $injector.get('makeEntryActions')({ list$, listElements$, listEntry$, $dialog });

  /* ------------------------------------------------------------ the end of the entry */

  const $rootScope = $injector.get('$rootScope');
  const { listId, uuid } = listEntry$.getValue();
  /** Offers comments, items and subentries that are typed but not added, because their inputs disappear with the entry. */
  const offerNewItems = ({ displayString = '' }: ListEntry, hasComments = false) =>
    offerDrafts(
      $injector,
      (place) => place.uuid === uuid && place.isNew === true && !(hasComments && place.part === newCommentPart),
      displayString,
      uuid,
    );
  const closeIf = (isGone: (entry: ListEntry) => boolean) => (_event: unknown, entries: readonly ListEntry[] | null) => {
    if (!entries?.some((entry) => entry.uuid === uuid && entry.listId === listId && isGone(entry))) return;
    offerNewItems(listEntry$.getValue());
    $scope.$broadcast('tavrin-entry-details-entry-deleted', listEntry$.getValue());
    $dialog.cancel();
  };
  onScopeEnd(
    $scope,
    listEntry$.onChange((entry, former) => {
      const isArchived = entry.deprecated_at && !former?.deprecated_at;
      // users can restore what they have archived themselves, with what they were typing, unless it is now in another list
      const canReturn = entry.deprecated_by === AuthenticationService.getCurrentUserId() && !entry.isMoved;
      // archived entries still take comments, unless they are in another list now
      if (isArchived && !canReturn) offerNewItems(entry, !entry.isMoved);
    }),
    // the user sees the text, and above it that the entry is in the archive. The copy of a moved entry is not where work continues.
    $rootScope.$on('tavrin-text-saved-in-archive', (event, entryUuid) => {
      if (entryUuid === uuid && !listEntry$.getValue().isMoved) event.preventDefault();
    }),
    $rootScope.$on(
      'tavrin-collection-listentries-deleted',
      closeIf(() => true),
    ),
    // A new entry without an id was never saved. The user has undone or discarded it, so there is nothing to restore from the archive.
    $rootScope.$on(
      'tavrin-collection-listentries-removed',
      closeIf(({ deprecated_at }) => !deprecated_at && !listEntry$.getValue().id),
    ),
  );

  /* ------------------------------------------------------------ keys */

  const shortcuts = $injector.get('TavrinShortcutLogic')(
    `entry-details-${$scope.$id}`,
    // When the details are docked, the arrow keys belong to the view beside them.
    () => ($dialog.docked$.getValue() && getCurrentKey()?.startsWith('Arrow') ? null : 'detailsViewPopupOrModalScope'),
    () => true,
    (action, event) => {
      if (action.type === 'SWITCH_ITEM') {
        // a field that has just received the focus gets the keys a moment later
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
        void ignoreCancel(actions.PrintEntryDialog().then((dialog) => dialog.open()));
      }
    },
  );
  if (!$injector.get('tavrinIsOnMobile')) {
    const keydown = utils.getNamespaceEventsFn(`entryDetails${$scope.$id}`)('keydown');
    const page = jQuery(window);
    page.on(keydown, (event: JQuery.TriggeredEvent) => {
      shortcuts.handleKey(event);
      scrollByKey(event, $element[0]);
    });
    shortcuts.requestExclusiveKeyAccess();
    onScopeEnd($scope, () => {
      page.off(keydown);
      shortcuts.releaseExclusiveKeyAccess();
    });
    onScopeEnd(
      $scope,
      $dialog.docked$.onChange((isDocked, wasDocked) => {
        if (isDocked || !wasDocked) return;
        // the dialog has got its own window, which requests the keys as well: request them again, since the details are above it
        $timeout(() => {
          if (!$scope.$root) return;
          shortcuts.releaseExclusiveKeyAccess();
          shortcuts.requestExclusiveKeyAccess();
        });
      }),
    );
  }

  /* ------------------------------------------------------------ notifications and comments */

  const ofEntry = { listId: listEntry$.getValue().listId, listEntryId: listEntry$.getValue().id };
  if (NotificationService.getNewNotificationsCount(ofEntry) > 0) void NotificationService.markAsRead(ofEntry);

  const workspace$ = computed($scope, [$injector.get('WorkspacesAndListsLiveCache').allWorkspaces$, list$], (workspaces, { workspaceId }) =>
    workspaces?.find(({ id }) => id === workspaceId),
  );
  const organization$ = computed(
    $scope,
    [workspace$, $injector.get('TavrinOrganizationService').organizationsById$],
    (workspace, organizationsById) => (workspace?.organizationId ? organizationsById[workspace.organizationId] : undefined),
  );

  const chatInputLogic = $injector.get('ChatInputLogic')({ list$, listEntry$, workspace$ });
  if (replyToActivity) chatInputLogic.replyTo$.setValue(replyToActivity);

  const supportedActivityFilters$ = computed($scope, [organization$], (organization): readonly number[] =>
    TavrinActivityService.areSystemActivitiesHiddenInModeForOrganization({ organization, mode }) ? [COMMENTS] : activityFilters,
  );
  const selectedActivityFilter$ = computed(
    $scope,
    [supportedActivityFilters$, AuthenticationService.userSettings$],
    (supported, settings) => {
      const stored = settings[TavrinActivityService.getActivityFilterSettingsKey(mode)] ?? NONE;
      return supported.includes(stored) ? stored : supported[0];
    },
  );

  const updateFilterSettings = (filter: number) => TavrinActivityService.updateActivityFilterSettings({ filter, mode });

  const scrolling = followScrolling({ $scope, chatInputLogic });
  const { isAtEnd, scrollDown, showScrollDownButton$ } = scrolling;
  const showNewActivitiesIndicator$ = ObservableValue(false);
  // the end has been reached, so there is nothing new below
  onScopeEnd(
    $scope,
    showScrollDownButton$.onChange((isShown) => !isShown && showNewActivitiesIndicator$.setValue(false)),
  );

  onScopeEnd(
    $scope,
    chatInputLogic.onCommentCreated((comment) => {
      // the filter "changes only" would hide the new comment
      if (selectedActivityFilter$.getValue() === SYSTEM_MESSAGES) void updateFilterSettings(NONE);
      $timeout(() => {
        if (selectedActivityFilter$.getValue() === COMMENTS) scrollDown(true);
        else {
          const element = $element.find(`[activity-uuid="${comment.uuid}"]`);
          if (element.length > 0) utils.scrollIntoView({ element, animationDuration: 300 });
        }
      });
    }),
  );

  onScopeEnd(
    $scope,
    listEntry$.onChange((entry) => $dialog.setTitle(getTitle(entry, list$.getValue()))),
  );
  showCommentOfNotification({
    ...{ $scope, details: $element[0], listEntry$, canvasHeight$: scrolling.canvasHeight$ },
    commentToShow$: NotificationService.commentToShow$,
    prepare: () => selectedActivityFilter$.getValue() === SYSTEM_MESSAGES && updateFilterSettings(NONE),
    scrollTo: (row) => scrolling.scrollChatRowIntoView({ row: jQuery(row) as JQLite }),
  });

  const recurrenceLogic = $injector.get('ListEntryRecurrenceLogic')({ list$, elements$: listElements$, entry$: listEntry$ });
  const absoluteRemindersLogic = $injector.get('ListEntryRemindersLogic')({ list$, listEntry$ });
  onScopeEnd($scope, () => {
    recurrenceLogic.destroy();
    absoluteRemindersLogic.destroy();
  });

  return {
    fieldsTemplate,
    ...scrolling,
    shortcuts,
    isOnMobilePhone: $injector.get('tavrinIsOnMobilePhone'),
    createChecklist: () => holdKeysDuring(() => actions.createChecklist().catch(() => false)),
    taskData$: computed(
      $scope,
      [list$, listElements$],
      (currentList, listElements) =>
        utils.getTaskData({ list: currentList, listElements, elementcategories: Object.values(TavrinStore.getEcMap()) }) ?? null,
    ),
    recurrenceLogic,
    recurrenceRule$: recurrenceLogic.rule$,
    absoluteRemindersLogic,
    canRemind: AuthenticationService.isRegistered(),

    showActivities,
    editTitle: parameters.editTitle,
    chatInputLogic,
    supportedActivityFilters$,
    selectedActivityFilter$,
    showChatContent$: computed($scope, [selectedActivityFilter$], (filter) => filter === COMMENTS),
    hideActivityTimestamps$: computed($scope, [organization$], (organization) =>
      TavrinActivityService.isActivityTimestampHiddenForOrganization({ organization }),
    ),
    showNewActivitiesIndicator$,
    updateFilterSettings,
    onActivitiesAdded(activities: readonly Activity[]) {
      const comments = activities.filter(({ type }) => type === activityTypes.TYPE.COMMENT);
      const isByMe = ({ userId }: Activity) => userId === AuthenticationService.getCurrentUserId();
      if (comments.length === 0 || comments.some(isByMe)) return;
      // a user who is reading the newest comment sees the next one right away
      if (isAtEnd()) $timeout(() => scrollDown(true));
      else if (showScrollDownButton$.getValue()) showNewActivitiesIndicator$.setValue(true);
    },
    onChatInitialLoadComplete() {
      if (scrollDownInitially) $timeout(() => scrollDown());
    },
  };
}
