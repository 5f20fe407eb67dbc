import { cloneDeep } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { offerDrafts } from '../../../binding/texts/offerDrafts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Checklist, List, ListEntry } from '../../../shared/records';
import { compareLines, movedLine } from '../../../shared/utils/texts/compareLines';
import { type TextPlace, textPlaceIn } from '../../../shared/utils/texts/textPlace';
import type { DragAndDropConfiguration, InlineEditText, ModelDrop } from '../../../ui/contracts';
import { getPercentageOfItems } from './checklistProgress';
import { clickOnEnter } from './clickOnEnter';
import { observeMayEdit } from './observeMayEdit';

type Observable<Value> = ReadOnlyObservableValue<Value>;
interface Bindings {
  list$: Observable<List>;
  listEntry$: Observable<ListEntry>;
  implicit: boolean;
}
type Item = Checklist['items'][number];
type Place = { checklist: Pick<Checklist, 'uuid'>; itemIndex: number };

/** An item as a row. Items have no id, so a row is identified by its text, and by a number among rows with equal text. */
type ItemRow = Item & { key: string; itemIndex: number };
type ShownChecklist = Checklist & { rows: ItemRow[] };

export function makeRows({ items, shouldCheckedItemsBeHidden }: Checklist, formerTexts?: ReadonlyMap<string, string>): ItemRow[] {
  const equalTexts = new Map<string, number>();
  const rows = items.map((item, itemIndex) => {
    const text = formerTexts?.get(item.text) ?? item.text;
    const number = equalTexts.get(text) ?? 0;
    equalTexts.set(text, number + 1);
    return { ...item, itemIndex, key: `${number}:${text}` };
  });
  return shouldCheckedItemsBeHidden ? rows.filter(({ checked }) => !checked) : rows;
}

/** Moves an item within or between checklists. It is placed after the visible row that precedes it, so hidden items keep their places. */
export function moveItem(
  checklists: readonly Checklist[],
  { from, to, itemIndex, previous }: { from: string; to: string; itemIndex: number; previous?: ItemRow },
): Checklist[] {
  const moved = cloneDeep(checklists) as Checklist[];
  const [source, target] = [from, to].map((uuid) => moved.find((checklist) => checklist.uuid === uuid)!);
  const [item] = source.items.splice(itemIndex, 1);
  const isBehindItsOldPlace = source === target && previous && previous.itemIndex > itemIndex;
  target.items.splice(previous ? previous.itemIndex + (isBehindItsOldPlace ? 0 : 1) : 0, 0, item);
  return moved;
}

