/*
 * Moves or copies entries to a target list, and lets the user decide which field receives which
 * values. The controller loads two things side by side: the affected entries with their
 * subentries, once, and the field mapping, again for each target. Both must be there before the
 * mapping is judged, because only fields that hold values raise questions. Notes and counts are
 * derived from these observable values. On submit, the choices become a single move action, unless
 * two fields share a target; then the dialog stays open and highlights them.
 */
import { v4 as createUuid } from 'uuid';
import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementMapping, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { isTransferable } from '../../shared/utils/entries/pairFields';
import { flag, validateParameters } from '../../shared/utils/validateParameters';
import type { FilterOrTree } from '../../workspaces/contracts';
import { hasSubentries, loadEntriesBelow } from '../entriesBelow';
import { loadAllEntries } from '../loadAllEntries';
import {
  countLostDependencies,
  findDoubleTargets,
  findElementsInQuestion,
  loadElementMapping,
  willStandSideBySide,
} from './elementMapping';

/**
 * Checked by validateParameters before the dialog is created. An absent target list is allowed,
 * since the controller then proposes one.
 */
const parameters = {
  list: { type: 'object' },
  copyEntries: { type: 'boolean' },
  shouldMoveAll: flag(false),
  listEntryUuids: { type: 'array' },
  filter: { type: ['object', 'null', 'undefined'] },
  targetList: { type: ['object', 'undefined'] },
} as const;

interface Move {
  list: List;
  copyEntries: boolean;
  shouldMoveAll: boolean;
  /** With `shouldMoveAll`, these are the entries that stay. */
  listEntryUuids: readonly Uuid[];
  filter?: FilterOrTree | null;
  targetList?: List;
}

/**
 * Returns criteria that were passed directly unchanged. A filter object counts only if it belongs
 * to this list and has something set; otherwise the result is undefined, which means no filter.
 */
function getFilterTree({ list, filter }: Move) {
  if (!filter || !('buildFilterCriteria' in filter)) return filter ?? undefined;
  const { listId } = filter as ListFilter;
  return listId === list.id && (filter as ListFilter).getTotal() > 0 ? filter.buildFilterCriteria() : undefined;
}

function getEntryNames($injector: Injector, list: List) {
  const { getListEntryNameForList } = $injector.get('utils');
  return { entryName: getListEntryNameForList({ list, plural: false }), entryNamePlural: getListEntryNameForList({ list, plural: true }) };
}

interface Chosen {
  /** Null if these are all entries of the list. */
  chosen: ListEntry[] | null;
  /** The subentries that would be archived because their parents leave the list. */
  below: ListEntry[];
  /** Whether there are subentries among all entries of the list. */
  hasSubentries?: boolean;
}

/**
 * Loads what the dialog must know about the entries before it can warn about subentries and
 * dependencies. The result is kept for all targets, as it does not depend on them.
 */
async function loadChosen($injector: Injector, move: Move): Promise<Chosen> {
  const { list, shouldMoveAll, listEntryUuids, copyEntries } = move;
  const filter = getFilterTree(move);
  // Copying archives no subentries and loses no dependencies, so the single entries are not
  // needed, even with a filter or exceptions. The null makes the later checks consider the whole
  // list.
  if (shouldMoveAll && (copyEntries || (!filter && listEntryUuids.length === 0)))
    return { chosen: null, below: [], hasSubentries: await hasSubentries($injector, list) };
  const entries = $injector.get('TavrinStore').entries({ listId: list.id });
  // The same uuids have opposite meanings here: in the first case they are left out, in the second
  // they are the ones to load.
  const chosen = await (shouldMoveAll
    ? loadAllEntries(entries, { filter, excludeListEntryUUIDs: listEntryUuids })
    : entries.loadViaUUID({ uuids: listEntryUuids }));
  return { chosen, below: copyEntries ? [] : await loadEntriesBelow($injector, list, chosen) };
}

type Mapping = Pick<ElementMapping, 'suggestionsMap'> & { confirmedElements: readonly Uuid[] | null };

/**
 * Dispatches the move, announces it and returns the resulting entries. Without a mapping, the
 * action simply carries no field map.
 */
