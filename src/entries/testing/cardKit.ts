/*
 * Sets up an injector in which real modules run on a store and services that the test controls.
 * Changes travel from the returned functions through the shared emitters to whatever has
 * subscribed to the store. In the other direction, actions sent to the store end up in dispatched,
 * where the test can inspect them. The two directions are not connected: dispatching an action
 * changes no entry, so a test that expects a reaction has to trigger the change itself.
 */
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import '../card';
import { ObservableValue } from '../../binding/observableValue';
import '../../framework/styleSheets';
import { testInjector } from '../../framework/testing';
import type { List, ListElement, ListEntry } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { escapeHtml } from '../../shared/utils/html';
import type { QueuedAction } from '../../shell/contracts';

/**
 * A subscription that reports nothing. It still returns a function, so that subscribers can end it
 * as usual.
 */
const never = () => () => {};

/**
 * The cast hides that just these properties exist; code that reads another one gets undefined.
 */
export const list = { id: 1, shortId: 'list', workspaceId: 5, name: 'Errands', resourceTags: [] } as unknown as List;

/**
 * A store with one list, whose changes the test triggers. The cards and lists under test are the real ones, and the test has to
 * import their areas.
 */
export function cardKit(listElements: ListElement[], provide: NonNullable<Parameters<typeof testInjector>[0]>['provide'] = {}) {
  // Emitters behind the store's subscriptions. They are created once per kit, so every call of
  // entries() or elements() subscribes to the same one.
  const entries = ChangeCallbackMixin<any>();
  const fields = ChangeCallbackMixin<any>();
  const queueChanges = ChangeCallbackMixin();
  // getQueue hands out this very array, so it has to be changed in place and not replaced.
  const queue: QueuedAction[] = [];
  const dispatched: any[] = [];
  // Builds a plain description of an action without running it. For example, entry({ uuid: 'a'
  // }).update({ title: 'b' }) gives the name 'update', the identifiers { uuid: 'a' } and the
  // payload { title: 'b' }.
  const action =
    (name: string, identifiers: object) =>
    (payload: object = {}) => ({ name, identifiers, payload });
  // Reaches the code under test through hasPermissionsStream. The one-time checks hasPermissions
  // and checkPermissions succeed regardless of this value.
  const mayEdit$ = ObservableValue(true);
  const highlightedFilterStrings$ = ObservableValue<Record<number, string[]>>({});

  const TavrinStore: Record<string, any> = {
    getEcMap: () => ecMap,
    whenEcMapReady: Promise.resolve(ecMap),
    getQueue: () => queue,
    // Compares nothing but the uuid, so queued actions in a test need identifiers, even if the
    // rest is left out.
    getQueuedActionsFor: ({ identifiers }: any) => queue.filter((queued) => queued.identifiers.uuid === identifiers.uuid),
    onQueueChange: queueChanges.onChange,
    onConnectionChanged: never,
    list: () => ({ subscribe: never }),
    // Loading gives the elements that the kit was created with, even after changeFields has
    // reported others.
    elements: () => ({ subscribe: fields.onChange, load: () => Promise.resolve(listElements) }),
    entries: () => ({
      subscribe: entries.onChange,
      onReloadNeeded: never,
      // Filters let every entry through, so a test decides by its changes alone which entries
      // appear.
      applyFilterSync: ({ listEntries }: any) => listEntries,
      tryToMatchFilter: ({ listEntry }: any) => Promise.resolve(listEntry),
    }),
    entry: (identifiers: object) => ({
      load: () => Promise.resolve({ ...identifiers, deprecated_at: null }),
      update: action('update', identifiers),
      create: action('create', identifiers),
      reorder: action('reorder', identifiers),
      createSubentry: action('createSubentry', identifiers),
    }),
    currentUser: () => ({
      hasPermissions: () => Promise.resolve(true),
      checkPermissions: () => Promise.resolve(),
      hasPermissionsStream: () => ({ subscribe: (observer: () => void) => mayEdit$.stream(observer) }),
    }),
    accesses: () => ({ subscribe: never }),
    // Records the action itself but resolves with a shallow copy of its payload, so adding
    // properties to the result does not alter the record.
    dispatch(sent: any) {
      dispatched.push(sent);
      return Promise.resolve({ ...sent.payload });
    },
  };

  // The test's own provide is spread last and wins over a default of the same name. It replaces
  // that service as a whole, so methods that are still needed must be repeated.
  const injector = testInjector({
    modules: [
      'tavgular',
      'tavrin.constants',
      'tavrin.libraries',
      'kelbro.globals',
      'kelbro.utils',
      'tavrin.apps',
      'tavrin.shortcut',
      'tavrin.ui',
      'tavrin.viewModi',
      'tavrin.collection',
      'kelbro.ui.controls',
      'tavrin.localization',
    ],
    provide: {
      TavrinStore,
      AuthenticationService: {
        currentUser: { id: 1 },
        getCurrentUserId: () => undefined,
        getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm', decimalFormat: 1 }),
      },
      TextfieldControlService: { isMarkdownReady$: ObservableValue(true), convertRichText: (text: string) => text.replace(/<[^>]*>/g, '') },
      // Escapes first, because the added mark tags would otherwise be escaped too. Of several
      // terms, the first alone is marked, at each place where it occurs.
      highlightMultipleFilter: (text: string, terms: string[]) => escapeHtml(text).replaceAll(terms[0], `<mark>${terms[0]}</mark>`),
      mobileAppIsPaused$: ObservableValue(false),
      SessionStorageService: { getItem: () => null, setItem: () => {} },
      LocalStorageService: { getItem: () => null, setItem: () => {}, getKeys: () => [] },
      TextDrafts: { getKeys: () => [], get: () => null, set: () => {}, remove: () => {} },
      ListFilterService: { highlightedFilterStrings$ },
      TavrinUrlService: { getEntryHref: ({ entryAllId }: any) => `/i/list/${entryAllId}`, goToEntryState: () => {} },
      NotificationService: { getNewNotificationsCount: () => 0, onChange: never },
      ReminderService: { getReminders: () => [], onChange: never },
      TavrinAddonService: { getUserAddon: () => ({ enabled: false }) },
      TavrinColorfulEntriesService: { requestColorsForList: never, getColorfulCategoryId: () => null },
      TavrinUserTagsService: {
        tagAssignments$: ObservableValue([]),
        getTagsForListEntry: () => [],
        onTagsChanged: never,
        onTagAssignmentsChanged: never,
        getIconForAssignedTag: () => '',
        getIconForUnassignedTag: () => '',
      },
      TavrinFileService: {
        imageUrl: () => '',
        canBeShownAsImage: () => true,
        onFilesPasted: never,
        shouldPastedTextBeIgnored: () => false,
      },
      TavrinUiSrcPool: { load: ({ src }: any) => Promise.resolve(src) },
      TavrinRest: {},
      SoundService: { isSoundEnabled: () => false },
      globals: { appType: 'fendra', isMobileApp: false },
      TavrinMobileService: { accessoryBarIsVisible$: ObservableValue(false) },
      TavrinMobileHapticFeedbackService: { isSupported: () => false },
      tavrinIsInsideAnIframe: false,
      tavrinIsOnMobile: false,
      tavrinIsOnMobilePhone: false,
      tavrinIsOnTouchScreen: false,
      ...provide,
    },
  });

  return {
    injector,
    dispatched,
    highlightedFilterStrings$,
    mayEdit$,
    /** Triggers changes of the list's entries in the format of the data SDK. */
    change: (changes: { added?: ListEntry[]; changed?: ListEntry[]; removed?: ListEntry[] }) => {
      // Subscribers run synchronously, and the digest then brings their new values to the page
      // before the test goes on.
      entries.triggerChange(changes);
      injector.get('$rootScope').$digest();
    },
    changeFields(elements: ListElement[]) {
      fields.triggerChange({ elements });
      injector.get('$rootScope').$digest();
    },
    // Replaces the whole queue, so a call without arguments empties it. Unlike change, it starts
    // no digest.
    setQueue(...queued: Partial<QueuedAction>[]) {
      queue.splice(0, queue.length, ...(queued as QueuedAction[]));
      queueChanges.triggerChange();
    },
    // Lets a test check that cards and lists end their subscriptions to entries; other
    // subscriptions are not counted.
    entrySubscriptions: () => entries.getSubscriptionCount(),
  };
}
