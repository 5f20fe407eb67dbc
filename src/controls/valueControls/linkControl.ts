import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, ReferencedEntry, Uuid } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import type { DragAndDropConfiguration } from '../../ui/contracts';
import { referencesOf, reorderShown } from '../references/links';
import '/templates/shared/controls/linked-entries.css';
import { followMissingName } from './missingName';
import type { ValueControlPlace } from './valueControl';

interface Bindings {
  listElements$?: ReadOnlyObservableValue<ListElement[]>;
  containerKey?: string;
  openAddReferenceIfEmpty: boolean;
}

/** Shared logic of the controls for references, subentries and dependencies. All changes are saved immediately. */
export function connectLinkControl($injector: Injector, place: ValueControlPlace) {
  const TavrinStore = $injector.get('TavrinStore');
  const { scope, attributes } = place;
  // There is no edit mode, since there is nothing to save when the control loses the focus.
  const control = $injector.get('connectValueControl')(place, { handlesEnter: true, handlesVertical: true, hasEditMode: false });
  const { list$, listElement$, canEdit$ } = control;
  const bindings = $injector.get('tavgularComponentBindings')<Bindings>(scope, attributes, {
    listElements$: '?$',
    containerKey: '?*',
    openAddReferenceIfEmpty: '!*',
  });

  // Hosts outside the entry details pass the entry as it was when they were opened.
  const entry$ = ObservableValue(control.listEntry$.getValue());
  const entryUuid$ = computed(scope, [control.listEntry$], ({ uuid }) => uuid);
  let unfollowEntry = () => {};
  onScopeEnd(
    scope,
    control.listEntry$.onChange(entry$.setValue),
    entryUuid$.stream((uuid) => {
      unfollowEntry();
      unfollowEntry = TavrinStore.entry({ listId: list$.getValue().id, uuid }).subscribe(entry$.setValue, { catchUp: true });
    }),
    () => unfollowEntry(),
  );

  const missingName = followMissingName($injector, control, bindings.openAddReferenceIfEmpty);

  const referenceUpdateInProgress$ = ObservableValue(false);
  const addReferenceDialogIsOpen$ = ObservableValue(false);
  const getReferences = (entry: object = entry$.getValue()) => referencesOf(entry, listElement$.getValue());

  /** Saves the references of this or another entry of the list, if they have changed. */
  async function writeReferences(references: Uuid[], entry = entry$.getValue()) {
    if (!canEdit$.getValue() || references.join() === getReferences(entry).join()) return;
    referenceUpdateInProgress$.setValue(true);
    const values = { ...toEntryValues(listElement$.getValue(), { references }), updated_at: new Date().toISOString() };
    // The store reports the failure and reverts the change.
    await TavrinStore.dispatch(TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).update(values)).catch(console.warn);
    referenceUpdateInProgress$.setValue(false);
  }

  return {
    list$,
    listElement$,
    listElements$: bindings.listElements$ ?? ObservableValue<ListElement[]>([]),
    containerKey: bindings.containerKey,
    canEdit$,
    entry$: entry$.readOnly(),
    entryUuid$,
    referenceUpdateInProgress$,
    addReferenceDialogIsOpen$,
    missingName,
    getReferences,
    writeReferences,
    SelectReferenceDialog: $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectReferenceDialog'),

    async removeReference({ uuid }: ReferencedEntry) {
      if (!referenceUpdateInProgress$.getValue()) await writeReferences(getReferences().filter((other) => other !== uuid));
    },

    openEntry: (list: List, listEntry: ReferencedEntry, options: { editTitle?: boolean } = {}) =>
      ignoreCancel(
        $injector
          .get('EntryService')
          .openEntryModal({ list, listEntry: { ...listEntry }, reloadListEntry: Boolean(listEntry.id), ...options }),
      ),

    /** For hosts that open the control only to add something, or with a name that was not found. Waits until its data has loaded. */
    openChooserIfEmpty(isLoading$: ReadOnlyObservableValue<boolean>, isEmpty: () => boolean, canSearch = () => true) {
      if (!bindings.openAddReferenceIfEmpty) return;
      const isReady$ = computed(scope, [isLoading$, canEdit$], (isLoading, canEdit) => !isLoading && canEdit);
      onScopeEnd(
        scope,
        ObservableValue.when(isReady$, () => addReferenceDialogIsOpen$.setValue(canSearch() && (isEmpty() || missingName.isThere()))),
      );
    },

    /** Rows have their entry's UUID in `data-uuid`. */
    makeReordering: (name: string): DragAndDropConfiguration => ({
      name,
      options: { direction: 'vertical', axis: 'y', mirrorContainer: document.body, moves: () => canEdit$.getValue() },
      on: {
        drop(_event, _row, container: JQLite) {
          const shown = [...container[0].children].flatMap((row) => row.getAttribute('data-uuid') ?? []);
          void writeReferences(reorderShown(getReferences(), shown));
        },
      },
    }),
  };
}