/** The checklists of an entry. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogChecklists', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-checklists',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'TavrinStore', 'TextEditing', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $element, $injector, $scope, TavrinStore, TextEditing, tavgularComponentBindings, tavrinLazyLoad) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '<', listEntry$: '<', implicit: '!' });
      /** A task has exactly one checklist: the first one, which is stored with its first item. */
      const isImplicit = bindings.implicit;
      const list$ = bindings.list$;
      const listEntry$ = bindings.listEntry$;

      /* ------------------------------------------------------------ checklists, including pending changes of this page */

      const fresh: Checklist[] = isImplicit
        ? [{ uuid: createUuid(), name: 'Checklist', items: [], shouldCheckedItemsBeHidden: false }]
        : [];
      const getStored = (): readonly Checklist[] => (listEntry$.getValue().checklists?.length ? listEntry$.getValue().checklists! : fresh);
      let current = getStored();
      let changesUnderWay = 0;
      const itemInlineEditInProgress$ = ObservableValue(false);
      /** An edited item keeps its row, because the click that has ended the edit may be on one of its buttons. */
      const formerTexts = new Map<string, string>();
      const checklists$ = ObservableValue<ShownChecklist[]>([]);
      const show = (checklists: readonly Checklist[]) => {
        current = checklists;
        // use a copy, since the drag-and-drop library moves the rows in it
        checklists$.setValue(
          (isImplicit ? checklists.slice(0, 1) : checklists).map((checklist) => ({ ...checklist, rows: makeRows(checklist, formerTexts) })),
        );
      };
      const showStored = () => {
        // somebody else may remove the item that is being edited, or one above it
        if (changesUnderWay === 0 && !itemInlineEditInProgress$.getValue()) show(getStored());
      };
      onScopeEnd($scope, listEntry$.stream(showStored));

      /** The checklists of an entry are stored as one value. Quick changes build on each other, not on the last response. */
      async function change(modify: (checklists: readonly Checklist[]) => readonly Checklist[]) {
        const { listId, uuid } = listEntry$.getValue();
        // The SDK may know items by others that are not shown here yet. Without the former values, this change would remove them.
        const formerValues = { checklists: current };
        const changed = modify(current);
        show(changed);
        changesUnderWay++;
        try {
          await TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).updateChecklists(changed), { formerValues });
        } finally {
          changesUnderWay--;
          showStored();
        }
      }
      const changeChecklist = (uuid: string, modify: (checklist: Checklist) => Checklist) =>
        change((checklists) => checklists.map((checklist) => (checklist.uuid === uuid ? modify(checklist) : checklist)));
      const changeItem = ({ checklist, itemIndex }: Place, modify: (item: Item) => Item) =>
        changeChecklist(checklist.uuid, ({ items, ...rest }) => ({
          ...rest,
          items: items.map((item, index) => (index === itemIndex ? modify(item) : item)),
        }));

      /* ------------------------------------------------------------ editing an item, while others change the checklist */

      const findItems = (checklists: readonly Checklist[], { uuid }: Pick<Checklist, 'uuid'>) =>
        checklists.find((checklist) => checklist.uuid === uuid)?.items ?? [];
      /**
       * Finds the shown item among the stored ones. Items have no id, so a changed item is found by its neighbours. Returns undefined if it
       * was removed, or if the stored checklist does not have the latest changes yet.
       */
      function findStoredIndex({ checklist, itemIndex }: Place): number | undefined {
        if (changesUnderWay > 0) return undefined;
        const [shown, stored] = [current, getStored()].map((checklists) => findItems(checklists, checklist).map(({ text }) => text));
        const changes = compareLines(shown, stored);
        const isRemoved = changes.some(
          ({ from, to, start, end }) => itemIndex < to && itemIndex - from >= end - start && itemIndex >= from,
        );
        return isRemoved ? undefined : movedLine(changes, itemIndex);
      }
      const draftKeyOf = ({ uuid }: Pick<Checklist, 'uuid'>, text: string) => ({ ...textPlaceIn(listEntry$.getValue(), uuid), item: text });
      /** Drafts are found by the stored text of their item. If somebody else has changed or removed it, the user can copy the draft. */
      function offerLostDrafts({ uuid, items }: Checklist) {
        const entry = listEntry$.getValue();
        const isThere = (item?: string) => items.some(({ text }) => text === item);
        const isLost = (place: TextPlace) => place.uuid === entry.uuid && place.part === uuid && !isThere(place.item);
        offerDrafts($injector, isLost, entry.displayString ?? '', entry.uuid);
      }
      function followItem(place: Place, text: string): Observable<string> {
        const text$ = ObservableValue(text);
        const end = listEntry$.onChange(() => {
          if (!itemInlineEditInProgress$.getValue()) return end();
          const item = findItems(getStored(), place.checklist)[findStoredIndex(place) ?? -1];
          if (item) text$.setValue(item.text);
        });
        return text$.readOnly();
      }

      /* ------------------------------------------------------------ dragging */

      const setTransition = (row: JQLite, transition: string) =>
        void row.find('.tavrin-entry-details-checklist-item-text').css('transition', transition);

      const detailsViewChecklistDragAndDrop: DragAndDropConfiguration = {
        name: 'details-view-checklist-dnd',
        inProgressClass: 'tavrin-details-view-checklist-drag-in-progress',
        options: {
          direction: 'vertical',
          axis: 'y',
          mirrorContainer: document.body,
          moves: () => !itemInlineEditInProgress$.getValue(),
        },
        on: {
          drag: (_event, row: JQLite) => setTransition(row, 'none'),
          dragend: (_event, row: JQLite) => setTransition(row, ''),
          'drop-model'(_event, _row, _target, _source, { source, target, targetIndex }: ModelDrop<ItemRow>) {
            const findOwner = (rows: ItemRow[]) => checklists$.getValue().find((checklist) => checklist.rows === rows)!.uuid;
            const places = { from: findOwner(source), to: findOwner(target), previous: target[targetIndex - 1] };
            void change((checklists) => moveItem(checklists, { ...places, itemIndex: target[targetIndex].itemIndex }));
          },
        },
      };

      const canEdit$ = observeMayEdit($scope, TavrinStore, list$, listEntry$);
      function resumeDrafts() {
        const items = checklists$.getValue().flatMap((checklist) => checklist.rows.map(({ text }) => ({ checklist, text })));
        for (const [index, { checklist, text }] of items.entries()) {
          TextEditing.resume(draftKeyOf(checklist, text), text, () => {
            $element.find('.tavrin-entry-details-checklist-item-text').eq(index).data('tavrinInlineEditApi')?.start();
          });
        }
        getStored().forEach(offerLostDrafts);
      }
      onScopeEnd($scope, ObservableValue.when(canEdit$, resumeDrafts));

      expose($scope, {
        checklists$,
        isImplicit,
        canEdit$,
        itemInlineEditInProgress$,
        clickOnEnter,
        detailsViewChecklistDragAndDrop,
        dndScope: $scope.$new(),

        /** The single checklist of a task has no permanent id before its first item is stored. */
        getDraftKey: ({ uuid }: Checklist): TextPlace => ({
          ...textPlaceIn(listEntry$.getValue(), 'new-checklist-item'),
          item: isImplicit ? undefined : uuid,
          isNew: true,
        }),
        countChecked: ({ items }: Checklist) => items.filter(({ checked }) => checked).length,
        getPercentageForChecklist: ({ items }: Checklist) => getPercentageOfItems(items),
        getChecklistOptionsDialog: ({ uuid }: Checklist) =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ChecklistOptionsDialog',
          )({
            checklist: current.find((checklist) => checklist.uuid === uuid)!,
            list: list$.getValue(),
            listEntry: listEntry$.getValue(),
            updateChecklist: (modify: (checklist: Checklist) => Checklist) => changeChecklist(uuid, modify),
            deleteChecklist: () => change((checklists) => checklists.filter((checklist) => checklist.uuid !== uuid)),
          }),

        onItemInlineEditStart(place: Place): InlineEditText {
          itemInlineEditInProgress$.setValue(true);
          const { text } = findItems(current, place.checklist)[place.itemIndex];
          return { key: draftKeyOf(place.checklist, text), stored$: followItem(place, text) };
        },
        onItemInlineEditEnd({ newText, oldText, ...place }: Place & { newText: string; oldText: string }) {
          itemInlineEditInProgress$.setValue(false);
          const itemIndex = findStoredIndex(place);
          const shownText = findItems(current, place.checklist)[place.itemIndex]?.text ?? oldText;
          const isChanged = newText && newText !== oldText;
          // an item that somebody else has removed is added again by its change
          if (!isChanged || itemIndex !== undefined) showStored();
          if (!isChanged) return undefined;
          formerTexts.set(newText, formerTexts.get(shownText) ?? shownText);
          return changeItem({ ...place, itemIndex: itemIndex ?? place.itemIndex }, (item) => ({ ...item, text: newText }));
        },
        toggleItemIsChecked: (place: Place) => changeItem(place, (item) => ({ ...item, checked: !item.checked })),
        removeItemFromChecklist: ({ checklist, itemIndex }: Place) =>
          changeChecklist(checklist.uuid, ({ items, ...rest }) => ({ ...rest, items: items.toSpliced(itemIndex, 1) })),
        createChecklistItems: ({ checklist, items }: { checklist: Checklist; items: readonly Partial<Item>[] }) =>
          changeChecklist(checklist.uuid, (list) => ({
            ...list,
            items: [...list.items, ...items.map((item) => ({ text: '', checked: false, ...item }))],
          })),
      });
    },
  ),
});
