/*
 * Loads the entries of the open notebook and derives what the outline shows: the pages, the tree,
 * the tasks and the counts. When a notebook opens, its elements and entries are loaded into shared
 * observables, and the field elements found among them decide how values are read from an entry.
 * The task list attached to the notebook is followed in the same way, in a scope of its own that
 * is replaced when another list is attached. Counts and colours combine both lists. The getters
 * read the current values when called, so computed values must name what the getters depend on.
 */
import { groupBy, isEmpty } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, loadResource, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListElement, ListEntry, Uuid } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { findByResourceTag, getTaskData, isTaskDone } from '../../../shared/utils/entries/tasks';
import { followAllEntries } from '../../entryData/allEntries';
import { followTree } from '../../entryData/followTree';
import { isConnected, sortByPath } from '../../entryData/tree';
import { deriveWhileUsed } from '../../packing/restingMemory';
import type { QuilloryEntriesService } from '../contracts';

const appType = 'quillory';
const byUuid = (entries: readonly ListEntry[]): ReadonlyMap<Uuid, ListEntry> => new Map(entries.map((entry) => [entry.uuid, entry]));

lazyModule('tavrin.viewModi.outline').factory(
  'QuilloryEntriesService',
  inject(
    ['$rootScope', 'NotificationService', 'QuilloryCurrentNotebookService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
    ($rootScope, { minimalNewNotifications$ }, notebook, TavrinStore, { allListsById$ }): QuilloryEntriesService => {
      const root = $rootScope.$new();
      const listElements$ = ObservableValue<ListElement[]>([]);
      const connectedListEntries$ = ObservableValue<ListEntry[]>([]);
      const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
      const taskListElements$ = ObservableValue<ListElement[]>([]);
      const taskListEntriesByUuid$ = ObservableValue(byUuid([]));
      // Does nothing until a notebook has been opened, which then puts its own function here.
      let reload = () => {};

      /* ----------------------------------------------------------------------- fields */

      const findTagged = (elements: readonly ListElement[], tag: string) => findByResourceTag(elements, { appType, tag });
      const followRole = (tag: string) => computed(root, [listElements$], (elements) => findTagged(elements, tag));
      // The element tagged as 'subpages' is preferred, and the category is the fallback for lists
      // without that tag.
      const findTree = (elements: readonly ListElement[]) =>
        findTagged(elements, 'subpages') ??
        elements.find((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Subentries');
      const findPrimary = (elements: readonly ListElement[]) => elements.find(({ isPrimary }) => isPrimary);
      const subentriesElement$ = computed(root, [listElements$], findTree);
      const primaryElement$ = computed(root, [listElements$], findPrimary);
      const selfReferencingMirrorElement$ = followRole('mentionsMirror');
      const taskElement$ = followRole('attachedTasks');

      // These getters look up the field element on each call. If the element or the value is
      // missing they give an empty text or an empty array, so callers need no check for null.
      const getText = (entry: ListEntry) => getEntryValue(entry, primaryElement$.getValue(), 'text') ?? '';
      const getParentUuids = (entry: ListEntry) => getEntryValue(entry, subentriesElement$.getValue(), 'parents') ?? [];
      const getTaskUuids = (entry: ListEntry) => getEntryValue(entry, taskElement$.getValue(), 'references') ?? [];
      // A page is an entry without parents. A missing entry is not a page.
      const isListEntryAPage = (entry?: ListEntry | null) => Boolean(entry && getParentUuids(entry).length === 0);

      /* ---------------------------------------------------------------------- entries */

      /** For values that cover all blocks: computes them on first access, and keeps them only while they are used. */
      function deriveFromEntries<Value>(derive: (entries: readonly ListEntry[]) => Value): Observable<Value> {
        const derived = deriveWhileUsed(derive);
        const getValue = () => derived(connectedListEntries$.getValue());
        // The value is derived again for each change of the entries, and the observer gets
        // undefined as its second argument, since no earlier value is kept for it.
        const onChange: Observable<Value>['onChange'] = (observer) => connectedListEntries$.onChange(() => observer(getValue(), undefined));
        const stream: typeof onChange = (observer) => {
          // Unlike `onChange`, a stream reports the present value first and then the changes.
          observer(getValue(), undefined);
          return onChange(observer);
        };
        const value$: Observable<Value> = { getValue, onChange, stream, readOnly: () => value$ };
        return value$;
      }
      const connectedListEntriesByUuid$ = deriveFromEntries(byUuid);
      // Lists every block below an ancestor, not just its children. With page P, A in P, and B in
      // A, the parents of B are [P, A], so P gets [A, B] and A gets [B]. The uuids keep the order
      // of the entries, and a block with nothing below it has no key.
      const descendentsPerEntry$ = deriveFromEntries((entries) => {
        const descendents = new Map<Uuid, Uuid[]>();
        for (const entry of entries) {
          for (const parent of getParentUuids(entry)) {
            const known = descendents.get(parent);
            if (known) known.push(entry.uuid);
            else descendents.set(parent, [entry.uuid]);
          }
        }
        return descendents;
      });
      const pages$ = computed(root, [connectedListEntries$], (entries) => entries.filter(isListEntryAPage));
      const find = (uuid?: Uuid | null) => (uuid ? connectedListEntriesByUuid$.getValue().get(uuid) : undefined);

      // Used for both the notebook and its task list. All that is started here belongs to the
      // given scope and ends with it.
      function loadList(scope: angular.IScope, listId: number) {
        const model = TavrinStore.elements({ listId });
        onScopeEnd(scope, followTree(TavrinStore, listId));
        return {
          elements: loadResource(scope, model, () => model.load()),
          entries: followAllEntries(scope, TavrinStore.entries({ listId })),
        };
      }

      notebook.whileOpen((scope, list) => {
        const { elements, entries } = loadList(scope, list.id);
        reload = () => {
          elements.reload();
          void entries.reload();
        };
        // The entries depend on the tree element, so they are worked out again when either
        // arrives. The state follows that of the entries once the elements are there; before that
        // it is 'failed' or 'loading', depending on the elements.
        onScopeEnd(
          scope,
          elements.value$.onChange((loaded) => listElements$.setValue(loaded ?? [])),
          ObservableValue.stream([subentriesElement$, entries.listEntries$], (tree, all) => {
            // Without a tree element there is no way to tell which entries are connected, so none
            // are shown.
            const connected = tree ? all.filter((entry) => isConnected(entry, tree)) : [];
            connectedListEntries$.setValue(tree ? sortByPath(connected, tree) : []);
          }),
          ObservableValue.stream([elements.value$, elements.hasFailed$, entries.loadState$], (loaded, hasFailed, state) =>
            state$.setValue(loaded ? state : hasFailed ? 'failed' : 'loading'),
          ),
          () => {
            // Back to 'loading' before the entries are emptied, so that the empty list is not
            // taken for a notebook that has loaded without blocks.
            state$.setValue('loading');
            connectedListEntries$.setValue([]);
            listElements$.setValue([]);
          },
        );
      });

      /* ------------------------------------------------------------------------ tasks */

      const taskList$ = computed(root, [taskElement$, allListsById$], (element, lists) => lists[element?.elementData.childList?.id ?? 0]);
      let followedTasks: angular.IScope | undefined;
      computed(root, [taskList$], (list) => list?.id).onChange((listId) => {
        // The old scope ends and both values are emptied before the next list is followed. Tasks
        // of the previous list would otherwise stay visible until the new ones arrive, or for good
        // if there is no new list.
        followedTasks?.$destroy();
        taskListElements$.setValue([]);
        taskListEntriesByUuid$.setValue(byUuid([]));
        if (listId) followTasks(listId);
      });
      function followTasks(listId: number) {
        // A child of the service's scope instead of the notebook's, since it has to end when the
        // attached list changes.
        followedTasks = root.$new();
        const { elements, entries } = loadList(followedTasks, listId);
        onScopeEnd(
          followedTasks,
          elements.value$.onChange((loaded) => taskListElements$.setValue(loaded ?? [])),
          entries.listEntries$.onChange((tasks) => taskListEntriesByUuid$.setValue(byUuid(tasks))),
        );
      }

      const taskData$ = computed(root, [taskList$, taskListElements$], (list, listElements) =>
        list ? getTaskData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()), appType }) : null,
      );
      function isDone(task: ListEntry) {
        const taskData = taskData$.getValue();
        // Until the task data is there, every task counts as open.
        return Boolean(taskData && isTaskDone(task, taskData));
      }
      // Tasks that are not loaded are left out, so the result can be shorter than the uuids of the
      // entry.
      const getTasks = (entry: ListEntry) => getTaskUuids(entry).flatMap((uuid) => taskListEntriesByUuid$.getValue().get(uuid) ?? []);
      // The task element is named as a source because `getTaskUuids` reads it. Without it, the
      // result would be stale when the element arrives after the entries.
      const entriesWithTasks$ = computed(root, [connectedListEntries$, taskElement$], (entries) =>
        entries.filter((entry) => getTaskUuids(entry).length),
      );
      // `getTasks` and `isDone` read the last two through `getValue`, which creates no dependency.
      // Leaving them out would keep old counts when a task is completed.
      const whatTasksDependOn = [entriesWithTasks$, taskListEntriesByUuid$, taskData$] as const;

      /* ----------------------------------------------------------------------- counts */

      /** Counts for an entry and all its ancestors. An item that several blocks share counts once. */
      function countUpwards(entries: readonly ListEntry[], getItems: (entry: ListEntry) => readonly unknown[]) {
        // Sets are collected instead of numbers, so that a shared item is not added twice. If A
        // contains B, A has task t, and B has t and u, then A ends with {t, u} and the count 2,
        // where adding up would give 3. Entries with nothing to count, in themselves or below, get
        // no key.
        const items = new Map<Uuid, Set<unknown>>();
        for (const entry of entries) {
          for (const item of getItems(entry)) {
            for (const uuid of [...getParentUuids(entry), entry.uuid]) items.set(uuid, (items.get(uuid) ?? new Set()).add(item));
          }
        }
        return new Map([...items].map(([uuid, { size }]) => [uuid, size]));
      }
      const notificationsById$ = computed(root, [minimalNewNotifications$], (all) => groupBy(all, 'listEntryId'));
      // An entry without an id has no notifications, and the lookup is skipped.
      const getNotifications = ({ id }: ListEntry) => (id && notificationsById$.getValue()[id]) || [];
      // With no notifications at all, there is no need to go through the blocks.
      const entriesWithNotifications$ = computed(root, [connectedListEntries$, notificationsById$], (entries, byId) =>
        isEmpty(byId) ? [] : entries.filter((entry) => getNotifications(entry).length),
      );

      return {
        connectedListEntries$,
        connectedListEntriesByUuid$,
        connectedListEntriesAreLoading$: computed(root, [state$], (state) => state === 'loading'),
        hasLoadFailed$: computed(root, [state$], (state) => state === 'failed'),
        // Wrapped in a function, because `reload` is replaced whenever a notebook opens. Passing
        // it directly would hand out the empty one from the start.
        reload: () => reload(),
        pages$,
        descendentsPerEntry$,

        listElements$,
        subentriesElement$,
        primaryElement$,
        selfReferencingElement$: followRole('mentions'),
        selfReferencingMirrorElement$,
        taskElement$,
        filesElement$: followRole('files'),
        diaryDateElement$: followRole('diaryDate'),
        contentVerifiedAtElement$: followRole('contentVerifiedAt'),

        taskList$,
        taskListElements$,
        taskListEntriesByUuid$,
        taskData$,
        taskListOpenTasksCount$: computed(
          root,
          [taskListEntriesByUuid$, taskData$],
          (tasks) => [...tasks.values()].filter((task) => !isDone(task)).length,
        ),
        openTasksCountPerConnectedEntryIncludingDescendents$: computed(root, whatTasksDependOn, (entries) =>
          countUpwards(entries, (entry) => getTasks(entry).filter((task) => !isDone(task))),
        ),
        statusColorPerEntry$: computed(root, whatTasksDependOn, (entries, _tasks, taskData) => {
          const stages = taskData?.listElement.elementData.predefinedCategories;
          const colors = new Map<Uuid, string>();
          for (const entry of entries) {
            // The colour comes from the first loaded task of the entry and the first category of
            // that task. Further tasks have no influence, and an entry without a task or a
            // matching stage is left out of the map.
            const [stageId] = getEntryValue(getTasks(entry)[0], taskData?.listElement, 'categories') ?? [];
            const color = stageId && stages?.find(({ id }) => id === stageId)?.colorHex;
            if (color) colors.set(entry.uuid, color);
          }
          return colors;
        }),
        notificationCountPerEntry$: computed(
          root,
          [entriesWithNotifications$],
          (entries) => new Map(entries.map((entry) => [entry.uuid, getNotifications(entry).length])),
        ),
        notificationCountPerEntryIncludingDescendents$: computed(root, [entriesWithNotifications$], (entries) =>
          countUpwards(entries, getNotifications),
        ),

        find,
        // Uuids without a connected entry are dropped, and null gives an empty array.
        findAll: (uuids) => (uuids ?? []).flatMap((uuid) => find(uuid) ?? []),
        // The title must match exactly, including case and blanks. If several pages share it, the
        // first one is returned.
        findPageByTitle: (title) => pages$.getValue().find((page) => getText(page) === title),
        getText,
        getParentUuids,
        getChildUuids: (entry) => getEntryValue(entry, subentriesElement$.getValue(), 'references') ?? [],
        // Covers all levels below the entry, whereas `getChildUuids` reads the references stored
        // in the entry itself.
        getDescendentUuids: ({ uuid }) => descendentsPerEntry$.getValue().get(uuid) ?? [],
        getReferrerUuids: (entry) => getEntryValue(entry, selfReferencingMirrorElement$.getValue(), 'references') ?? [],
        getTaskUuids,
        // A page has depth 0, and a block directly on it has depth 1.
        getDepth: (entry) => getParentUuids(entry).length,
        isListEntryAPage,
        // The first parent is the outermost one, which is the page. The result is null for a
        // missing entry, or when that page is not among the connected entries.
        getPageForEntry: (entry) => (entry && (isListEntryAPage(entry) ? entry : find(getParentUuids(entry)[0]))) ?? null,
        // The primary element of the task list is used here, since tasks have other fields than
        // the notebook. Until it is loaded, the display string stands in.
        getTaskTitle: (task) => getEntryValue(task, findPrimary(taskListElements$.getValue()), 'text') ?? task.displayString ?? '',
        isTaskDone: isDone,
      };
    },
  ),
);
