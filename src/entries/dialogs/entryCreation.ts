/*
 * Builds the values of a new entry from a list, a title and a date, and uploads files once the
 * entry exists. The list comes first, because its elements decide which fields the title and the
 * date fill. Nothing here creates the entry itself: the caller does that between building the
 * values and uploading the files. Where the caller's options bring their own lookup for workspaces
 * or the date field, it replaces the one used here.
 */
import { defaults, partition } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { findListWithRight } from '../../binding/followRight';
import type { Injector } from '../../framework/injectables';
import { moment } from '../../shared/dateTime';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { List, ListEntry, NewEntry } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import type { EntryDate, EntryFile, GlobalAddEntryParameters } from '../contracts';

/**
 * The first check is needed because moment(undefined) stands for the current time and would be
 * valid.
 */
export const isDateSet = ({ date }: EntryDate) => Boolean(date) && moment(date).isValid();

/** The logic of the add-entry dialog that does not depend on its UI. */
export function makeEntryCreation($injector: Injector, options: GlobalAddEntryParameters) {
  const AuthenticationService = $injector.get('AuthenticationService');
  const ListElementGenerator = $injector.get('ListElementGenerator');
  const TavrinStore = $injector.get('TavrinStore');
  const getCategories = () => Object.values(TavrinStore.getEcMap());

  const findListToFill = (lists: readonly List[]) => findListWithRight(TavrinStore, lists, 'createListEntries');

  // A list passed by the caller is taken as it is; the search through recent and other lists only
  // runs without one.
  async function findInitialList(): Promise<List | undefined> {
    if (options.selectedList) return options.selectedList;
    const recentShortIds = (AuthenticationService.getUserSettings().recentListShortIds ?? []) as string[];
    // The recent lists also include those of other editions, which must not be filled from here.
    const lists = options.getWorkspacesWithLists
      ? options.getWorkspacesWithLists().flatMap((workspace) => workspace.lists)
      : await $injector.get('WorkspacesAndListsLiveCache').getLists();
    // Keeps the order of the recent ids and drops those without a list: ids c, x, a with lists a,
    // b, c give c, a.
    const recentLists = recentShortIds.flatMap((shortId) => lists.find((list) => list.shortId === shortId) ?? []);
    // Lists of an organization that the user has hidden are the last resort: their members could read a private entry.
    const { workspacesById$ } = $injector.get('SelectedOrganizationService');
    // Recent lists appear twice, which does no harm to a search. With lists a, b, c and c as the
    // recent one, the order is c, a, b, c; if the workspace of c is not found, it becomes a, b, c,
    // c.
    const [shown, hidden] = partition([...recentLists, ...lists], ({ workspaceId }) => workspacesById$.getValue()[workspaceId]);
    return findListToFill([...shown, ...hidden]);
  }

  async function getDateValues(list: List, { date, endDate = null, hasTime, duration = null }: EntryDate) {
    const element = await (options.getDateElementForList
      ? options.getDateElementForList(list)
      : ListElementGenerator.getOrCreateDateElementForList({ list, elementcategories: getCategories() }));
    // Without a date field the entry is still created, only without its date.
    if (!element) return {};
    return $injector.get('DateControlService').convertDateEditDialogResultToEntryUpdates({
      result: { date, endDate, hasTime, duration, reminder: null },
      listElementUUID: element.uuid,
    });
  }

  return {
    async loadInitialList(): Promise<List> {
      const list = await findInitialList();
      if (!list) throw TavrinErrorCodes.NOT_FOUND;
      return list;
    },

    /** The title overrides the caller's defaults, and the date overrides both. The filter only fills empty fields. */
    async buildEntry({ list, text, date }: { list: List; text: string; date: EntryDate }): Promise<NewEntry> {
      const listElements = await TavrinStore.elements({ listId: list.id }).load();
      const primary = listElements.find(({ isPrimary }) => isPrimary);
      const entry = {
        ...$injector.get('CollectionService').getListEntryUpdateOrCreateParams({ text, list, listElements }),
        ...(primary && toEntryValues(primary, { textType: 'plain' })),
        uuid: createUuid(),
      };
      // Fills only properties that are still undefined, so a null set above stays. The date below
      // uses Object.assign instead, because it has to overwrite.
      defaults(entry, await options.getListEntryDefaults?.({ list }));
      if (isDateSet(date)) Object.assign(entry, await getDateValues(list, date));

      const filter = await options.getFilterForList?.({ listId: list.id });
      if (!filter) return entry;
      return TavrinStore.entries({ listId: list.id }).tryToMatchFilter({
        listEntry: entry,
        filter: 'buildFilterCriteria' in filter ? filter.buildFilterCriteria() : filter,
        userId: AuthenticationService.currentUser?.id,
      });
    },

    // Needs an entry that has been created. The file field is fetched once before the parallel
    // uploads, and not at all without files, so that no list gets a field for nothing.
    async uploadAndAddFilesToEntry({ list, entry, files }: { list: List; entry: ListEntry; files: readonly EntryFile[] }) {
      if (files.length === 0) return;
      const element = await ListElementGenerator.getOrCreateFileElementForList({ list, elementcategories: getCategories() });
      const model = TavrinStore.entry({ listId: list.id, uuid: entry.uuid });
      await Promise.all(
        files.map(async ({ uri, fileName: name, mimetype: type }) => {
          // Unlike a failed upload, a file that cannot be read rejects the whole call and reaches
          // the caller.
          const file = await $injector.get('TavrinMobileFileService').readFileAsBlob({ uri, name, type });
          const upload = model.uploadFile({ uuid: createUuid(), file, elementUUID: element.uuid });
          // A failed upload stays in the queue with its error, and can be retried from the entry's details.
          await TavrinStore.dispatch(upload, { manualErrorHandling: true, priority: -1 }).catch(console.warn);
        }),
      );
    },
  };
}
