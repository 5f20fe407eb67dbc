import { sortBy, union, without } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { Drake } from '../../ui/contracts';
import { type EntryQuery, followMatchingEntries, followReferencedEntries } from '../references/linkedEntries';
import { indent, type NewChildren, outdent, parentsOf } from '../references/links';
import { connectLinkControl } from './linkControl';

/** All cards are drawn at once here, so very large trees are shown in steps. */
const ROWS_PER_STEP = 100;
const dragInProgressClass = 'tavrin-hierarchy-view-drag-and-drop-in-progress';

const controller = inject(
  ['$attrs', '$element', '$injector', '$scope', 'CollectionService', 'EntryService', 'TavrinStore', 'tavrinIsOnMobile'],
  (attributes, element, $injector, $scope, CollectionService, EntryService, TavrinStore, isOnMobile) => {
    const control = connectLinkControl($injector, { scope: $scope, element, attributes });
    const { list$, listElement$, listElements$, entry$, entryUuid$, canEdit$, getReferences, writeReferences } = control;
    const field = listElement$.getValue();
    const { id: listId } = list$.getValue();
    const model = TavrinStore.entries({ listId });

    /* ------------------------------------------------------------------ tree */

    // Uses the entries' own `_parents` and `_path`, which the data SDK and the server keep up to date for all tabs and users.
    const query$ = computed($scope, [entryUuid$], (ancestorUuid): EntryQuery => {
      const builder = makeFilterTreeBuilder({ listElements: [field], elementcategories: Object.values(TavrinStore.getEcMap()) });
      return {
        filter: builder.filterTree({ terms: [builder.subentryTerm({ elementId: field.id, ancestorUuid })] }),
        orderBy: [{ elementId: field.id, direction: 'asc' }],
        matches: (entry) => parentsOf(entry, field).includes(ancestorUuid),
      };
    });
    const descendants = followMatchingEntries($scope, model, query$);
    const children$ = computed($scope, [descendants.entries$], (entries) =>
      sortBy(entries, (entry) => getEntryValue(entry, field, 'path')),
    );

    const collapsedEntryUuids$ = ObservableValue<Uuid[]>([]);
    const isEntryCollapsed = (uuid: Uuid) => collapsedEntryUuids$.getValue().includes(uuid);
    const collapseEntry = (uuid: Uuid) => collapsedEntryUuids$.setValue(union(collapsedEntryUuids$.getValue(), [uuid]));
    const openCollapsedEntry = (uuid: Uuid) => collapsedEntryUuids$.setValue(without(collapsedEntryUuids$.getValue(), uuid));

    const limit$ = ObservableValue(ROWS_PER_STEP);
    const openChildren$ = computed($scope, [children$, collapsedEntryUuids$], (children, collapsed) =>
      children.filter((child) => !parentsOf(child, field).some((uuid) => collapsed.includes(uuid))),
    );
    const childrenToShow$ = computed($scope, [openChildren$, limit$], (children, limit) => children.slice(0, limit));

    const ancestorReferences$ = computed(
      $scope,
      [entry$, listElement$],
      (entry, { elementData }) => (elementData.showPath ? parentsOf(entry, field).map((uuid) => ({ uuid, listId })) : []),
      { distinctUntilChanged: true },
    );
    const ancestors = followReferencedEntries($scope, model, ancestorReferences$);

    /* ------------------------------------------------------------------ dragging */

    const availableWidthForBadges$ = ObservableValue(0);
    const dragLogic = $injector.get('SubentriesDragAndDropLogic')({
      listEntries$: childrenToShow$,
      subentriesElement$: listElement$,
      availableWidth$: availableWidthForBadges$,
      parentListEntry$: entry$,
      getListEntryForDomElement: (row) => children$.getValue().find(({ uuid }) => uuid === row.getAttribute('data-uuid')),
      applyInsetToDomElementClone: ({ clone, inset }) =>
        clone.querySelector<HTMLElement>('.tavrin-linked-entry__inset')?.style.setProperty('width', inset),
      isListEntryCollapsed: isEntryCollapsed,
      collapseListEntry: collapseEntry,
      openCollapsedListEntry: openCollapsedEntry,
      paddingLeft: isOnMobile ? 5 : 7,
      minWidthOfDomElements: isOnMobile ? 250 : 300,
      insetPerLevel: 25,
    });
    onScopeEnd($scope, dragLogic.destroy, () => document.body.classList.remove(dragInProgressClass));
    const { dndListEntry$, dndTargetDepth$, maxVisualDepth$ } = dragLogic;

    const dragging: ListEntriesDndConfig = {
      listEntryElementSelector: '.tavrin-badge-with-subentries',
      dragConfig: { direction: 'vertical', axis: 'y', moves: () => canEdit$.getValue() && !dndListEntry$.getValue() },
      onDragInstanceReady({ dragInstance }: { dragInstance: Drake }) {
        const { start, end } = $injector.get('TavrinUiDragAndDropScrollInterface').events;
        const announce = (isDragging: boolean) => () => {
          element.trigger(isDragging ? start : end);
          document.body.classList.toggle(dragInProgressClass, isDragging);
        };
        dragInstance.on('drag', announce(true)).on('dragend', announce(false));
        dragLogic.onDragInstanceReady({ dragInstance });
      },
    };

    const rows$ = computed(
      $scope,
      [childrenToShow$, entry$, maxVisualDepth$, dndListEntry$, dndTargetDepth$],
      (children, parentListEntry, maxVisualDepth, dndListEntry, dndTargetDepth) =>
        children.map((listEntry) => ({
          listEntry,
          inset: dragLogic.getInsetForEntry({
            listEntry,
            listElement: field,
            parentListEntry,
            maxVisualDepth,
            dndListEntry,
            dndTargetDepth,
          }),
          hasChildren: getReferences(listEntry).length > 0,
          isCollapsed: isEntryCollapsed(listEntry.uuid),
        })),
    );

    /* ------------------------------------------------------------------- changes */

    const addChild = ({ uuid }: ListEntry) => writeReferences(union(getReferences(), [uuid]));
    async function moveTo(move: NewChildren | undefined) {
      if (!move) return;
      await writeReferences(move.references, move.parent);
      openCollapsedEntry(move.parent.uuid);
    }
    const findOutdent = (entry: ListEntry) => outdent(entry, entry$.getValue(), children$.getValue(), field);
    const findIndent = (entry: ListEntry) => indent(entry, children$.getValue(), field);

    expose($scope, {
      list$,
      field,
      canEdit$,
      rows$,
      dragging,
      availableWidthForBadges$,
      containerKey: control.containerKey,
      addReferenceDialogIsOpen$: control.addReferenceDialogIsOpen$,
      /** The row for adding entries reads its parent only once, so it is created again for another entry. */
      entryAsRows$: computed($scope, [entryUuid$, canEdit$], (_uuid, canEdit) => (canEdit ? [entry$.getValue()] : [])),
      maxListElementsInBadges: $scope.$parent.$eval(attributes.maxListElementsInBadges) ?? 'MAX',
      parents$: ancestors.entries$,
      childrenAreLoading$: descendants.isLoading$,
      childrenCouldNotBeLoaded$: descendants.hasFailed$,
      reload: descendants.reload,
      moreToShow$: computed($scope, [openChildren$, limit$], ({ length }, limit) => length > limit),
      hasBranches$: computed($scope, [children$], (children) => children.some((child) => getReferences(child).length > 0)),
      isAnyCollapsed$: computed($scope, [children$, openChildren$], (all, open) => open.length < all.length),
      entryWords$: computed($scope, [list$], $injector.get('SharedAppLogic').getEntryInterpolateParamsForList),
      useDialogForCreationOfEntriesInList$: computed($scope, [list$], (list) => EntryService.useDialogForCreationOfEntriesInList({ list })),
      shouldAddFilterTermActionBeShown: CollectionService.getList()?.id === listId,

      loadMore: () => limit$.setValue(limit$.getValue() + ROWS_PER_STEP),
      toggleEntryCollapsed: (uuid: Uuid) => (isEntryCollapsed(uuid) ? openCollapsedEntry(uuid) : collapseEntry(uuid)),
      openAllEntries: () => collapsedEntryUuids$.setValue([]),
      collapseAllEntries: () => collapsedEntryUuids$.setValue(children$.getValue().map(({ uuid }) => uuid)),
      /** The subentries are shown as rows of the tree, so the cards leave out their field. */
      isShownOnCard: ({ uuid }: { uuid: Uuid }) => uuid !== field.uuid,
      getHrefForParent: ({ shortId, uuid }: ListEntry) =>
        $injector.get('TavrinUrlService').getEntryHref({ listShortId: list$.getValue().shortId, entryAllId: shortId || uuid }),
      openListEntry(entry: ListEntry, event?: JQuery.Event) {
        event?.preventDefault();
        return control.openEntry(list$.getValue(), entry);
      },

      canOutdent: (entry: ListEntry) => findOutdent(entry) !== undefined,
      canIndent: (entry: ListEntry) => findIndent(entry) !== undefined,
      decreaseLevelOfChildListEntry: (entry: ListEntry) => moveTo(findOutdent(entry)),
      increaseLevelOfChildListEntry: (entry: ListEntry) => moveTo(findIndent(entry)),
      removeChildListEntry: ({ uuid }: ListEntry) =>
        TavrinStore.dispatch(
          TavrinStore.entry({ listId, uuid }).updatePath({
            beforeAnchorAllId: null,
            targetDepth: 0,
            elementAllId: field.uuid,
            connected: false,
          }),
        ),
      deprecateChildListEntry: ({ uuid }: ListEntry) =>
        TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).deprecate({ deprecated_at: new Date().toISOString() })),

      getAddReferenceDialog() {
        if ([control.referenceUpdateInProgress$, descendants.isLoading$, descendants.hasFailed$].some((flag$) => flag$.getValue()))
          return null;
        const entry = entry$.getValue();
        // Adding an ancestor as a child would create a cycle.
        const excludedUUIDs = [...getReferences(), entry.uuid, ...parentsOf(entry, field)];
        return control.SelectReferenceDialog({ childList: list$.getValue(), excludedUUIDs, allowCreation: false });
      },
      handleResultOfAddReferenceDialog: addChild,
      createListEntryPrototype: ({ text }: { text: string }) =>
        CollectionService.getListEntryUpdateOrCreateParams({ text, list: list$.getValue(), listElements: listElements$.getValue() }),
      async createSubentryUsingDialog() {
        const created = await ignoreCancel(EntryService.openCreateEntryDialogForList({ list$, listElements: listElements$.getValue() }));
        if (created) await addChild(created);
      },
      addFilterTerm() {
        const filter = CollectionService.getFilter();
        if (!filter) return;
        const modus = $injector.get('ListFilterTermModus').MODI.EQUALS;
        Object.assign(filter.addTerm(listElement$.getValue()), { modus, ancestorUuid: entryUuid$.getValue(), active: true });
        filter.filterCriteriaChanged();
      },
    });
  },
);

/** The tree of subentries of an entry. */
lazyModule('tavrin.controls.values').directive(
  'kelbroUiSubentries',
  inject([], () => ({ restrict: 'EA', scope: {}, templateUrl: '/templates/shared/controls/subentries', controller })),
);
