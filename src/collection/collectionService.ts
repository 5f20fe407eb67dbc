/*
 * Holds the state of the open list page in closure variables and tells subscribers when it
 * changes. Setters store a value first and then trigger the matching callbacks, so a listener that
 * calls a getter sees the new state. The selected view and filter are also followed, which passes
 * their own changes on to the same subscribers. Other methods derive things from this state or
 * from their arguments: neighbours of an entry, filled fields, titles and the values for new
 * entries.
 */
import { isPlainObject, upperFirst } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ElementCategoryName, List, ListElement, ListEntry } from '../shared/records';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import { getElementCategoryName } from '../shared/utils/elementCategoryName';
import { getEntryValue } from '../shared/utils/entries/entryValue';
import { escapeHtmlAndAngular, unescapeHtml } from '../shared/utils/html';
import { shorten } from '../shared/utils/text';
import type { ViewModel } from '../workspaces/contracts';
import type { CollectionService, ListFilter } from './contracts';
import { getElementIcon } from './elementIcons';
import { getValuesOfTitle } from './valuesOfTitle';

/**
 * The part of a view or filter that following needs. The function that onChange returns ends the
 * subscription.
 */
type Followed = { onChange(callback: () => void): () => void };

/** Returns whether a value is empty. 0 and false are not. */
const isEmpty = (value: unknown) =>
  value === null ||
  value === undefined ||
  value === '' ||
  ((Array.isArray(value) || isPlainObject(value)) && Object.keys(value).length === 0);

