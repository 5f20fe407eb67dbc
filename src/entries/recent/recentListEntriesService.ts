import { groupBy, isEqual, pick } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListEntry, RecentListEntry } from '../../shared/records';
import { pickTitleValues } from '../card/noteTitle';
import type { TavrinRecentListEntriesService } from '../contracts';

const mostKept = 5;
const keyOf = ({ listId, uuid }: RecentListEntry) => `${listId}:${uuid}`;
const keepShown = (entry: ListEntry) =>
  ({ ...pick(entry, ['deprecated_at', 'displayString', 'id', 'listId', 'shortId', 'uuid']), ...pickTitleValues(entry) }) as ListEntry;

/**
 * The entries that the user has opened last. Their ids are stored in the user's settings, so they are available on other devices.
 */
module('tavrin.collection.entry').factory(
  'TavrinRecentListEntriesService',
  inject(
    ['$q', '$rootScope', 'AuthenticationService', 'TavrinStore'],
    ($q, $rootScope, AuthenticationService, TavrinStore): TavrinRecentListEntriesService => {
      const records$ = computed($rootScope, [AuthenticationService.userSettings$], (settings) => settings?.recentListEntries ?? [], {
        distinctUntilChanged: true,
      });
      const cache$ = ObservableValue<Record<string, ListEntry | undefined>>({});
      /** Entries that no longer exist. They are removed from the setting when it is saved next. */
      const gone = new Set<string>();

      function remember(entries: readonly ListEntry[]) {
        if (entries.length === 0) return;
        cache$.setValue({ ...cache$.getValue(), ...Object.fromEntries(entries.map((entry) => [keyOf(entry), keepShown(entry)])) });
      }

      async function load(records: readonly RecentListEntry[]) {
        try {
          remember(await TavrinStore.entries({ listId: records[0].listId }).loadViaUUID({ uuids: records.map(({ uuid }) => uuid) }));
        } catch (error) {
          // a failed request does not mean that the entries are gone
          console.info(error);
          return;
        }
        for (const key of records.map(keyOf)) if (!cache$.getValue()[key]) gone.add(key);
      }

      records$.stream((records) => {
        const missing = records.filter((record) => !cache$.getValue()[keyOf(record)] && !gone.has(keyOf(record)));
        for (const ofList of Object.values(groupBy(missing, 'listId'))) void load(ofList);
      });

      function write(wanted: readonly RecentListEntry[]) {
        const recentListEntries = wanted.filter((record) => !gone.has(keyOf(record))).slice(0, mostKept);
        gone.clear();
        if (AuthenticationService.isGuest() || isEqual(recentListEntries, records$.getValue())) return $q.resolve();
        return $q.when(AuthenticationService.updateUserSettings({ recentListEntries }, { failSilently: true, addToUndoStack: false }));
      }
      const without = (record: RecentListEntry) => records$.getValue().filter((other) => keyOf(other) !== keyOf(record));

      const update = (_event: unknown, entries: ListEntry[]) => remember(entries.filter((entry) => cache$.getValue()[keyOf(entry)]));
      $rootScope.$on('tavrin-collection-listentries-added', update);
      $rootScope.$on('tavrin-collection-listentries-changed', update);
      $rootScope.$on('tavrin-collection-listentries-removed', (_event, entries) => {
        const keys = entries.map(keyOf).filter((key) => cache$.getValue()[key]);
        for (const key of keys) gone.add(key);
        if (keys.length > 0) cache$.setValue({ ...cache$.getValue(), ...Object.fromEntries(keys.map((key) => [key, undefined])) });
      });
      $rootScope.$on('tavrin-list-removed', (_event, { list }) => {
        write(records$.getValue().filter(({ listId }) => listId !== list.id)).catch((error) => console.info(error));
      });

      return {
        recentListEntries$: computed($rootScope, [records$, cache$], (records, cache) =>
          records.flatMap((record) => cache[keyOf(record)] ?? []).filter(({ deprecated_at }) => !deprecated_at),
        ),
        setMostRecentListEntry({ listEntry: { listId, uuid } }) {
          const record = { listId, uuid };
          gone.delete(keyOf(record));
          return write([record, ...without(record)]);
        },
        deleteRecentListEntryByUuid: (record) => write(without(record)),
        clearRecentListEntries: () => write([]),
      };
    },
  ),
);