async function send($injector: Injector, move: Move, target: List, mapping?: Mapping) {
  const { list, copyEntries, shouldMoveAll, listEntryUuids } = move;
  const TavrinStore = $injector.get('TavrinStore');
  // The dialog's close handler passes a null filter when it has listed all entries itself, so none
  // is sent along then.
  const filter = getFilterTree(move);
  // Each listed entry gets its new uuid here, so a and b become a map with two fresh values. With
  // shouldMoveAll the uuids name the entries that stay, so there is nothing to map and null is
  // sent.
  const action = TavrinStore.entries({ listId: list.id }).moveListEntriesToList({
    targetListId: target.id,
    listEntryUuids,
    listEntryUuidMap: shouldMoveAll ? null : Object.fromEntries(listEntryUuids.map((uuid) => [uuid, createUuid()])),
    deprecateSourceEntries: !copyEntries,
    shouldMoveAll,
    ...mapping,
    ...(filter && { filter }),
  });
  const entries = await announceWhenSaved(
    $injector,
    () => TavrinStore.dispatch<ListEntry[]>(action),
    ({ length: count }) => {
      // The count is that of the entries returned, not of those selected. Copying three gives
      // LIST_ENTRIES.COPIED_MULTIPLE_ENTRIES, and moving one gives LIST_ENTRIES.MOVED_ONE_ENTRY.
      const textId = `LIST_ENTRIES.${copyEntries ? 'COPIED' : 'MOVED'}_${count > 1 ? 'MULTIPLE_ENTRIES' : 'ONE_ENTRY'}`;
      const message = $injector.get('$translate').instant(textId, { count, list: target.name, ...getEntryNames($injector, list) });
      $injector.get('ToastService').create({ type: 'success', message, showOkayButton: true, timeout: 3000 });
    },
  );
  // the next synchronization will catch up
  TavrinStore.triggerListSynchronization({ listId: target.id }).then(undefined, (error) => console.info(error));
  return entries;
}

