/*
 * Creates, updates, deletes and loads the saved filters of a list and keeps the page's copy of
 * them in step. Changes go through the store; the records it returns become filter objects in
 * `read`, and `keepInPage` puts the result into the page. `keepInPage` also counts these changes,
 * by which `loadSavedFilters` recognises a response requested before one of them and loads again.
 * `loadedIds` keeps the ids of the previous response, so that a deleted filter can be told from
 * one that was never in the list.
 */
import { isEmpty, isEqual, omit } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListFilter as ListFilterRecord } from '../../shared/records';
import type { ListFilter as Filter, FilterDialogService } from '../contracts';

module('tavrin.collection').factory(
  'FilterDialogService',
  inject(
    [
      '$q',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'DefaultListFilter',
      'ListFilter',
      'TavrinConfirmService',
      'TavrinStore',
    ],
    (
      $q,
      $translate,
      AuthenticationService,
      CollectionService,
      DefaultListFilter,
      ListFilter,
      TavrinConfirmService,
      TavrinStore,
    ): FilterDialogService => {
      const read = (filterAsJSON: Partial<ListFilterRecord>) =>
        ListFilter.deserializeFromJSON({ filterAsJSON, listElements: CollectionService.getElements() }) as Filter;
      /** The number of filters that the user has saved or deleted here. A response from before the latest one lacks it. */
      let ownChanges = 0;
      /** Updates the page's saved filters, unless the page shows another list by now. */
      const keepInPage = ({ listId }: Pick<Filter, 'listId'>, change: (filters: Filter[]) => Filter[]) => {
        // Counted before the list is compared, so a change to a list the page has left counts too.
        // At worst a running load is repeated.
        ownChanges += 1;
        if (CollectionService.getList()?.id === listId) CollectionService.setSavedFilters(change(CollectionService.getSavedFilters()));
      };
      /** The filters in the last response. */
      let loadedIds: Filter['id'][] = [];
      const modelOf = ({ listId, uuid }: Filter) => TavrinStore.listFilter({ listId, uuid: uuid as string });

      const service: FilterDialogService = {
        // Without a list the missing value is passed on, so callers have to check the result.
        createDefaultFilter() {
          const list = CollectionService.getList();
          return list && DefaultListFilter(AuthenticationService.currentUser, list, CollectionService.getElements());
        },

        getSelectedFilter: () => CollectionService.getFilter() ?? service.createDefaultFilter(),

        createFilter(filter) {
          // The identifiers belong to the filter that was copied. The new record gets its own
          // uuid, so saving a clone leaves the original record alone.
          const record = omit(filter.serializeToJSON(), ['id', 'shortId', 'uuid']);
          const model = TavrinStore.listFilter({ listId: filter.listId, uuid: createUuid() });
          return TavrinStore.dispatch<ListFilterRecord>(model.create(record)).then((stored) => {
            const created = read(stored);
            // the list may have been loaded with it meanwhile
            keepInPage(filter, (filters) => [...filters.filter(({ uuid }) => uuid !== created.uuid), created]);
            return created;
          });
        },

        updateFilter(filter, changes, formerValues) {
          // Sends no request. The result is the page's own object with this id, which may be
          // another instance than the given one.
          if (isEmpty(changes)) return $q.resolve(CollectionService.getSavedFilters().find(({ id }) => id === filter.id) ?? filter);
          const action = modelOf(filter).update(changes);
          // the dialog stays open if the server refuses the change
          return TavrinStore.dispatch<ListFilterRecord>(action, { waitForServerResponse: 'whileOnline', formerValues }).then((stored) => {
            const updated = read(stored);
            // Replaces the filter at its position, so the order stays: updating 2 in [1, 2, 3]
            // gives [1, 2, 3] again. One that is missing goes to the end.
            keepInPage(filter, (filters) =>
              filters.some(({ id }) => id === updated.id)
                ? filters.map((saved) => (saved.id === updated.id ? updated : saved))
                : [...filters, updated],
            );
            return updated;
          });
        },

        deprecateFilter(filter) {
          // The later steps run only after the confirmation and then the store have resolved. A
          // rejection in either skips them and reaches the caller, with selection and saved
          // filters unchanged.
          return TavrinConfirmService.confirmDelete({
            title: $translate.instant('FILTERS.DELETE_FILTER'),
            text: $translate.instant('FILTERS.DELETE_FILTER_CONFIRMATION', { filter: filter.name }),
          })
            .then(() => TavrinStore.dispatch(modelOf(filter).deprecate()))
            .then((result) => {
              if (service.getSelectedFilter()?.id === filter.id) CollectionService.setFilter(service.createDefaultFilter());
              keepInPage(filter, (filters) => filters.filter(({ id }) => id !== filter.id));
              return result;
            });
        },

        loadSavedFilters() {
          const list = CollectionService.getList();
          if (!list) {
            console.warn('Can not load saved filters without a list');
            return $q.resolve([]);
          }
          const selected = CollectionService.getFilter();
          // show the selected filter immediately
          if (CollectionService.getSavedFilters().length === 0 && selected && !selected.isStatic) {
            CollectionService.setSavedFilters([selected]);
          }
          // Read before the request starts. If it is 2 here and the user saves a filter meanwhile,
          // it is 3 when the response arrives, and that response is dropped for a fresh load.
          const changesBefore = ownChanges;
          return TavrinStore.listFilters({ listId: list.id })
            .load()
            .then((records) => {
              // the page may show another list by now
              if (CollectionService.getList()?.id !== list.id) return [];
              if (ownChanges !== changesBefore) return service.loadSavedFilters();
              const filters = records.map(read);
              const current = CollectionService.getFilter();
              // Undefined if nothing is selected, the selected filter is unsaved, or the response
              // lacks it; the checks below tell these cases apart.
              const stored = filters.find(({ id }) => id === current?.id);
              // Somebody has deleted the selected filter. The private filter of a view, which is not in the list either, stays.
              if (current?.id && !stored && loadedIds.includes(current.id)) {
                const unsaved = service.createDefaultFilter();
                // keep the conditions if the user has changed them
                if (unsaved && current.isEdited()) unsaved.setTermTree(current.clone().termTree);
                CollectionService.setFilter(unsaved);
              }
              // Replaced only after the check above, which needs the previous ids. With [4, 7]
              // before and [4] now, a selected 7 is deselected, but a selected 9 stays. On the
              // first load the array is empty, so nothing counts as deleted.
              loadedIds = filters.map(({ id }) => id);
              CollectionService.setSavedFilters(filters);
              // follow what others have changed in the selected filter
              if (current && stored && !current.isEdited() && !isEqual(current.serializeToJSON(), stored.serializeToJSON())) {
                // Reached only if the content differs; a new instance with equal values doesn't
                // replace the selected one.
                CollectionService.setFilter(stored);
              }
              return filters;
            });
        },

        hasOwnerRightsForFilter(filter) {
          const user = AuthenticationService.currentUser;
          // A public filter gives these rights to any signed-in user who is not a guest, a private
          // one only to the user whose id it carries.
          return Boolean(user && !AuthenticationService.isGuest()) && (filter.isPublic === true || filter.userId === user?.id);
        },
      };
      return service;
    },
  ),
);
