import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { ChangeCallbackMixin, type ChangeCallbacks } from '../../shared/utils/changeCallback';
import { renumber } from '../../shared/utils/entries/renumbering';
import type { TaskData } from '../../shared/utils/entries/tasks';

/** State that all cards of a list share. */
export interface CardList {
  list$: Observable<List>;
  /** Null until the fields have loaded. */
  listElements$: ReadOnlyObservableValue<ListElement[] | null>;
  taskData$: ReadOnlyObservableValue<TaskData | null>;
  selectionModeIsActive$: ReadOnlyObservableValue<boolean>;
  /** False as soon as the user is known to have read access only. */
  mayEdit$: ReadOnlyObservableValue<boolean>;
}

interface ListChange {
  cardList: CardList;
  /**
   * Returns the current version of the entry that a card shows, or the last one if the entry was removed. Undefined if the list
   * itself has changed.
   */
  toCurrent?: (shown: ListEntry) => ListEntry;
}

interface CardLists {
  /** Returns the shared state. Release it when the card is destroyed. */
  follow(list: List): CardList;
  release(cardList: CardList): void;
  /** One subscription for all cards, since there are too many for one each. */
  onChange: ChangeCallbacks<ListChange>['onChange'];
}

declare module '../../framework/injectables' {
  interface Injectables {
    CardLists: CardLists;
  }
}

/** Follows each list, its fields and its changes once for all of its cards, since a view shows hundreds of them. */
module('tavrin.ui').factory(
  'CardLists',
  inject(
    ['CollectionServiceSelectedEntries', 'TavrinColorfulEntriesService', 'TavrinStore', 'globals', 'utils'],
    (selection, TavrinColorfulEntriesService, TavrinStore, { appType }, utils): CardLists => {
      const followed = new Map<number, { cardList: CardList; cards: number; end: () => void }>();
      const { onChange, triggerChange } = ChangeCallbackMixin<ListChange>();

      /** Returns the task fields of the running edition. For lists of other editions, returns those of the list's own edition. */
      function getTaskData(list: List, listElements: ListElement[] | null): TaskData | null {
        if (!listElements) return null;
        const tags = list.resourceTags ?? [];
        const owner = tags.some((tag) => tag.appType === appType) ? undefined : tags.find(({ isOwner }) => isOwner);
        return utils.getTaskData({
          list,
          listElements,
          elementcategories: Object.values(TavrinStore.getEcMap()),
          appType: owner?.appType ?? appType,
        });
      }

      function follow(list: List) {
        const { id: listId } = list;
        const list$ = ObservableValue(list);
        const listElements$ = ObservableValue<ListElement[] | null>(null);
        const taskData$ = ObservableValue<TaskData | null>(null);
        const isModeActive = () => selection.isEntrySelectionModeActive({ listId });
        const selectionModeIsActive$ = ObservableValue(isModeActive());
        const mayEdit$ = ObservableValue(true);
        const cardList = { list$, listElements$, taskData$, selectionModeIsActive$, mayEdit$ };
        let isOver = false;

        function setElements(elements: ListElement[]) {
          if (isOver) return;
          taskData$.setValue(getTaskData(list$.getValue(), elements));
          listElements$.setValue(elements);
          triggerChange({ cardList });
        }

        const ends = [
          TavrinStore.list({ id: listId }).subscribe((changed) => {
            list$.setValue(changed);
            taskData$.setValue(getTaskData(changed, listElements$.getValue()));
            triggerChange({ cardList });
          }),
          TavrinStore.elements({ listId }).subscribe(({ elements }) => setElements(elements)),
          TavrinStore.entries({ listId }).subscribe(({ added, changed, removed, renumbered }) => {
            const showsPath = ({ uuid, elementData }: ListElement) => elementData?.showPath && renumbered?.keys.path.startsWith(uuid);
            if (renumbered && listElements$.getValue()?.some(showsPath)) {
              triggerChange({ cardList, toCurrent: (shown) => renumber(shown, renumbered) });
            }
            const current = new Map<Uuid, ListEntry>();
            for (const entry of [...(added ?? []), ...(changed ?? []), ...(removed ?? [])]) {
              if (entry.listId === listId && !current.has(entry.uuid)) current.set(entry.uuid, entry);
            }
            if (current.size > 0) triggerChange({ cardList, toCurrent: (shown) => current.get(shown.uuid) ?? shown });
          }),
          selection.onChange(() => {
            if (selectionModeIsActive$.getValue() === isModeActive()) return;
            selectionModeIsActive$.setValue(isModeActive());
            triggerChange({ cardList });
          }),
          TavrinColorfulEntriesService.requestColorsForList(list),
          TavrinStore.currentUser()
            .hasPermissionsStream({ listId, workspaceId: list.workspaceId, permissions: ['updateListEntries'] })
            .subscribe((mayEdit) => {
              if (mayEdit === mayEdit$.getValue()) return;
              mayEdit$.setValue(mayEdit);
              triggerChange({ cardList });
            }),
        ];
        TavrinStore.whenEcMapReady
          .then(() => TavrinStore.elements({ listId }).load())
          // fields that were pushed in the meantime are newer
          .then((elements) => listElements$.getValue() ?? setElements(elements))
          .catch(() => {}); // without fields, the cards show only their titles

        return {
          cardList,
          cards: 0,
          end() {
            isOver = true;
            for (const end of ends) end();
          },
        };
      }

      return {
        onChange,
        follow(list) {
          const known = followed.get(list.id) ?? follow(list);
          followed.set(list.id, known);
          known.cards += 1;
          return known.cardList;
        },
        release({ list$ }) {
          const { id } = list$.getValue();
          const known = followed.get(id)!;
          known.cards -= 1;
          if (known.cards > 0) return;
          followed.delete(id);
          known.end();
        },
      };
    },
  ),
);
