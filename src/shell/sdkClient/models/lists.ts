/*
 * Builds the models for lists, entries, elements, views, files, comments and workspaces. A factory
 * takes the identifiers of a record or collection and returns an object that can combine loaders,
 * subscriptions and action builders, all made with the tools of the model kit. What is decided
 * here is which resource names, identifiers and default values belong together. An action is only
 * a description with a name, identifiers and a payload: creating it sends nothing, and the caller
 * has to dispatch it. Members are merged in the order in which they are written, so a later one
 * wins if two have the same name.
 */
import { keyBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ResourceChange } from '../../../sdk/types';
import type { Stamp } from '../../../shared/records';
import type { filterListEntries } from '../../../shared/utils/filters/filterEntries';
import { now } from '../../../shared/utils/now';
import type { ResourceModels } from '../../contracts';
import { action, type ModelKit } from './modelKit';
import { bySortOrder, bySortOrderAndUuid, makeViewStream } from './viewStream';

/** Returns a copy with the timestamps of a new record, unless it already has some. */
const withStamps = <Value extends object>(record: Value & { created_at?: Stamp; updated_at?: Stamp }) => ({
  ...record,
  created_at: record?.created_at ?? now(),
  updated_at: record?.updated_at ?? now(),
});

/**
 * The part of the resource models that is implemented here. The function below must return all of
 * these members, so a name that is added without its factory does not compile.
 */
type ListModels = Pick<
  ResourceModels,
  | 'entries'
  | 'entry'
  | 'elements'
  | 'element'
  | 'categorySortOrder'
  | 'elementcategories'
  | 'list'
  | 'listViews'
  | 'listView'
  | 'workspaceViews'
  | 'workspaceView'
  | 'userViews'
  | 'userView'
  | 'listFilters'
  | 'listFilter'
  | 'listFiles'
  | 'listFile'
  | 'activity'
  | 'workspaceActivity'
  | 'entryActivity'
  | 'workspace'
  | 'workspaces'
  | 'recurrenceRules'
  | 'recurrenceRule'
  | 'globalEntries'
  | 'globalFiles'
>;

/**
 * Only the type of the filter function is imported above. The function itself comes from the
 * caller, so this module does not load its code.
 */
interface Options extends ModelKit {
  /** The function that the SDK and the server use as well. */
  filterListEntries: typeof filterListEntries;
}

