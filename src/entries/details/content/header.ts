/*
 * Feeds the bar above an open entry: it turns the observables handed in by the surrounding dialog
 * into display values and click handlers on the scope. Computed values such as the title and the
 * task data follow changes of the list, its fields or the entry, while the handlers read the
 * current entry at the moment of the click. Two states live here, whether the user is subscribed
 * and where a moved entry is now. Both are filled by asynchronous lookups, so the template first
 * sees false and null.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { apps } from '../../../shared/editions';
import type { List, ListElement, ListEntry, MovedEntry } from '../../../shared/records';
import { isOfEdition } from '../../../shared/utils/isOfEdition';
import type { DialogPage } from '../../../ui/contracts';
import type { ListEntryRecurrence } from '../../contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;

interface Bindings {
  scrollTop$: Observable<number>;
  list$: Observable<List>;
  listElements$: Observable<ListElement[]>;
  listEntry$: Observable<ListEntry>;
  $dialog: DialogPage;
  /**
   * Without it, the template gets a `recurrenceRule$` that holds null, so it can read the rule in
   * either case.
   */
  recurrenceLogic?: ListEntryRecurrence;
  onEntryTitleClicked(): void;
  /**
   * Leaving it out counts as true; an explicit false is what hides the checkbox.
   */
  showTaskCheckbox?: boolean;
  offerCreateChecklist: boolean;
  offerDeleteForNonDeprecatedEntries: boolean;
}

/** Scroll position in pixels from which the title is out of view, so that the header shows it. */
const scrollTopBreakpointForEntryTitle = 50;