const makeController = (move: Move, submitButtonText: string) =>
  inject(
    ['$dialog', '$injector', '$scope', 'ListModelService', 'TavrinUiSelectDialog', 'WorkspacesAndListsLiveCache', 'appConfig'],
    ($dialog, $injector, $scope, ListModelService, TavrinUiSelectDialog, cache, appConfig) => {
      const { list } = move;
      const targetList$ = ObservableValue<List | null>(null);
      const isLoading$ = ObservableValue(true);
      const mapping$ = ObservableValue<ElementMapping | null>(null);
      // Source fields to highlight: first those with a doubtful target, and after a rejected
      // submit those that share one.
      const inQuestion$ = ObservableValue<Uuid[]>([]);
      const isMappingVisible$ = ObservableValue(false);
      /** Undefined until it has loaded. */
      const chosen$ = ObservableValue<Chosen | undefined>(undefined);
      const takesSubentriesAlong$ = ObservableValue(true);
      const note$ = ObservableValue<'CHECK_MAPPING' | 'TARGET_USED_TWICE' | 'LOADING_FAILED' | 'SUBENTRIES_UNKNOWN' | null>(null);
      /** The fields that the user was asked about, or that the user has changed. */
      const confirmed = new Set<Uuid>();
      // Numbers the calls of setTargetList. Zero means that no target has been set yet, neither by
      // the caller nor by the user.
      let latestRequest = 0;
      // Assigned by loadEntries and awaited by setTargetList, so loadEntries has to run first.
      let loading: PromiseLike<Chosen>;
      function loadEntries() {
        note$.setValue(null);
        loading = $injector.get('$q').when(loadChosen($injector, move));
        loading.then(chosen$.setValue, () => note$.setValue('SUBENTRIES_UNKNOWN'));
      }

      // Decides whether the user has to look at the mapping. Subentries are checked as well,
      // because they may go along; a null for all entries is passed on as null.
      function showMapping(mapping: ElementMapping, targetList: List, { chosen, below }: Chosen) {
        const inQuestion = findElementsInQuestion($injector, mapping, chosen && [...chosen, ...below]);
        // Fields in question count as confirmed by being shown, even if the user leaves them
        // unchanged.
        for (const uuid of inQuestion) confirmed.add(uuid);
        const { sourceListElements, targetListElements, suggestionsMap } = mapping;
        const context = { sourceList: list, sourceListElements, targetList, targetListElements, mapping: suggestionsMap };
        // A mapping without a time of update is shown even if no field is in question, unless the
        // app's configuration calls it perfect.
        const isNew = !mapping.suggestionsMap_updated_at && !appConfig.getInContext('isElementMappingPerfect', context);
        mapping$.setValue(mapping);
        inQuestion$.setValue(inQuestion);
        isMappingVisible$.setValue(isNew || inQuestion.length > 0);
        note$.setValue(inQuestion.length > 0 ? 'CHECK_MAPPING' : null);
      }

      async function setTargetList(chosen?: List | null) {
        const request = ++latestRequest;
        // The entries' own list is treated like no target, which also keeps the submit button
        // disabled.
        const target = chosen && chosen.id !== list.id ? chosen : null;
        targetList$.setValue(target);
        // Results of the former target are cleared before the first await, so its fields are never
        // shown beside the new target's name.
        mapping$.setValue(null);
        note$.setValue(null);
        confirmed.clear();
        isLoading$.setValue(target !== null);
        if (!target) return;
        try {
          const [mapping, chosen] = await Promise.all([loadElementMapping($injector, list, target), loading]);
          // Answers may arrive in a different order than the requests. If the user picks A and
          // then B, the late answer for A carries number 1 while the latest is 2, and it is
          // ignored.
          if (request === latestRequest) showMapping(mapping, target, chosen);
        } catch {
          // Finds out which of the two failed: if the entries did load, the trouble lies with the
          // mapping or its evaluation.
          const note = await loading.then(
            () => 'LOADING_FAILED' as const,
            () => 'SUBENTRIES_UNKNOWN' as const,
          );
          if (request === latestRequest) note$.setValue(note);
        }
        if (request === latestRequest) isLoading$.setValue(false);
      }

      loadEntries();
      if (move.targetList) void setTargetList(move.targetList);
      // Proposes the last target used, or else the first other list. If there is none or the
      // request fails, the target is null, and setting that ends the loading state.
      void $injector
        .get('$q')
        .all([cache.getWorkspacesWithLists(), ListModelService.getLastTargetList({ listAllId: list.id })])
        .then(([workspaces, last]) => {
          const others = workspaces.flatMap(({ lists }) => lists).filter(({ id }) => id !== list.id);
          return others.find(({ id }) => id === last?.id) ?? others[0];
        })
        // let the user choose one
        .catch(() => null)
        .then((target) => {
          // A target from the caller or a quick choice by the user has raised the counter already,
          // and must not be replaced by this proposal.
          if (latestRequest === 0) void setTargetList(target);
        });

      // Fields that cannot be transferred get no row. A null target stands for a field whose
      // values are left out.
      const rows$ = computed($scope, [mapping$, inQuestion$], (mapping, inQuestion) =>
        (mapping?.sourceListElements ?? [])
          .filter(({ elementcategory }) => isTransferable($injector.get('TavrinStore').getEcMap()[elementcategory]))
          .map((source) => ({
            source,
            target: mapping?.targetListElements.find(({ uuid }) => uuid === mapping.suggestionsMap[source.uuid]) ?? null,
            isHighlighted: inQuestion.includes(source.uuid),
          })),
      );
      type Row = ReturnType<typeof rows$.getValue>[number];
      // The entries are required too, because the close handler reads them without a check of its
      // own.
      const isDisabled$ = computed(
        $scope,
        [targetList$, isLoading$, chosen$],
        (target, isLoading, chosen) => !target || isLoading || !chosen,
      );

      expose($scope, {
        submitButtonText,
        targetList$,
        workspaceName$: computed($scope, [targetList$, cache.workspacesById$], (target, byId) => target && byId[target.workspaceId]?.name),
        isLoading$,
        isDisabled$,
        isMappingVisible$,
        note$,
        canRetry$: computed($scope, [note$], (note) => note === 'LOADING_FAILED' || note === 'SUBENTRIES_UNKNOWN'),
        // Entries that have loaded are kept. If they have not, they are requested again first, so
        // that setTargetList waits for the new attempt and not for the failed one.
        retry() {
          if (!chosen$.getValue()) loadEntries();
          const target = targetList$.getValue();
          if (target) void setTargetList(target);
        },
        subentryCount$: computed($scope, [chosen$], (chosen) => chosen?.below.length ?? 0),
        takesSubentriesAlong$,
        lostDependencyCount$: computed($scope, [mapping$, chosen$, takesSubentriesAlong$], (mapping, moved, takesSubentriesAlong) =>
          mapping && moved?.chosen && !move.copyEntries
            ? countLostDependencies($injector, mapping, [...moved.chosen, ...(takesSubentriesAlong ? moved.below : [])])
            : 0,
        ),
        willStandSideBySide$: computed($scope, [mapping$, chosen$, takesSubentriesAlong$], (mapping, moved, takesSubentriesAlong) => {
          if (!mapping || !moved) return false;
          const { chosen, below, hasSubentries = false } = moved;
          // Passes an array when the entries are known, and otherwise just whether the list has
          // any subentries.
          return willStandSideBySide($injector, mapping, chosen ? [...chosen, ...(takesSubentriesAlong ? below : [])] : hasSubentries);
        }),
        rows$,
        setTargetList,
        SelectListDialog: () =>
          appConfig.getInContext('SelectListDialog')?.({
            selectedList: targetList$.getValue(),
            isListDiabled: ({ id }: List) => id === list.id,
            // the user may have no other list to add entries to
            offerCreation: true,
          }),
        // Offers only target fields of the same category as the source, and an option to leave the
        // field out.
        SelectTargetElementDialog: ({ source, target }: Row) =>
          TavrinUiSelectDialog({
            title: source.name,
            options: mapping$.getValue()?.targetListElements.filter(({ elementcategory }) => elementcategory === source.elementcategory),
            initialOption: target,
            key: 'uuid',
            displayKey: 'name',
            nullable: true,
            nullOptionTitle: $injector.get('$translate').instant('MOVE_ENTRIES.LEAVE_OUT'),
          }),
        // Replaces the mapping with a changed copy, so the rows are computed again. The
        // highlighting stays, because it depends on the fields in question and not on the choice.
        selectTargetListElement(source: ListElement, target: ListElement | null) {
          const mapping = mapping$.getValue();
          confirmed.add(source.uuid);
          if (mapping)
            mapping$.setValue({ ...mapping, suggestionsMap: { ...mapping.suggestionsMap, [source.uuid]: target?.uuid ?? null } });
        },
      });

      $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
        if (isCancel || reasonToClose === $dialog.reasonsToClose.clickOutside) return reject();
        const target = targetList$.getValue();
        if (!target || isDisabled$.getValue()) return undefined;
        const map = mapping$.getValue()?.suggestionsMap;
        // With a and b both mapped to x, and c mapped to null, this yields a and b. Fields that
        // are left out never count as doubles.
        const doubles = findDoubleTargets(map ?? {});
        const { chosen, below } = chosen$.getValue()!;
        // Subentries are sent along by naming every entry. If all but c are to move, with a and b
        // chosen and a1 below a, the uuids change from c, which stays, to a, b and a1, which move.
        // The flag and the filter must be reset with them, or the list would be read as
        // exceptions.
        const whole =
          below.length > 0 && takesSubentriesAlong$.getValue()
            ? { ...move, shouldMoveAll: false, filter: null, listEntryUuids: [...(chosen ?? []), ...below].map(({ uuid }) => uuid) }
            : move;
        // Null tells that the user never saw the mapping, as opposed to an empty array, where it
        // was shown without any field in question or changed.
        const confirmedElements = isMappingVisible$.getValue() ? [...confirmed] : null;
        // The dialog resolves only after the move has gone through, with the entries that it
        // returned.
        if (doubles.length === 0) return resolve(await send($injector, whole, target, map && { suggestionsMap: map, confirmedElements }));
        inQuestion$.setValue(doubles);
        isMappingVisible$.setValue(true);
        return note$.setValue('TARGET_USED_TWICE');
      });
    },
  );

