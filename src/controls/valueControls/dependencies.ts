/*
 * Shows the dependencies of an entry in both directions and lets the user add, remove and
 * configure them. A dependency is stored only in the entry that depends on another one. The
 * previous entries therefore come from the entry's own value, while the next ones are found by a
 * query, and changing a next one means writing to the other entry. A new dependency passes a cycle
 * check, then the dependent entry is loaded if it is not the shown one, and finally its references
 * are written.
 */
import { union, without } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { dependencyTypes } from '../../shared/constants/lists';
import type { ListEntry, ReferencedEntry, Uuid } from '../../shared/records';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { getTaskProgress } from '../../shared/utils/entries/tasks';
import { describedError } from '../../shared/utils/errorOf';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { type EntryQuery, followMatchingEntries, followReferencedEntries } from '../references/linkedEntries';
import { dependsOn } from '../references/links';
import { connectLinkControl } from './linkControl';

const controller = inject(
  ['$attrs', '$element', '$injector', '$scope', '$translate', 'TavrinStore', 'tavrinLazyLoad', 'utils'],
  (attributes, element, $injector, $scope, $translate, TavrinStore, tavrinLazyLoad, utils) => {
    const control = connectLinkControl($injector, { scope: $scope, element, attributes });
    const { list$, listElement$, listElements$, entry$, canEdit$, getReferences, writeReferences } = control;
    // The field and the list are read once. The model, both queries and the writes below keep
    // using them for the life of the controller, even if the observables change later.
    const field = listElement$.getValue();
    const { id: listId } = list$.getValue();
    const model = TavrinStore.entries({ listId });
    const elementcategories = Object.values(TavrinStore.getEcMap());

    const previous = followReferencedEntries(
      $scope,
      model,
      computed($scope, [entry$], (entry) => getEntryValue(entry, field, 'references_sort') ?? []),
    );
    // The next entries are not stored in this one: they are the entries that refer to it.
    const next = followMatchingEntries(
      $scope,
      model,
      computed($scope, [control.entryUuid$], (uuid): EntryQuery => {
        // `filter` and `matches` express one condition in two forms: the field's value contains
        // this entry's uuid. The first is a filter tree, the second tests an entry at hand, so a
        // change to one needs the same change in the other.
        const builder = makeFilterTreeBuilder({ listElements: [field], elementcategories });
        return {
          filter: builder.filterTree({ terms: [builder.term({ elementId: field.id, modus: filterTermModi.CONTAINS, value: [uuid] })] }),
          matches: (entry) => getReferences(entry).includes(uuid),
        };
      }),
    );
    const initialLoadInProgress$ = computed($scope, [previous.isLoading$, next.isLoading$], (...flags) => flags.includes(true));
    // Only the previous entries decide whether the control counts as empty. An entry that others
    // depend on, but which depends on none itself, is still empty in this sense. The check is
    // passed as a function, so it reads the list when it is called and not now.
    control.openChooserIfEmpty(initialLoadInProgress$, () => previous.entries$.getValue().length === 0);

    const previousEntriesTaskSummary$ = computed($scope, [previous.entries$, list$, listElements$], (listEntries, list, listElements) => {
      const { all, done } = getTaskProgress({
        taskData: utils.getTaskData({ list, listElements, elementcategories }),
        listEntries: listEntries as ListEntry[],
      });
      // With 3 previous entries of which 1 is done, the text is built for a count of 2. When all
      // are done, or there are none, the text is empty.
      return all > done ? $translate.instant('DEPENDENCIES.PENDING_PREVIOUS_DEPENDENCIES', { count: all - done }) : '';
    });

    const directions = [
      { id: 'previous', displayString: $translate.instant('DEPENDENCIES.PREVIOUS') },
      { id: 'next', displayString: $translate.instant('DEPENDENCIES.NEXT') },
    ];
    // Starts with "previous", so unless the user switches, a chosen entry becomes one that this
    // entry depends on.
    const dependencySelectionMode$ = ObservableValue(directions[0]);
    const load = (uuids: Uuid[]) => model.loadViaUUID({ uuids });

    async function addDependency(chosen: ListEntry) {
      const tellFailure = startAttempt($injector, { action: 'add dependency' });
      const own = entry$.getValue().uuid;
      // If A is shown and B is chosen, "previous" makes A the dependent and B the required entry,
      // and "next" makes it the other way round. The check below asks whether the required entry
      // already depends on the dependent one, since the new link would then close a circle.
      const [dependentUuid, requiredUuid] = dependencySelectionMode$.getValue().id === 'next' ? [chosen.uuid, own] : [own, chosen.uuid];
      // The server refuses cycles too, but offline the cycle would be shown until the next connection. If the chain fails to load,
      // the server decides.
      if (await dependsOn(requiredUuid, dependentUuid, field, load).catch(() => false)) {
        tellFailure(describedError($translate.instant('DEPENDENCIES.CYCLE')));
        return;
      }
      // A search result may lack the field's value, and saving it would remove the entry's other dependencies.
      const [dependent] = dependentUuid === own ? [entry$.getValue()] : await load([dependentUuid]).catch(() => []);
      // Only an addition to this entry settles the missing name. In the "next" direction the
      // reference is written to the chosen entry instead.
      if (dependentUuid === own) control.missingName.resolve(chosen);
      // `union` keeps the existing references and their order, and adds nothing if the uuid is
      // already among them.
      if (dependent) await writeReferences(union(getReferences(dependent), [requiredUuid]), dependent);
      else tellFailure(describedError($translate.instant('CONTROLS.REFERENCES.LOADING_FAILED')));
    }

    // A flag that was never stored counts as false, so `setMilestoneFlag(false)` sees no change
    // there and sends nothing.
    const isMilestone$ = computed($scope, [entry$], (entry) => Boolean(getEntryValue(entry, field, 'milestone')));

    expose($scope, {
      list$,
      entry$,
      canEdit$,
      isMilestone$,
      initialLoadInProgress$,
      previousEntriesTaskSummary$,
      dependencySelectionMode$,
      containerKey: control.containerKey,
      addReferenceDialogIsOpen$: control.addReferenceDialogIsOpen$,
      previousEntries$: previous.entries$,
      nextEntries$: next.entries$,
      couldNotBeLoaded$: computed($scope, [previous.hasFailed$, next.hasFailed$], (...flags) => flags.includes(true)),
      dragging: control.makeReordering('tavrin-control-dependencies-dnd'),

      reload() {
        previous.reload();
        next.reload();
      },
      isShownOnCard: ({ uuid }: { uuid: Uuid }) => uuid !== field.uuid,
      openListEntry: (entry: ReferencedEntry) => control.openEntry(list$.getValue(), entry),
      removePreviousListEntry: control.removeReference,
      // The link is stored in the other entry, so this entry's uuid is taken out of that one's
      // references. The shown entry itself is not written.
      removeNextListEntry: (entry: ListEntry) => writeReferences(without(getReferences(entry), entry$.getValue().uuid), entry),
      async setMilestoneFlag(milestone: boolean) {
        if (!canEdit$.getValue() || milestone === isMilestone$.getValue()) return;
        await TavrinStore.dispatch(TavrinStore.entry({ listId, uuid: entry$.getValue().uuid }).update(toEntryValues(field, { milestone })));
      },

      // The types are stored in the source entry under the uuid of the target. There are two
      // fallbacks: a link without a stored type is looked up as "sf", and a stored type that
      // `dependencyTypes` does not know gives the entry for "sf" as well.
      getDependencyType: (source: ListEntry, target: ReferencedEntry) =>
        dependencyTypes[getEntryValue(source, field, 'tags')?.[target.uuid]?.type ?? 'sf'] ?? dependencyTypes.sf,
      DependencySettingsDialog: (sourceListEntry: ListEntry, targetListEntry: ListEntry) =>
        tavrinLazyLoad.makeDialog(
          'tavrin.dialogs',
          'DependencySettingsDialog',
        )({ list: list$.getValue(), listElement: field, sourceListEntry, targetListEntry }),
      getDependencySelectionModeDialog: () =>
        tavrinLazyLoad.makeDialog(
          'tavrin.dialogs',
          'TavrinUiSelectDialog',
        )({
          titleTranslateId: 'DEPENDENCIES.DIRECTION',
          key: 'id',
          displayKey: 'displayString',
          options: directions,
          initialOption: dependencySelectionMode$.getValue(),
        }),
      // Gives no dialog while references are being written. The exclusions cover the entry itself
      // and the entries linked to it in either direction, so an existing pair cannot be chosen
      // again or reversed. Longer circles are left to the check in `addDependency`.
      getAddReferenceDialog: () =>
        control.referenceUpdateInProgress$.getValue()
          ? null
          : control.SelectReferenceDialog({
              childList: list$.getValue(),
              excludedUUIDs: [entry$.getValue().uuid, ...getReferences(), ...next.entries$.getValue().map(({ uuid }) => uuid)],
              allowCreation: true,
              search: control.missingName.search(),
            }),
      handleResultOfAddReferenceDialog: addDependency,
    });
  },
);

/** Shows the entries that an entry depends on, and those that depend on it. */
lazyModule('tavrin.controls.values').directive(
  'kelbroUiDependencies',
  inject([], () => ({ restrict: 'EA', scope: {}, templateUrl: '/templates/shared/controls/dependencies', controller })),
);