/** The bar above the details of an entry, with its position in the list and its actions. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogHeader', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-header',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'ListModelService',
      'SharedAppLogic',
      'SubscriptionService',
      'TavrinShareService',
      'TavrinStore',
      'TavrinUrlService',
      'appConfig',
      'followEntryNeighbours',
      'globals',
      'makeEntryActions',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'utils',
    ],
    (
      $attrs,
      $scope,
      $translate,
      AuthenticationService,
      CollectionService,
      ListModelService,
      SharedAppLogic,
      SubscriptionService,
      TavrinShareService,
      TavrinStore,
      TavrinUrlService,
      appConfig,
      followEntryNeighbours,
      { appType },
      makeEntryActions,
      tavgularComponentBindings,
      isOnMobile,
      isOnMobilePhone,
      utils,
    ) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        scrollTop$: '<',
        list$: '<',
        listElements$: '<',
        listEntry$: '<',
        $dialog: '*dialog',
        recurrenceLogic: '?*',
        onEntryTitleClicked: '&',
        showTaskCheckbox: '?*',
        offerCreateChecklist: '!*',
        offerDeleteForNonDeprecatedEntries: '!*',
      });
      const list$ = bindings.list$;
      const listElements$ = bindings.listElements$;
      const listEntry$ = bindings.listEntry$;

      const elementcategoryMap = TavrinStore.getEcMap();
      const elementcategories = Object.values(elementcategoryMap);

      // The text stays unescaped because `shareEntryLink` also puts it into the link and the
      // shared message, where escaped characters would show up literally.
      const displayString$ = computed(
        $scope,
        [list$, listEntry$],
        (list, { displayString, id }) =>
          CollectionService.getDisplayStringContainer(displayString, id, { list, escapeHtmlAndAngular: false }).displayString,
      );

      /* ------------------------------------------------------------ subscription */

      const isSubscribed$ = ObservableValue(false);
      // An archived entry counts as not subscribed without any request, since the condition ends
      // at `!deprecated_at`. This is the one place that writes `isSubscribed$` after its creation.
      async function updateIsSubscribed() {
        const { listId, id, deprecated_at } = listEntry$.getValue();
        // treat an unknown state as not subscribed
        isSubscribed$.setValue(!deprecated_at && (await SubscriptionService.isUserSubscribedToEntry(listId, id).catch(() => false)));
      }
      // In an app without entry subscriptions no request is made, and `isSubscribed$` keeps its
      // initial false.
      if (appConfig.get('supportsListEntrySubscriptions')) {
        void updateIsSubscribed();
        // A change only triggers a new lookup; its details are not used. The value returned by
        // `onChange` ends the listening, so it has to be handed to the scope, or the service would
        // keep calling a closed header.
        onScopeEnd($scope, SubscriptionService.onChange(updateIsSubscribed));
      }
      // Blocks subscribing but not unsubscribing: for an archived entry, (false, entry) gives true
      // and (true, entry) gives false. The second argument does not matter while the user is
      // subscribed.
      const isSubscribeButtonDisabled = (isSubscribed: boolean, entry: ListEntry) => !isSubscribed && Boolean(entry.deprecated_at);

      /* ------------------------------------------------------------ other editions */

      /** Returns the edition that owns the list, or the running one if the list belongs to it too. */
      function findAppOfList(list: List) {
        // This check comes first, so the user stays in the running edition even if another one is
        // tagged as the owner.
        if (isOfEdition(list, appType)) return apps[appType];
        // A list without tags, or with tags of which none is the owner's, falls back to the
        // running edition.
        return apps[list.resourceTags?.find(({ isOwner }) => isOwner)?.appType ?? appType];
      }

      /* ------------------------------------------------------------ moved entries */

      /** Where the entry is now, if the user can open it there. */
      const moved$ = ObservableValue<MovedEntry | null>(null);
      // An entry that is not marked as moved needs no request, and setting null also clears a
      // target found for an earlier state of the entry. The lookup goes by `uuid`, not by the id
      // within the list.
      async function findMoved({ uuid, isMoved }: ListEntry) {
        moved$.setValue(isMoved ? await ListModelService.findMovedEntry(uuid) : null);
      }
      onScopeEnd($scope, listEntry$.stream(findMoved));

      // The order of the keys matters: `bindings` is spread first, so that the later
      // `showTaskCheckbox`, in which undefined has become true, replaces the raw binding.
      expose($scope, {
        ...bindings,
        moved$,
        openMoved: () => TavrinUrlService.goToEntryState({ ...moved$.getValue(), includeView: false }),
        ...makeEntryActions(bindings),
        showTaskCheckbox: bindings.showTaskCheckbox !== false,
        scrollTopBreakpointForEntryTitle,
        isOnMobile,
        isOnMobilePhone,
        elementcategoryMap,
        elementcategories,
        currentUser: AuthenticationService.currentUser,
        getListName: SharedAppLogic.getListName,
        entryNameSingular: utils.getListEntryNameForList({ list: list$.getValue() }),
        entryNamePlural: utils.getListEntryNameForList({ list: list$.getValue(), plural: true }),
        supportsListEntrySubscriptions: appConfig.get('supportsListEntrySubscriptions'),
        supportsMovingEntriesBetweenLists: appConfig.get('supportsMovingEntriesBetweenLists'),
        recurrenceRule$: bindings.recurrenceLogic?.rule$ ?? ObservableValue(null),
        displayString$,
        subheaderController: followEntryNeighbours($scope, list$, listEntry$),
        taskData$: computed(
          $scope,
          [list$, listElements$],
          (list, listElements) => utils.getTaskData({ list, listElements, elementcategories }) ?? null,
        ),
        // Conditions that do not hold leave a falsy item in the array, which adds no class. The
        // bar floats from just above one pixel: a `scrollTop` of 1 gives no floating class, 2
        // does. The title appears in the bar much later, at `scrollTopBreakpointForEntryTitle`.
        getClassNamesForHeader: ({ scrollTop, listEntry }: { scrollTop: number; listEntry: ListEntry }) => [
          scrollTop > 1 && 'tavrin-entry-detail-popup-subheader--floating',
          listEntry.deprecated_at && 'tavrin-details-view-deprecated-listentry',
        ],

        isSubscribed$,
        isSubscribeButtonDisabled,
        // Explains a disabled button, and gives undefined while the button can be used. A moved
        // entry gets its own text instead of the advice to restore it first.
        getTitleForSubscribeButton: (isSubscribed: boolean, entry: ListEntry) =>
          isSubscribeButtonDisabled(isSubscribed, entry)
            ? $translate.instant(entry.isMoved ? 'DETAILS_VIEW.ENTRY_IS_MOVED' : 'DETAILS_VIEW.RESTORE_BEFORE_SUBSCRIBE')
            : undefined,
        // Does not touch `isSubscribed$` itself: the displayed state changes when
        // `updateIsSubscribed` runs again after a change reported by the service. Returning the
        // promise lets the caller wait for the request.
        toggleSubscription() {
          const { listId, id, deprecated_at } = listEntry$.getValue();
          if (isSubscribed$.getValue()) return SubscriptionService.unsubscribeMeFromEntry(listId, id);
          // Repeats the rule of the disabled button, so that calling the handler in another way
          // does not subscribe to an archived entry either.
          return deprecated_at ? undefined : SubscriptionService.subscribeMeToEntry(listId, id);
        },
        UnsubscribeFromEntryDialog: SubscriptionService.UnsubscribeFromEntryDialog,

        shareEntryLink() {
          const entry = listEntry$.getValue();
          if (!entry) return undefined;
          const text = displayString$.getValue();
          // The link is absolute because it is opened outside the app, and it leaves out the view,
          // so that it depends on the entry alone.
          const link = TavrinUrlService.getEntryHref({
            listShortId: list$.getValue().shortId,
            entryAllId: entry.shortId,
            entryName: text,
            includeView: false,
            absolute: true,
          });
          return TavrinShareService.shareLink({ link, text });
        },
        toggleDocked: () => (bindings.$dialog.docked$.getValue() ? bindings.$dialog.undock() : bindings.$dialog.dock()),
        openListInAppropriateApp: (list: List) => TavrinUrlService.openListInApp({ list, app: findAppOfList(list) }),
      });
    },
  ),
});