/** Creates the models for lists, their content and their views. */
export function makeListModels(kit: Options): ListModels {
  const { plain, short, long, builders, changesOf, recordOf, oneOf, broadcasts, actionBuilderFor, subscribeFor } = kit;
  // It is created once and shared by all callers. This is possible because it has no identifiers
  // that could differ between calls.
  const elementcategories = long('ELEMENTCATEGORIES', {}, 'load');

  return {
    entries(identifiers) {
      // Splits the changes of the entries into two subscriptions: those that describe what has
      // changed, and those that only ask for a reload. An event passes the check of exactly one of
      // them.
      const subscribe = <Value>(asksForReload: boolean, transform: (changes: ResourceChange['changes']) => unknown) =>
        subscribeFor<Value>({
          resource: 'LIST_ENTRIES',
          identifiers,
          // Only an exact true counts as a request to reload. An event without changes yields
          // undefined, which is not true, so it goes to the ordinary subscription.
          shouldPublish: ({ changes }) => (changes?.reloadNeeded === true) === asksForReload,
          transform: ({ changes }) => transform(changes),
        });

      return {
        ...plain(
          'LIST_ENTRIES',
          identifiers,
          'load',
          'count',
          'loadViaUUID',
          'search',
          'luceneSearch',
          'luceneSearchSubentries',
          'loadEntryUsingAllId',
          'loadAggregationsForTableView',
          'loadAggregationsForKanbanView',
          'loadForListView',
          'loadForKanbanView',
          'applyFilter',
          'tryToMatchFilter',
        ),
        // Filters entries that the caller already has, and returns the result directly instead of
        // a promise from a loader. The filter looks elements up by uuid, so the array is turned
        // into a map first: [{ uuid: 'a' }] becomes { a: { uuid: 'a' } }.
        applyFilterSync: ({ listElements, ...params }) =>
          kit.filterListEntries({ ...params, listElementsByUuid: keyBy(listElements, 'uuid') }),
        subscribe: subscribe(false, (changes) => changes),
        onReloadNeeded: subscribe(true, (changes) => changes?.user),
        ...builders(identifiers, {
          copy: 'COPY_LIST_ENTRIES',
          moveListEntriesToList: 'MOVE_LIST_ENTRIES_TO_LIST',
          bulkAction: 'BULK_ACTION_LIST_ENTRIES',
          adjustDatesForDependencies: 'ADJUST_DATES_FOR_DEPENDENCIES',
          undoStep: 'UNDO_LIST_ENTRIES_STEP',
          deprecate: 'DEPRECATE_LIST_ENTRIES',
          delete: 'DELETE_LIST_ENTRIES',
          restore: 'RESTORE_LIST_ENTRIES',
          saveVolatileSortOrder: 'SAVE_VOLATILE_LIST_SORT_ORDER',
        }),
        // Each entry gets its own uuid and timestamps, but its own values are spread last and win.
        // A key that is present with the value undefined wins as well, so leave it out to get the
        // default. This differs from withStamps, which also fills in timestamps that are null or
        // undefined.
        create: (entries) =>
          action('CREATE_LIST_ENTRIES_BULK', identifiers, {
            entries: entries.map((entry) => ({ uuid: createUuid(), created_at: now(), updated_at: now(), ...entry })),
          }),
      };
    },

    entry(identifiers) {
      // Changes of a single entry are reported for the whole list. The subscription therefore
      // listens to the resource of the list with listId alone, and needs both IDs to pick out this
      // entry.
      const { listId, uuid } = identifiers;
      // The loader is taken out because it is used twice: as the load method of the model, and by
      // the subscription when a subscriber wants to catch up.
      const { load } = short('LIST_ENTRY', identifiers, 'load');
      return {
        load,
        ...plain('LIST_ENTRY', identifiers, 'loadActivities'),
        ...oneOf('LIST_ENTRIES', { listId }, { listId, uuid }, load),
        ...builders(identifiers, {
          updatePath: 'UPDATE_PATH_OF_LIST_ENTRY',
          delete: 'DELETE_LIST_ENTRY',
          restore: 'RESTORE_LIST_ENTRY',
          reorder: 'REORDER_LIST_ENTRY',
          addFiles: 'ADD_FILES_TO_LIST_ENTRY',
          updateFile: 'UPDATE_LIST_ENTRY_FILE',
          uploadFile: 'UPLOAD_FILE_FOR_LIST_ENTRY',
          deprecateFile: 'DEPRECATE_LIST_ENTRY_FILE',
          updateChecklists: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
          convertChecklistToSubentries: 'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES',
        }),
        create: actionBuilderFor(identifiers, 'CREATE_LIST_ENTRY', withStamps),
        submit: actionBuilderFor(identifiers, 'SUBMIT_LIST_ENTRY_FORM', (payload) => ({
          ...payload,
          entry: { created_at: now(), updated_at: now(), ...payload.entry },
        })),
        createSubentry: actionBuilderFor(identifiers, 'CREATE_SUBENTRY', (payload) =>
          Object.assign(payload, { subentry: withStamps(payload.subentry) }),
        ),
        createSubentries: actionBuilderFor(identifiers, 'CREATE_SUBENTRIES_BULK', (payload) => {
          // This replaces the entries inside the wrappers that the caller has passed, and the same
          // payload is returned. createSubentry writes into its payload too, whereas create,
          // submit and update build a new object and leave that of the caller as it was.
          for (const wrapper of payload.subentryWrappers) wrapper.entry = withStamps(wrapper.entry);
          return payload;
        }),
        update: actionBuilderFor(identifiers, 'UPDATE_LIST_ENTRY', (payload) => ({ ...payload, updated_at: payload.updated_at ?? now() })),
        // The payload is spread last, so a given deprecated_at replaces the current time. It may
        // also be left out, since spreading undefined adds nothing.
        deprecate: (payload) => action('DEPRECATE_LIST_ENTRY', identifiers, { deprecated_at: now(), ...payload }),
        ...broadcasts('LIST_ENTRY', identifiers),
      };
    },

    elements(identifiers) {
      const { load } = long('LIST_ELEMENTS', identifiers, 'load');
      // Subscribers get all elements and not only the changed ones, so these are loaded again for
      // each change. If b was added to a list with a, the result has added with b, elements with a
      // and b, and elementsMap with both by uuid. Without changes, only the last two are set.
      const loadWith = (changes?: object) => load().then((elements) => ({ ...changes, elements, elementsMap: keyBy(elements, 'uuid') }));
      return {
        load,
        ...plain('LIST_ELEMENTS', identifiers, 'loadDeprecated'),
        subscribe: subscribeFor({
          resource: 'LIST_ELEMENTS',
          identifiers,
          load: loadWith,
          // Unlike the transforms of the entries, this one returns a promise, so the subscriber
          // hears of a change only after the elements have loaded.
          transform: ({ changes }) => loadWith(changes),
        }),
        create(payload) {
          // The uuid is chosen once, because the identifiers and the payload of the action must
          // name the same element. It is set after the spread, so a payload whose uuid is
          // undefined or null still gets a new one.
          const element = { ...payload, uuid: payload?.uuid ?? createUuid() };
          return action('CREATE_LIST_ELEMENT', { ...identifiers, uuid: element.uuid }, element);
        },
        ...builders(identifiers, { sort: 'SORT_LIST_ELEMENT' }),
      };
    },

    element(identifiers) {
      const { listId, uuid } = identifiers;
      const { load } = short('LIST_ELEMENT', identifiers, 'load');
      return {
        load,
        ...oneOf('LIST_ELEMENTS', { listId }, { listId, uuid }, load),
        ...builders(identifiers, {
          update: 'UPDATE_LIST_ELEMENT',
          updateMindmap: 'UPDATE_MINDMAP',
          migrate: 'MIGRATE_LIST_ELEMENT',
          deprecate: 'DEPRECATE_LIST_ELEMENT',
          restore: 'RESTORE_LIST_ELEMENT',
          delete: 'DELETE_LIST_ELEMENT',
        }),
        // The action is identified by the uuid of the copy. The element that is copied appears
        // only in the payload, as uuidOfElementToCopy.
        copy(payload = {}) {
          // A uuid that the caller has chosen wins over the generated one.
          const newElementParams = { uuid: createUuid(), ...payload.newElementParams };
          // This writes into the payload of the caller, including the uuid of the copy. Pass a new
          // object for each copy: if the same one is used twice, the uuid from the first call is
          // found in newElementParams and used again.
          Object.assign(payload, { newElementParams, uuidOfElementToCopy: uuid });
          return action('COPY_LIST_ELEMENT', { listId, uuid: newElementParams.uuid }, payload);
        },
        // The action is addressed to the list, and the element is only named in the payload.
        setAsPrimary: () => action('SET_LIST_ELEMENT_AS_PRIMARY', { listId }, { uuid }),
      };
    },

    categorySortOrder: (identifiers) => ({
      ...plain('CATEGORY_SORT_ORDER', identifiers, 'load'),
      ...recordOf('CATEGORY_SORT_ORDER', identifiers),
      ...builders(identifiers, { sort: 'SORT_CATEGORIES' }),
    }),

    elementcategories: () => elementcategories,

    // Backgrounds are a resource of their own, so their loader is made separately, but with the
    // identifiers of the list.
    list: (identifiers) => ({
      ...long('LIST', identifiers, 'load', 'loadStatistics'),
      ...plain('LIST', identifiers, 'loadFormulaBuildingBlocks', 'loadCriticalPaths', 'loadActivities', 'loadExportedListFiles'),
      loadBackgrounds: kit.loaderFor('loadForList', 'BACKGROUNDS', identifiers),
      ...recordOf('LIST', identifiers),
      ...builders(identifiers, {
        transferOwnership: 'TRANSFER_LIST_OWNERSHIP',
        update: 'UPDATE_LIST',
        updateVisibility: 'UPDATE_LIST_VISIBILITY',
        updateBackground: 'UPDATE_LIST_BACKGROUND',
        publish: 'PUBLISH_LIST',
        unpublish: 'UNPUBLISH_LIST',
        deprecate: 'DEPRECATE_LIST',
        restore: 'RESTORE_LIST',
        delete: 'DELETE_LIST',
        clone: 'CLONE_LIST',
        uploadImage: 'UPLOAD_LIST_IMAGE',
        deleteImage: 'DELETE_LIST_IMAGE',
        uploadCoverImage: 'UPLOAD_LIST_COVER_IMAGE',
        deleteCoverImage: 'DELETE_LIST_COVER_IMAGE',
        transferResourceTagsOwnership: 'TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP',
      }),
      // The ID of the list goes into the payload, and the identifiers stay empty. Only the two
      // known fields are taken from the payload of the caller, so anything else in it is dropped.
      moveToWorkspace: (payload) =>
        action(
          'MOVE_LIST_TO_WORKSPACE',
          {},
          {
            listId: identifiers.id,
            workspaceId: payload?.workspaceId,
            beforeAnchorId: payload?.beforeAnchorId,
          },
        ),
      ...broadcasts('LIST', identifiers),
    }),

    // The loader and the subscription are taken out of their objects because the stream is built
    // from both. It can emit views from a change before the load has finished, and then emits the
    // loaded ones.
    listViews(identifiers) {
      const { load } = long('VIEWS', identifiers, 'load');
      const { subscribe } = changesOf('VIEWS', identifiers);
      return {
        load,
        ...plain('VIEWS', identifiers, 'loadPreferred'),
        ...builders(identifiers, { reorder: 'REORDER_LIST_VIEW' }),
        subscribe,
        stream: makeViewStream({ load, subscribe, compare: bySortOrder }),
      };
    },

    // The view is loaded through its own resource, but its changes arrive with those of all views
    // of the list. That is why the subscription is identified by listId and gets the loader
    // separately.
    listView: (identifiers) => ({
      ...short('VIEW', identifiers, 'load'),
      ...oneOf('VIEWS', { listId: identifiers.listId }, { ...identifiers }, short('VIEW', identifiers, 'load').load),
      ...builders(identifiers, {
        create: 'CREATE_LIST_VIEW',
        update: 'UPDATE_LIST_VIEW',
        deprecate: 'DEPRECATE_LIST_VIEW',
        migrateMindmap: 'MIGRATE_MINDMAP_VIEW',
        copy: 'COPY_LIST_VIEW',
      }),
    }),

    // Works like the views of a list, including the stream, but with the resource of the workspace
    // and one more loader.
    workspaceViews(identifiers) {
      const { load } = long('WORKSPACE_VIEWS', identifiers, 'load');
      const { subscribe } = changesOf('WORKSPACE_VIEWS', identifiers);
      return {
        load,
        ...plain('WORKSPACE_VIEWS', identifiers, 'loadUsingAllId', 'loadPreferred'),
        ...builders(identifiers, { reorder: 'REORDER_WORKSPACE_VIEW' }),
        subscribe,
        stream: makeViewStream({ load, subscribe, compare: bySortOrder }),
      };
    },

    // As with a view of a list, the record is loaded by itself and followed through the
    // collection, which is identified here by the workspace.
    workspaceView: (identifiers) => ({
      ...short('WORKSPACE_VIEW', identifiers, 'load'),
      ...oneOf(
        'WORKSPACE_VIEWS',
        { workspaceId: identifiers.workspaceId },
        { ...identifiers },
        short('WORKSPACE_VIEW', identifiers, 'load').load,
      ),
      ...builders(identifiers, {
        create: 'CREATE_WORKSPACE_VIEW',
        update: 'UPDATE_WORKSPACE_VIEW',
        deprecate: 'DEPRECATE_WORKSPACE_VIEW',
      }),
    }),

    // There is nothing to identify, so empty identifiers are used throughout. In contrast to the
    // other two streams of views, this one also asks for the loaded views to be sorted, and it has
    // its own comparison.
    userViews() {
      const loaders = plain('USER_VIEWS', {}, 'load', 'loadUsingAllId', 'loadPreferred');
      const { subscribe } = changesOf('USER_VIEWS', {});
      return {
        ...loaders,
        ...builders({}, { reorder: 'REORDER_USER_VIEW' }),
        subscribe,
        stream: makeViewStream({ load: loaders.load, subscribe, compare: bySortOrderAndUuid, sortLoaded: true }),
      };
    },

    // The subscription loads the view with a loader of the collection, which expects the uuid
    // under the name viewAllId. No load method is offered on the model itself.
    userView: (identifiers) => ({
      ...oneOf('USER_VIEWS', {}, { ...identifiers }, () =>
        kit.loaderFor('loadUsingAllId', 'USER_VIEWS', {})({ viewAllId: identifiers.uuid }),
      ),
      ...builders(identifiers, { create: 'CREATE_USER_VIEW', update: 'UPDATE_USER_VIEW', deprecate: 'DEPRECATE_USER_VIEW' }),
    }),

    listFilters: (identifiers) => ({
      ...long('LIST_FILTERS', identifiers, 'load'),
      ...changesOf('LIST_FILTERS', identifiers),
    }),

    // A filter is picked out by its uuid alone, while listId selects the collection that reports
    // the changes. In contrast to entries and views, the subscription gets no loader.
    listFilter: (identifiers) => ({
      ...short('LIST_FILTER', identifiers, 'load'),
      ...oneOf('LIST_FILTERS', { listId: identifiers.listId }, { uuid: identifiers.uuid }),
      ...builders(identifiers, { create: 'CREATE_LIST_FILTER', update: 'UPDATE_LIST_FILTER', deprecate: 'DEPRECATE_LIST_FILTER' }),
    }),

    // Uploads are actions like any other change, so they are only described here and start when
    // they are dispatched.
    listFiles: (identifiers) => builders(identifiers, { upload: 'UPLOAD_LIST_FILE', uploadForElement: 'UPLOAD_FILE_FOR_ELEMENT' }),
    listFile: (identifiers) => short('LIST_FILE', identifiers, 'load'),

    activity: (identifiers) => ({
      ...builders(identifiers, {
        update: 'UPDATE_LIST_COMMENT',
        addReaction: 'ADD_LIST_COMMENT_REACTION',
        deprecateReaction: 'DEPRECATE_LIST_COMMENT_REACTION',
        deprecate: 'DEPRECATE_LIST_COMMENT',
        copyFrom: 'COPY_LIST_COMMENT_FROM_ACTIVITY',
      }),
      // The action is addressed to the entry, and the comment is only named in the payload. The
      // entry's identifiers are copied, so changing the caller's object afterwards does not affect
      // the action.
      convertToEntry: ({ entryIdentifiers }) =>
        action('CONVERT_COMMENT_TO_ENTRY', { ...entryIdentifiers }, { activityIdentifiers: identifiers }),
    }),

    workspaceActivity: (identifiers) => ({
      ...builders(identifiers, {
        update: 'UPDATE_WORKSPACE_COMMENT',
        addReaction: 'ADD_WORKSPACE_COMMENT_REACTION',
        deprecateReaction: 'DEPRECATE_WORKSPACE_COMMENT_REACTION',
        deprecate: 'DEPRECATE_WORKSPACE_COMMENT',
        copyFrom: 'COPY_WORKSPACE_COMMENT_FROM_ACTIVITY',
      }),
      // This creates the same action as for a comment of a list. Only the activityIdentifiers in
      // the payload tell the two apart.
      convertToEntry: ({ entryIdentifiers }) =>
        action('CONVERT_COMMENT_TO_ENTRY', { ...entryIdentifiers }, { activityIdentifiers: identifiers }),
    }),

    entryActivity: (identifiers) => builders(identifiers, { copyFrom: 'COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY' }),

    workspace: (identifiers) => ({
      ...long('WORKSPACE', identifiers, 'load'),
      ...plain('WORKSPACE', identifiers, 'loadActivities'),
      ...recordOf('WORKSPACE', identifiers),
      ...builders(identifiers, {
        transferOwnership: 'TRANSFER_WORKSPACE_OWNERSHIP',
        transferToOrganization: 'TRANSFER_WORKSPACE_TO_ORGANIZATION',
        reorderLists: 'REORDER_LISTS_OF_WORKSPACE',
        update: 'UPDATE_WORKSPACE',
        deprecate: 'DEPRECATE_WORKSPACE',
        restore: 'RESTORE_WORKSPACE',
        clone: 'CLONE_WORKSPACE',
        uploadImage: 'UPLOAD_WORKSPACE_IMAGE',
        deleteImage: 'DELETE_WORKSPACE_IMAGE',
        uploadCoverImage: 'UPLOAD_WORKSPACE_COVER_IMAGE',
        deleteCoverImage: 'DELETE_WORKSPACE_COVER_IMAGE',
      }),
      // workspaceId is set after the spread, so a list is created in the workspace of this model
      // even if the payload names another one: 9 in the payload of workspace 4 becomes 4. The
      // identifiers stay empty here, whereas createListWithElements carries the workspace in them.
      createList: (payload) => action('CREATE_LIST', {}, { ...payload, workspaceId: identifiers.id }),
      ...builders({ workspaceId: identifiers.id }, { createListWithElements: 'CREATE_LIST_WITH_ELEMENTS' }),
      ...broadcasts('WORKSPACE', identifiers),
    }),

    // The identifiers only matter for loading. A new workspace is created with empty ones,
    // whatever was passed.
    workspaces: (identifiers = {}) => ({
      ...plain('WORKSPACES', identifiers, 'loadDeprecated'),
      ...builders({}, { create: 'CREATE_WORKSPACE' }),
    }),

    recurrenceRules: (identifiers) => ({
      ...short('RECURRENCE_RULES', identifiers, 'load'),
      ...builders(identifiers, { create: 'CREATE_RECURRENCE_RULE' }),
    }),
    recurrenceRule: (identifiers) => ({
      ...short('RECURRENCE_RULE', identifiers, 'load'),
      ...builders(identifiers, { deprecate: 'DEPRECATE_RECURRENCE_RULE' }),
    }),

    // Offers loaders only. The identifiers may be left out, and an empty object is then used for
    // all of them.
    globalEntries: (identifiers = {}) =>
      plain(
        'GLOBAL_ENTRIES',
        identifiers,
        'search',
        'luceneSearch',
        'luceneSearchSubentries',
        'load',
        'loadColumns',
        'loadForCalendarView',
        'loadAggregationsForCalendarView',
        'loadForTagsView',
        'loadForAssignmentsView',
        'loadStatisticsForPemmoApp',
        'loadDataForPemmoAppWidget',
        'loadStatisticsForQuilloryApp',
        'loadAggregationsForCorvanoDashboard',
        'loadAggregationsForSelvaroDashboard',
        'loadVirtualCategories',
        'loadStatisticsForFormsApp',
      ),
    globalFiles: (identifiers = {}) => plain('GLOBAL_FILES', identifiers, 'load'),
  };
}
