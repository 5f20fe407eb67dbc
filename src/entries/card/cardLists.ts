import type { ObservableValue as Observable, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { renumber } from '../../shared/utils/renumbering';
import type { TaskData } from '../../shared/utils/tasks';

/** Takes what makes the entry that it shows into the one of now. */
type UpdateCard = (toCurrent: (shown: ListEntry) => ListEntry) => void;

/** What all cards of one list follow together. */
export interface CardList {
  list$: Observable<List>;
  /** Null until they have arrived. */
  listElements$: ReadOnlyObservableValue<ListElement[] | null>;
  taskData$: ReadOnlyObservableValue<TaskData | null>;
  selectionModeIsActive$: ReadOnlyObservableValue<boolean>;
  /** False as soon as it is known that the user only reads. */
  mayEdit$: ReadOnlyObservableValue<boolean>;
  /** Every new state of that entry; of one that was removed the last. */
  onEntryChanged(uuid: Uuid, callback: UpdateCard): Unsubscribe;
  release(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Release the answer when the card goes. */
    followListOfCard: (list: List) => CardList;
  }
}

/**
 * A view shows hundreds of cards of one list. The list, its fields and its changes are followed once for all of them: a change
 * of one entry reaches the cards of that entry and no others.
 */
module('tavrin.ui').factory(
  'followListOfCard',
  inject(
    ['CollectionServiceSelectedEntries', 'ObservableValue', 'TavrinColorfulEntriesService', 'TavrinStore', 'globals', 'utils'],
    (selection, ObservableValue, TavrinColorfulEntriesService, TavrinStore, { appType }, utils) => {
      const followed = new Map<number, { cardList: Omit<CardList, 'release'>; cards: number; end: () => void }>();

      /** Of the running edition; a list that only others know is read as its owner does. */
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
        const cardsOfEntries = new Map<Uuid, Set<UpdateCard>>();
        let isOver = false;

        function setElements(elements: ListElement[]) {
          if (isOver) return;
          // cards redraw on new fields: the task field must be known by then
          taskData$.setValue(getTaskData(list$.getValue(), elements));
          listElements$.setValue(elements);
        }

        const ends = [
          TavrinStore.list({ id: listId }).subscribe((changed) => {
            list$.setValue(changed);
            taskData$.setValue(getTaskData(changed, listElements$.getValue()));
          }),
          TavrinStore.elements({ listId }).subscribe(({ elements }) => setElements(elements)),
          TavrinStore.entries({ listId }).subscribe(({ added, changed, removed, renumbered }) => {
            const showsPath = ({ uuid, elementData }: ListElement) => elementData?.showPath && renumbered?.keys.path.startsWith(uuid);
            if (renumbered && listElements$.getValue()?.some(showsPath)) {
              for (const callbacks of cardsOfEntries.values())
                for (const callback of callbacks) callback((entry) => renumber(entry, renumbered));
            }
            const told = new Set<Uuid>();
            for (const entry of [...(added ?? []), ...(changed ?? []), ...(removed ?? [])]) {
              if (entry.listId !== listId || told.has(entry.uuid)) continue;
              told.add(entry.uuid);
              for (const callback of [...(cardsOfEntries.get(entry.uuid) ?? [])]) callback(() => entry);
            }
          }),
          selection.onChange(() => selectionModeIsActive$.setValue(isModeActive())),
          TavrinColorfulEntriesService.requestColorsForList(list),
          TavrinStore.currentUser()
            .hasPermissionsStream({ listId, workspaceId: list.workspaceId, permissions: ['updateListEntries'] })
            .subscribe(mayEdit$.setValue),
        ];
        TavrinStore.whenEcMapReady
          .then(() => TavrinStore.elements({ listId }).load())
          // what was pushed meanwhile is newer
          .then((elements) => listElements$.getValue() ?? setElements(elements))
          .catch(() => {}); // the cards show their titles

        const cardList = {
          list$,
          listElements$,
          taskData$,
          selectionModeIsActive$,
          mayEdit$,
          onEntryChanged(uuid: Uuid, callback: UpdateCard) {
            const callbacks = cardsOfEntries.get(uuid) ?? new Set();
            cardsOfEntries.set(uuid, callbacks.add(callback));
            return () => {
              callbacks.delete(callback);
              if (callbacks.size === 0 && cardsOfEntries.get(uuid) === callbacks) cardsOfEntries.delete(uuid);
            };
          },
        };
        return {
          cardList,
          cards: 0,
          end() {
            isOver = true;
            for (const end of ends) end();
          },
        };
      }

      return (list) => {
        const known = followed.get(list.id) ?? follow(list);
        followed.set(list.id, known);
        known.cards += 1;
        return {
          ...known.cardList,
          release() {
            known.cards -= 1;
            if (known.cards > 0) return;
            followed.delete(list.id);
            known.end();
          },
        };
      };
    },
  ),
);
