/*
 * Loads the messages of one chat, keeps them current through live events and turns them into rows
 * grouped by day. `query$` decides both what is requested from the model and which events are let
 * in, and both ways end in `pages`, whose `activities$` feeds the rows. `groups$` combines these
 * messages with their parents and the display settings, and reuses the observable of a row that it
 * already knows. User actions exposed to the template go to the comment and message tools, to the
 * chat input or to the host. Scope end closes the subscriptions.
 */
import { keyBy, noop } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Activity, ActivityCreatedIn, ActivityFilter, Organization, Reaction, User } from '../../shared/records';
import type { ChatInput } from '../contracts';
import { makeActivityPages } from './activityPages';
import { makeChatMessages } from './chatMessages';
import { type ChatContext, getDayTitle, getGroupedReactions, getRowLayout, groupByDay, isNested, wideChatWidth } from './chatRows';
import { makeCommentTools, maxMessageLength } from './comments';
import { availableEmojis, followFailedComments, makeMessageActions } from './messageActions';
import { getPlaceModel, isComment, isInPlace, loadQueuedComments } from './place';
import { findRow, makeRowHighlighter, makeRowHolder } from './rowElements';

const { COMMENTS } = activityTypes.FILTER;
/**
 * The size of each further page. The first load uses it too, unless the host gives a `limit` or
 * the chat runs on a phone, where it is 50.
 */
const pageSize = 100;

/**
 * The optional inputs have fallbacks further down: no filter means COMMENTS, no origins means an
 * empty array, and no width counts as 0.
 */
interface Bindings {
  chatInputLogic: ChatInput;
  onChatContentLoaded(locals: { activities: readonly Activity[] }): void;
  scrollChatRowIntoView(locals: { row: JQLite; animate: boolean }): void;
  onActivitiesAdded(locals: { activities: readonly Activity[] }): void;
  onInitialLoadComplete(): void;
  limit?: number;
  createdIn$?: ReadOnlyObservableValue<ActivityCreatedIn[] | undefined>;
  activitiesFilter$?: ReadOnlyObservableValue<ActivityFilter | undefined>;
  availableWidth$?: ReadOnlyObservableValue<number>;
}

/**
 * Gives the organization of the list or, without a list, of the workspace. The value is null until
 * a lookup has succeeded. List and workspace are read at each lookup but not followed, so a new
 * lookup happens only when the organization service reports a change.
 */
function followOrganization($injector: Injector, scope: angular.IScope, { list$, workspace$ }: ChatInput) {
  const organizations = $injector.get('TavrinOrganizationService');
  const organization$ = ObservableValue<Organization | null>(null);
  function lookUp() {
    const [list, workspace] = [list$.getValue(), workspace$.getValue()];
    const lookup = list
      ? organizations.getOrganizationForList({ listId: list.id })
      : workspace && organizations.getOrganizationForWorkspace({ workspaceId: workspace.id });
    // A failed lookup sets null, so that an organization found earlier does not stay in place.
    // With neither a list nor a workspace there is no lookup, and the value is left alone.
    lookup?.then(organization$.setValue, () => organization$.setValue(null));
  }
  onScopeEnd(scope, organizations.onChange(lookUp));
  lookUp();
  return organization$.readOnly();
}

