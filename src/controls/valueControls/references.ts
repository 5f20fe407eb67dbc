import { union } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { reportCompletion } from '../../binding/keys/takeOnEnter';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { isUsingKeyboard } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry, ReferencedEntry } from '../../shared/records';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { followReferencedEntries } from '../references/linkedEntries';
import { connectLinkControl } from './linkControl';

const FIRST_LIMIT = 15;
const MORE = 100;

const controller = inject(
  ['$attrs', '$element', '$injector', '$scope', 'EntryService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
  (attributes, element, $injector, $scope, EntryService, TavrinStore, { allListsById$ }) => {
    const control = connectLinkControl($injector, { scope: $scope, element, attributes });
    const { entry$, listElement$, canEdit$, referenceUpdateInProgress$, getReferences, writeReferences } = control;
    const settings = () => listElement$.getValue().elementData;

    // The record in the field's settings lacks the data that a card needs for permissions and tasks.
    const childList$ = computed($scope, [listElement$, allListsById$], ({ elementData: { childList } }, lists) =>
      childList ? (lists[childList.id] ?? (childList as List & { ACCESS_DENIED?: true })) : undefined,
    );
    const childList = childList$.getValue();
    const isReadable = childList !== undefined && !('ACCESS_DENIED' in childList);

    const limit$ = ObservableValue(FIRST_LIMIT);
    const visibleReferences$ = computed($scope, [entry$, listElement$], (entry, listElement) =>
      (getEntryValue(entry, listElement, 'references_sort') ?? []).filter(({ ACCESS_DENIED }) => !ACCESS_DENIED),
    );
    const { entries$, isLoading$, hasFailed$, reload } = isReadable
      ? followReferencedEntries(
          $scope,
          TavrinStore.entries({ listId: childList.id }),
          computed($scope, [visibleReferences$, limit$], (references, limit) => references.slice(0, limit)),
        )
      : { entries$: ObservableValue([]), isLoading$: ObservableValue(false), hasFailed$: ObservableValue(false), reload() {} };

    const canAdd$ = computed(
      $scope,
      [canEdit$, isLoading$, hasFailed$, childList$],
      (canEdit, isLoading, hasFailed, list) => isReadable && canEdit && !isLoading && !hasFailed && !list?.deprecated_at,
    );
    const showSearch$ = computed($scope, [canAdd$, listElement$], (canAdd) => canAdd && Boolean(settings().allowSearch));
    const showCreateButton$ = computed(
      $scope,
      [canAdd$, listElement$],
      (canAdd) => canAdd && !settings().allowSearch && Boolean(settings().allowCreation),
    );
    control.openChooserIfEmpty(isLoading$, () => entries$.getValue().length === 0, showSearch$.getValue);

    const add = ({ uuid }: Pick<ListEntry, 'uuid'>) =>
      writeReferences(settings().multiple === false ? [uuid] : union(getReferences(), [uuid]));

    /** An entry that was created without a title in the selection dialog. It is opened so that the user can enter one. */
    let untitled: ListEntry | undefined;
    async function addChosen(chosen: ListEntry) {
      control.missingName.resolve(chosen);
      const isUntitled = chosen.uuid === untitled?.uuid;
      untitled = undefined;
      const adding = add(chosen);
      if (!isUntitled && settings().multiple === false && isUsingKeyboard()) reportCompletion();
      await adding;
      if (isUntitled) await control.openEntry(childList$.getValue() as List, chosen, { editTitle: true });
    }

    async function createInDialog(list: List) {
      const { mirrorElementUUID: uuid } = settings();
      const entry = entry$.getValue();
      // If there is a mirror field, the data SDK adds the reference when it creates the entry.
      const entryPrototype = uuid ? toEntryValues({ uuid }, { references: [entry.uuid], references_sort: [entry] }) : {};
      const created: ListEntry | undefined = await ignoreCancel(EntryService.openCreateEntryDialogForList({ list, entryPrototype }));
      if (created && !uuid) await add(created);
    }

    async function createNewEntry() {
      const list = childList$.getValue();
      if (!list || referenceUpdateInProgress$.getValue() || !canAdd$.getValue() || !settings().allowCreation) return;
      if (EntryService.useDialogForCreationOfEntriesInList({ list })) {
        await createInDialog(list);
        return;
      }
      const uuid = createUuid();
      const created = await TavrinStore.dispatch<ListEntry>(TavrinStore.entry({ listId: list.id, uuid }).create({ uuid }));
      await add(created);
      await control.openEntry(list, created, { editTitle: true });
    }

    expose($scope, {
      childList$,
      canEdit$,
      showSearch$,
      showCreateButton$,
      reload,
      createNewEntry,
      containerKey: control.containerKey,
      addReferenceDialogIsOpen$: control.addReferenceDialogIsOpen$,
      referencesToShow$: entries$,
      referencesCouldNotBeLoaded$: hasFailed$,
      moreToShow$: computed($scope, [visibleReferences$, limit$], ({ length }, limit) => length > limit),
      emptyTextId$: computed(
        $scope,
        [visibleReferences$, isLoading$, showSearch$, showCreateButton$],
        ({ length }, isLoading, search, create) => {
          if (!isReadable) return childList ? 'CONTROLS.REFERENCES.NO_ACCESS' : 'CONTROLS.REFERENCES.NO_LIST';
          return length > 0 || isLoading || search || create ? null : 'CONTROLS.REFERENCES.NONE';
        },
      ),
      childListWords$: computed($scope, [childList$], $injector.get('SharedAppLogic').getEntryInterpolateParamsForList),
      dragging: control.makeReordering('tavrin-control-references-dnd'),

      loadMore: () => limit$.setValue(limit$.getValue() + MORE),
      openListEntry: (entry: ReferencedEntry) => control.openEntry(childList$.getValue() as List, entry),
      removeChildListEntry: control.removeReference,
      handleResultOfAddReferenceDialog: addChosen,
      getAddReferenceDialog: () =>
        referenceUpdateInProgress$.getValue() || !showSearch$.getValue()
          ? null
          : control.SelectReferenceDialog({
              childList: childList$.getValue() as List,
              childListElements: settings().childListElements,
              allowCreation: Boolean(settings().allowCreation),
              excludedUUIDs: getReferences(),
              search: control.missingName.search(),
              addEntry(entry) {
                control.missingName.resolve(entry);
                return add(entry);
              },
              takesOne: settings().multiple === false,
              onUntitledCreated: (created) => {
                untitled = created;
              },
            }),
    });
  },
);

/** The entries in another list that an entry refers to. */
lazyModule('tavrin.controls.values').directive(
  'kelbroUiReferences',
  inject([], () => ({ restrict: 'EA', scope: {}, templateUrl: '/templates/shared/controls/references', controller })),
);