module('tavrin.collection').factory(
  'CollectionService',
  inject(['$injector', 'TavrinRest', 'TavrinStore', 'utils'], ($injector, TavrinRest, TavrinStore, utils): CollectionService => {
    let list: List | null = null;
    let view: ViewModel | null = null;
    let elements: ListElement[] | null = [];
    let filter: ListFilter | null = null;
    let savedFilters: ListFilter[] | null = [];
    // Kept as a function so that a view can work out its entries at the moment they are needed.
    let getVisibleEntries = (): ListEntry[] => [];
    let skippedEntries = 0;
    // Compares ids, not objects, so another copy of the same entry is found too. Gives -1 for a
    // missing entry and for one that is not visible.
    const findVisible = (entry?: Pick<ListEntry, 'id'> | null) => (entry ? getVisibleEntries().findIndex(({ id }) => id === entry.id) : -1);
    let entriesCount = 0;
    let filteredEntriesCount = 0;
    // The list that was open when the total was last set, which shows whether the total belongs to
    // the current list.
    let countedListId: number | undefined;
    let isLoading = false;

    const listChanges = ChangeCallbackMixin();
    const viewChanges = ChangeCallbackMixin<ViewModel | null>();
    const filterChanges = ChangeCallbackMixin<ListFilter | null>();
    const savedFilterChanges = ChangeCallbackMixin();
    const elementChanges = ChangeCallbackMixin();
    const loadingChanges = ChangeCallbackMixin();
    const countChanges = ChangeCallbackMixin();
    const visibleEntryChanges = ChangeCallbackMixin();

    /** Follows one view or filter at a time, and notifies about its changes. */
    function makeFollower<Value extends Followed>(notify: (value: Value | null) => void) {
      let stop: (() => void) | undefined;
      return (value: Value | null) => {
        // The former value must be released first, or its later changes would still be reported.
        // Selecting null leaves nothing to stop next time.
        stop?.();
        stop = value?.onChange(() => notify(value));
        notify(value);
      };
    }
    const followView = makeFollower<ViewModel>(viewChanges.triggerChange);
    const followFilter = makeFollower<ListFilter>(filterChanges.triggerChange);

    // Reads the category map on each call, so nothing here goes stale when the store returns
    // another one.
    const categoryNameOf = (element: Pick<ListElement, 'elementcategory'>): ElementCategoryName | undefined =>
      getElementCategoryName(element, TavrinStore.getEcMap());

    const service: CollectionService = {
      getList: () => list,
      setList(value) {
        list = value;
        listChanges.triggerChange();
      },
      getView: () => view,
      // Selecting another object with the same uuid keeps the visible entries. Otherwise they are
      // emptied before the view is replaced, so their subscribers are called while getView still
      // returns the former one.
      setView(value) {
        // not every view publishes its entries, and those of the former view are no longer the neighbours of an open entry
        if (value?.uuid !== view?.uuid) service.setVisibleEntries([]);
        view = value;
        followView(value);
      },
      getElements: () => elements ?? [],
      setElements(value) {
        elements = value;
        elementChanges.triggerChange();
      },
      getFilter: () => filter,
      setFilter(value) {
        if (value === undefined) {
          console.error('Calling setFilter with undefined is not supported.');
          return;
        }
        // Selecting the same object again neither notifies nor subscribes anew. Edits inside the
        // filter reach subscribers through the follower instead.
        if (value === filter) return;
        filter = value;
        followFilter(value);
      },
      getFilterFor: ({ listId }) => (filter?.listId === listId ? filter : null),
      getSavedFilters: () => savedFilters ?? [],
      setSavedFilters(value) {
        savedFilters = value;
        savedFilterChanges.triggerChange();
      },
      setCollectionLoadingTo(value) {
        isLoading = value;
        loadingChanges.triggerChange();
      },
      isCollectionLoading: () => isLoading,
      countEntries: () => entriesCount,
      // The check for a list is needed because, with no list open and nothing counted yet, both
      // ids are undefined and would compare as equal.
      areEntriesCounted: () => Boolean(list) && countedListId === list?.id,
      setEntriesCount(count) {
        entriesCount = count;
        // Ties the total to the list open right now, so setList has to come before this call.
        // After a switch from list 7 to list 8, the total counts as unknown until it is set again.
        countedListId = list?.id;
        countChanges.triggerChange();
      },
      countFilteredEntries: () => filteredEntriesCount,
      setFilteredEntriesCount(count) {
        filteredEntriesCount = count;
        countChanges.triggerChange();
      },
      getVisibleEntries: () => getVisibleEntries(),
      // Leaving out the second argument resets the number of skipped entries to 0.
      setVisibleEntries(value, skipped = 0) {
        skippedEntries = skipped;
        getVisibleEntries = typeof value === 'function' ? value : () => value;
        visibleEntryChanges.triggerChange();
      },
      countVisibleEntries: () => getVisibleEntries().length,
      // With 100 skipped entries, the one at position 2 gets index 102. The check for -1 comes
      // first, since adding to it would give 99 for an entry that was not found.
      indexOfEntry: (entry) => (findVisible(entry) === -1 ? -1 : skippedEntries + findVisible(entry)),
      // Past the last entry this gives null. An entry that is not visible has position -1, so its
      // next entry is the first visible one.
      getNextEntry: (entry) => getVisibleEntries()[findVisible(entry) + 1] ?? null,
      getPreviousEntry: (entry) => getVisibleEntries()[findVisible(entry) - 1] ?? null,

      onSelectedListChanged: listChanges.onChange,
      onSelectedViewChanged: viewChanges.onChange,
      onSelectedFilterChanged: filterChanges.onChange,
      onSavedFiltersChanged: savedFilterChanges.onChange,
      onSelectedListElementsChanged: elementChanges.onChange,
      onCollectionIsLoadingChanged: loadingChanges.onChange,
      onEntryCountsChanged: countChanges.onChange,
      onVisibleEntriesChanged: visibleEntryChanges.onChange,

      getNonEmptyElements(candidates, entry, { requireTimeForDate = false, checkReferencesForSubentries = true } = {}) {
        const values = entry as Record<string, unknown>;
        return candidates.filter((element) => {
          const { uuid, elementData } = element;
          const name = categoryNameOf(element);
          // Subentries count as filled if the field shows a path and there is one, or if there are
          // references, unless the caller turned that check off.
          if (name === 'Subentries') {
            const showsPath = elementData?.showPath && !isEmpty(getEntryValue(values, { uuid }, 'path'));
            return Boolean(showsPath || (checkReferencesForSubentries && getEntryValue(values, { uuid }, 'references')?.length));
          }
          // Only an explicit false excludes the date. If hasTime is missing, the date itself
          // decides below.
          if (name === 'Date' && requireTimeForDate && getEntryValue(values, { uuid }, 'hasTime') === false) return false;
          // ControlService is fetched at the time of use, so this service can be created without
          // it.
          return !isEmpty(values[$injector.get('ControlService').getPrimaryKey(element)]);
        });
      },
      getIconClassNamesForElementcategory: (category) => getElementIcon(category?.name),
      getIconClassNamesForListElement: (element) => getElementIcon(element ? categoryNameOf(element) : undefined),

      getDisplayStringContainer(displayString, entryId, options = {}) {
        // Null, undefined and the empty string all lead to the default title.
        const isDefault = !displayString;
        const isPlain = options.escapeHtmlAndAngular === false;
        let text = displayString || upperFirst(utils.getListEntryNameForList({ list: options.list ?? null }));
        // titles that were edited on a card are stored with escaped HTML
        if (isPlain) text = unescapeHtml(text);
        // The id is added only to a default title: id 17 gives "Entry 17", while a missing or
        // negative id leaves just the word.
        if (isDefault && typeof entryId === 'number' && entryId >= 0) text += ` ${entryId}`;
        // Shortening comes before escaping, so the entities that escaping adds neither use up the
        // limit nor get cut in half.
        if (typeof options.maxLength === 'number' && text.length > options.maxLength) text = shorten(text, options.maxLength);
        // The plain form can contain real angle brackets, since "&lt;d&gt;" has become "<d>", so
        // callers must show it as text and not insert it as HTML.
        return { displayString: isPlain ? text : escapeHtmlAndAngular(text), isDefault };
      },
      getDisplayString: ({ listEntry, ...options }) =>
        service.getDisplayStringContainer(listEntry.displayString, listEntry.id, options).displayString,

      // Passing an entry means an edit, for which its present categories are taken into account.
      // Without one, the values are for a new entry.
      getListEntryUpdateOrCreateParams: ({ text, listElements, listEntry }) =>
        getValuesOfTitle({
          text,
          elements: listElements,
          entry: listEntry,
          elementcategories: TavrinStore.getEcMap(),
          now: new Date().toISOString(),
        }),
      createEntryForList: ({ list: { id } }, initialValues = {}) => TavrinRest.post(`lists/${id}/entries`, initialValues),
      // Needs an open list: with none, reading the list's id throws before a request is made.
      createEntry: (_append, initialValues) =>
        service.createEntryForList({ list: list as List, listElements: service.getElements() }, initialValues),
    };
    return service;
  }),
);