/** The messages of an entry, list or workspace, oldest first. Updates itself. */
lazyModule('tavrin.dialogs').component('tavrinChatContent', {
  templateUrl: '/templates/shared/chat/tavrin-chat-content',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$rootScope',
      '$scope',
      '$translate',
      'SharedChatService',
      'tavgularComponentBindings',
      'TavrinStore',
    ],
    ($attrs, $element, $injector, $rootScope, $scope, $translate, chat, tavgularComponentBindings, TavrinStore) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        chatInputLogic: '*',
        onChatContentLoaded: '&',
        scrollChatRowIntoView: '&',
        onActivitiesAdded: '&',
        onInitialLoadComplete: '&',
        limit: '?*',
        createdIn$: '?$',
        activitiesFilter$: '?$',
        availableWidth$: '?$',
      });
      const place = bindings.chatInputLogic;
      const { listEntry$, list$, workspace$, modus: mode } = place;
      const activityService = $injector.get('TavrinActivityService');
      const { currentUser$ } = $injector.get('AuthenticationService');
      const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
      const comments = makeCommentTools($injector);
      const messages = makeChatMessages($injector, place, comments);
      const actions = makeMessageActions($injector, place, comments);
      const distinct = { distinctUntilChanged: true };

      /* ------------------------------------------------------------------ loading */

      const areChangesHidden$ = computed($scope, [followOrganization($injector, $scope, place)], (organization) =>
        activityService.areSystemActivitiesHiddenInModeForOrganization({ organization, mode }),
      );
      // Hidden system activities win over the filter of the host: if `areHidden` is true, the
      // filter is COMMENTS whatever was bound. An empty `createdIn` stands for no restriction,
      // which `takeLive` relies on.
      const query$ = computed(
        $scope,
        [areChangesHidden$, bindings.activitiesFilter$, bindings.createdIn$],
        (areHidden, filter, createdIn) => ({ filter: areHidden ? COMMENTS : (filter ?? COMMENTS), createdIn: createdIn ?? [] }),
        distinct,
      );
      // Parents that came along with the loaded pages, by uuid. A reply can quote a message that
      // is not itself among the loaded ones, so they are kept apart from `activities$`.
      const parentActivitiesByUuid$ = ObservableValue<Record<string, Activity | undefined>>({});
      const model = getPlaceModel(TavrinStore, place);
      if (!model) throw new Error('A chat needs an entry, a list or a workspace.');

      // The query is read when a page is requested, so a new filter applies to the next request
      // without a new `pages`. For the chat of an entry `created_in` is left out, elsewhere it is
      // sent even when empty.
      const pages = makeActivityPages(async (range) => {
        const { filter, createdIn } = query$.getValue();
        const origins = mode === activityModes.LIST_ENTRY ? {} : { created_in: createdIn };
        const page = await model.loadActivities({ ...range, filter, ...origins, includeParentActivities: true });
        // Parents of earlier pages are kept, because their replies are still on screen. The new
        // page is spread last, so its copy of a parent replaces an older one.
        parentActivitiesByUuid$.setValue({ ...parentActivitiesByUuid$.getValue(), ...page.parentActivitiesByUuid });
        return page;
      });
      const { activities$, thereAreMoreResults$, loading$ } = pages;

      // Queued comments are merged only after the reload has finished, so that they are added to
      // the list it produced. The returned promise covers both steps.
      async function reloadActivities() {
        await pages.reload(bindings.limit ?? (isOnPhone ? 50 : pageSize));
        pages.merge(await loadQueuedComments(TavrinStore, place));
      }

      // Merges those activities of an event that fit the current filter, the origins and this
      // place, and returns them. With the filter COMMENTS, for example, a system activity is
      // dropped, while any other filter lets it pass this first test. An event without activities
      // counts as an empty array.
      function takeLive(activities: readonly Activity[] = []) {
        const { filter, createdIn } = query$.getValue();
        const concerned = activities.filter(
          (activity) =>
            (filter !== COMMENTS || isComment(activity)) &&
            (createdIn.length === 0 || createdIn.includes(activity.created_in)) &&
            isInPlace(activity, place),
        );
        pages.merge(concerned);
        return concerned;
      }

      // The arguments are evaluated right away, so the subscriptions start here and only their
      // ends are left to the scope. Listeners on `$rootScope` would otherwise outlive this
      // component and keep merging into its list.
      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-activities-added', (_event, added) => {
          // The host hears only of additions that passed the filter. Changed activities take the
          // same way without a notice, and removed ones go to `pages` unfiltered, since there is
          // nothing to check before taking them out.
          const activities = takeLive(added);
          if (activities.length > 0) bindings.onActivitiesAdded({ activities });
        }),
        $rootScope.$on('tavrin-activities-changed', (_event, changed) => takeLive(changed)),
        $rootScope.$on('tavrin-activities-removed', (_event, removed) => pages.remove(removed ?? [])),
        query$.stream(() => void reloadActivities()),
        TavrinStore.onConnectionChanged(({ onLine }) => void (onLine && pages.hasFailed$.getValue() && reloadActivities())),
        loading$.onChange(() => setTimeout(() => $scope.$emit('tavrin-ui-scrollpane-update'))),
        ObservableValue.whenNot(loading$, () => {
          bindings.onChatContentLoaded({ activities: activities$.getValue() });
          bindings.onInitialLoadComplete();
          // The row is passed as a function, so it is searched for when the edit needs it and not
          // already at this point.
          for (const activity of activities$.getValue()) comments.resumeEdit(activity, () => findRow($element, activity.uuid));
        }),
      );

      // Starts with the current user alone, so that this name is available before the others are
      // loaded. If loading fails, `noop` leaves the map as it is.
      const usersById$ = ObservableValue<Record<number, User>>(keyBy([currentUser$.getValue() as User], 'id'));
      TavrinStore.users()
        .load()
        // comments also contain the names of their authors
        .then((users) => usersById$.setValue({ ...usersById$.getValue(), ...keyBy(users, 'id') }), noop);

      /* --------------------------------------------------------------------- rows */

      const isPrivateChat$ = computed($scope, [workspace$], chat.isPrivateChatWorkspace, distinct);
      // Only the yes or no of this comparison reaches `groups$`, so a resize that stays on one
      // side of `wideChatWidth` does not build the groups again.
      const isWide$ = computed($scope, [bindings.availableWidth$], (width = 0) => width >= wideChatWidth, distinct);
      // Uuids are only added here, so a message stays expanded for as long as the component
      // exists.
      const expandedUuids$ = ObservableValue<readonly string[]>([]);
      const activityUuidWithOpenDropdown$ = ObservableValue<string | null>(null);
      const failedActionsByActivity$ = followFailedComments($injector, $scope, place);
      // Read once, so the rows rely on the chat keeping its kind for the life of the component.
      const kindOfChat = { hasEntry: Boolean(listEntry$.getValue()), hasList: Boolean(list$.getValue()) };
      const { isEmoji } = $injector.get('TavrinUiEmojiService');
      const { canBePlayedAsAudio } = $injector.get('TavrinFileService');

      // Computes the values that the template shows for one activity. Whatever this reads must
      // also be among the `sources` in `toRow$`, or a change of it will not reach a row that
      // exists already.
      function makeRow(activity: Activity, layout: ReturnType<typeof getRowLayout>, parent: Activity | undefined, isExpanded: boolean) {
        const { message, enrichments = [], deprecated_at } = activity;
        // False for a nested message and for one with `deprecated_at`. Such a row still gets its
        // html and author, but no parent, attachments, reactions or editing.
        const isMain = !layout.isNested && !deprecated_at;
        // `isShortened` compares the length of the raw message with `maxMessageLength`, and a
        // message of exactly that length is not shortened. `isEmoji` needs a message without
        // attachments.
        return {
          ...layout,
          activity,
          parent: isMain ? parent : undefined,
          html: messages.getChatMessageHTML(activity, { isNested: layout.isNested, isExpanded }),
          prefix: layout.showPrefix ? messages.getPrefixForNestedChat(activity) : '',
          author: activityService.getActivityUser(activity),
          isShortened: isMain && !isExpanded && (message?.length ?? 0) > maxMessageLength,
          isEmoji: isMain && enrichments.length === 0 && isEmoji(message ?? ''),
          enrichments: isMain ? enrichments : [],
          reactions: isMain ? getGroupedReactions(activity.reactions, currentUser$.getValue()?.id) : [],
          hasMenu: !layout.isSystem && !deprecated_at,
          canReact: isMain && !layout.isOwn,
          canReply: !layout.isNested || Boolean(activity.listEntryUUID),
          canEdit: isMain && comments.canEdit(activity),
        };
      }
      type Row = ReturnType<typeof makeRow>;

      /** Each row is an observable that changes only with its own sources, so that an event redraws one row instead of thousands. */
      let rows = new Map<string, { row$: Observable<Row>; sources: unknown[] }>();

      // The value of `followToday` has no parameter in the callback. It is a source only so that
      // the day titles are computed again when the date changes.
      const groups$ = computed(
        $scope,
        [activities$, parentActivitiesByUuid$, expandedUuids$, isPrivateChat$, isWide$, chat.userColors$, followToday($scope)],
        (activities, parents, expanded, isPrivateChat, isWide, colors) => {
          // The layout gets either `wideChatWidth` or 0 instead of the real width, which keeps it
          // dependent on `isWide$` alone.
          const context: ChatContext = {
            ...kindOfChat,
            isPrivateChat,
            isOnPhone,
            currentUserId: currentUser$.getValue()?.id,
            availableWidth: isWide ? wideChatWidth : 0,
            hasVoiceMessage: ({ enrichments }) => enrichments?.some(({ file }) => canBePlayedAsAudio(file)),
          };
          // Loaded activities are spread last and win over parents sent with a page, because live
          // changes are merged only into the loaded ones.
          const byUuid = { ...parents, ...keyBy(activities, 'uuid') };
          // The map is filled anew on each run while the former one serves for lookups. Rows of
          // activities that are gone are thereby dropped.
          const former = rows;
          rows = new Map();

          // Called by `map` with the activities of a single day. The first message of a day has no
          // predecessor, as `ofDay[-1]` is undefined, so the layout does not depend on the day
          // before.
          function toRow$(activity: Activity, index: number, ofDay: Activity[]) {
            const layout = getRowLayout(activity, ofDay[index - 1], context);
            const parent = byUuid[activity.parentUUID ?? ''];
            const isExpanded = expanded.includes(activity.uuid);
            // Compared one by one with `===`, so the order must stay fixed. The layout is spread
            // into its values, since a newly created layout object would differ on each run and
            // redraw the row even with equal contents.
            const sources = [activity, parent, isExpanded, colors, ...Object.values(layout)];
            const known = former.get(activity.uuid);
            // A known row keeps its observable, so whoever holds it sees the new value. `makeRow`
            // runs here only for a row that is new.
            const row$ = known?.row$ ?? ObservableValue(makeRow(activity, layout, parent, isExpanded));
            // Skipped for a new row, whose observable was just made from these same values.
            if (known?.sources.some((source, at) => source !== sources[at])) row$.setValue(makeRow(activity, layout, parent, isExpanded));
            rows.set(activity.uuid, { row$, sources });
            return row$;
          }
          return groupByDay(activities).map(([day, ofDay]) => ({
            day,
            title: getDayTitle(day, (id) => $translate.instant(id)),
            rows: ofDay.map(toRow$),
          }));
        },
      );

      /* ------------------------------------------------------------------ actions */

      const highlight = makeRowHighlighter();
      const holdRow = makeRowHolder();
      const appConfig = $injector.get('appConfig');
      // The workspace of the list comes first, and the workspace of the chat is used only without
      // one. The right to check follows from `listId`: with a list it is the one for list
      // activities, otherwise the one for the workspace.
      const where = { listId: list$.getValue()?.id, workspaceId: list$.getValue()?.workspaceId ?? workspace$.getValue()?.id };
      const permission = where.listId ? 'createListActivities' : 'createWorkspaceActivities';

      const mayComment$ = followRight($scope, TavrinStore, where, permission);

      // A nested message is answered in the modal of its entry. Any other becomes the message that
      // the input of this chat replies to.
      const replyToActivity = (activity: Activity) =>
        isNested(activity, kindOfChat)
          ? actions.openEntryModal(activity, { replyToActivity: activity })
          : place.replyTo$.setValue(activity);

      expose($scope, {
        chatInputLogic: place,
        activities$,
        groups$,
        isWide$,
        loading$,
        thereAreMoreResults$,
        loadingMore$: pages.loadingMore$,
        failureTextId$: computed($scope, [pages.hasFailed$], (hasFailed) => {
          // The connection is read when `hasFailed$` changes and is not followed here. After a
          // failure, the handler of connection changes above reloads as soon as the store is
          // online.
          if (!hasFailed) return null;
          return TavrinStore.isOnline() ? 'ACTIVITIES.LOAD_FAILED' : 'ACTIVITIES.NOT_AVAILABLE_OFFLINE';
        }),
        reloadActivities,
        loadMore: () => pages.loadMore(pageSize, ({ uuid }) => holdRow($element.children()[0], findRow($element, uuid)[0])),
        creationRow$: computed(
          $scope,
          [loading$, pages.hasFailed$, thereAreMoreResults$, query$, areChangesHidden$, isPrivateChat$, usersById$],
          (isLoading, hasFailed, hasMore, { filter }, areHidden, isPrivate, usersById) =>
            isLoading || hasFailed || hasMore || filter !== COMMENTS || areHidden || isPrivate ? null : messages.getCreationRow(usersById),
        ),
        userColors$: chat.userColors$,
        getUserString: chat.getUserStringForActivity,
        getCommentDisplayString: chat.getCommentDisplayString,
        isTextSelectable: !$injector.get('tavrinIsOnMobile'),
        // Sets a new array, which makes `groups$` run again. For the expanded message `isExpanded`
        // goes from false to true and its row is rebuilt, while the other rows find their sources
        // equal and stay untouched.
        expandActivity: ({ uuid }: Activity) => expandedUuids$.setValue([...expandedUuids$.getValue(), uuid]),

        canComment$: computed($scope, [mayComment$, place.listEntry$], (mayComment, entry) => mayComment && !entry?.isMoved),
        activityUuidWithOpenDropdown$,
        onAnyDropdownInsideChatRowToggled: ({ uuid }: Activity, isOpen: boolean) =>
          activityUuidWithOpenDropdown$.setValue(isOpen ? uuid : null),
        failedActionsByActivity$,
        replyToActivity,
        // An unknown uuid does nothing, and neither does a system message or one with
        // `deprecated_at`, since their rows have no menu.
        replyToUuid(uuid: string) {
          const row = rows.get(uuid)?.row$.getValue();
          if (row?.hasMenu) void replyToActivity(row.activity);
        },
        // A parent can be known from a page without being loaded as a message. It then has no row
        // to scroll to, and the click is ignored.
        onParentActivityClicked({ parentUUID }: Activity) {
          const row = findRow($element, parentUUID ?? '');
          if (row.length === 0) return;
          bindings.scrollChatRowIntoView({ row, animate: true });
          highlight(row);
        },
        // Opens the entry of a nested message unless that entry is the one already shown. Clicks
        // on attachments and buttons are left to these, and a click during which the pointer moved
        // is ignored, as happens when text is selected.
        onChatBubbleClicked({ activity, isNested }: Row, { target }: { target: Element }) {
          const isOfOtherEntry = isNested && activity.listEntryUUID && activity.listEntryUUID !== listEntry$.getValue()?.uuid;
          if (!isOfOtherEntry || target.closest('tavrin-chat-enrichment, button')) return undefined;
          return $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick() ? undefined : actions.openEntryModal(activity);
        },
        onPrefixClicked: (activity: Activity) =>
          activity.listEntryUUID ? actions.openEntryModal(activity) : chat.openChatForActivity(activity),
        startInlineEdit: ({ uuid }: Activity) => comments.startInlineEdit(findRow($element, uuid)),
        getTextToEdit: (row$: Observable<Row>) =>
          comments.getTextToEdit(
            $scope,
            computed($scope, [row$], ({ activity }) => activity),
          ),
        updateActivityMessage: comments.saveMessage,
        deprecateActivity: comments.confirmAndDelete,
        copyToClipboard: $injector.get('utils').copyToClipboardWithToast,
        hasAudioEnrichment: actions.hasAudioEnrichment,
        downloadAudioEnrichment: actions.downloadAudioEnrichment,
        availableEmojis,
        addReactionToActivity: actions.addReactionToActivity,
        toggleReaction: actions.toggleReaction,
        usersById$,
        // Keeps the order of the reactions. A user missing from the map appears with a translated
        // placeholder, so the number of names matches the number of reactions.
        getNamesOfReactions: (reactions: Reaction[], usersById: Record<number, User>) =>
          reactions.map(({ userId }) => usersById[userId]?.displayname ?? $translate.instant('STORE.USER_NOT_CACHED')).join(', '),
        openPrivateChat: appConfig.getInContext('tavrinChatContent.openPrivateChat'),
        convertCommentToTaskLogic: appConfig.getInContext('tavrinChatContent.convertCommentToTaskLogic', { listEntry$, list$, workspace$ }),
      });
    },
  ),
});