/** Moves or copies entries to another list, and maps their fields. */
lazyModule('tavrin.dialogs').factory(
  'MoveEntriesDialog',
  inject(
    ['$injector', '$translate', 'SharedAppLogic', 'TavrinUiDialogService'],
    ($injector, $translate, SharedAppLogic, TavrinUiDialogService) => (options) => {
      const move = validateParameters({ listEntryUuids: [], copyEntries: false, ...options }, parameters);
      // Moving all uses the plural whatever the number of uuids, since those are exceptions then.
      // A single copied entry gives LIST_ENTRIES.COPY_ENTRY for the button, and the title adds
      // _TO_LIST.
      const action = `LIST_ENTRIES.${move.copyEntries ? 'COPY' : 'MOVE'}_${move.shouldMoveAll || move.listEntryUuids.length > 1 ? 'ENTRIES' : 'ENTRY'}`;
      return TavrinUiDialogService.createDialog<ListEntry[]>({
        listId: move.list.id,
        about: { listId: move.list.id, permission: move.copyEntries ? 'getListEntries' : 'deprecateListEntries' },
        title: $translate.instant(`${action}_TO_LIST`, { ...SharedAppLogic.getEntryInterpolateParamsForList(move.list) }),
        dialogClassNames: ['modal-tavrin-move-entries', 'tavrin-ui-dialog--medium'],
        isAction: true,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-move-entries-dialog',
        controller: makeController(move, $translate.instant(action, getEntryNames($injector, move.list))),
      });
    },
  ),
);
