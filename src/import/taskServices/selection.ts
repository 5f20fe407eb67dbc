/*
 * Keeps which lists are chosen for an import, apart from the lists themselves. All groups share
 * one flat array of ids, from which the exposed `groups$` derives its marks for lists and groups.
 * Ids must therefore be unique across groups, or lists with the same id would be selected
 * together.
 */
import { difference, union, xor } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';

export type ListId = string | number;

export interface ListGroup {
  id: ListId;
  name: string;
  lists: { id: ListId; name: string; iconClassNames: string }[];
}

const idsOf = ({ lists }: ListGroup) => lists.map(({ id }) => id);

/** Manages the selected lists of an external service, in the order of selection, and whether to leave out completed tasks. */
export function makeSelection(scope: angular.IScope, groups$: ReadOnlyObservableValue<ListGroup[]>) {
  const ids$ = ObservableValue<ListId[]>([]);
  const excludeCompletedTasks$ = ObservableValue<boolean>(true);
  // A group without lists counts as whole, since no id is missing.
  const isWhole = (group: ListGroup) => difference(idsOf(group), ids$.getValue()).length === 0;

  return {
    ids$,
    excludeCompletedTasks$,
    groups$: computed(scope, [groups$, ids$], (groups, ids) =>
      groups.map((group) => ({
        ...group,
        isWhole: isWhole(group),
        lists: group.lists.map((list) => ({ ...list, isSelected: ids.includes(list.id) })),
      })),
    ),
    // `xor` removes the id if it is there and otherwise appends it.
    toggleList: (id: ListId) => ids$.setValue(xor(ids$.getValue(), [id])),
    // A partly selected group is completed first. With 1 and 2 selected, toggling a group of 2 and
    // 3 gives 1, 2, 3; toggling it again leaves 1.
    toggleGroup: (group: ListGroup) =>
      ids$.setValue(isWhole(group) ? difference(ids$.getValue(), idsOf(group)) : union(ids$.getValue(), idsOf(group))),
    selectAll: () => ids$.setValue(union(ids$.getValue(), groups$.getValue().flatMap(idsOf))),
    toggleCompletedTasks: () => excludeCompletedTasks$.setValue(!excludeCompletedTasks$.getValue()),
  };
}
export type Selection = ReturnType<typeof makeSelection>;
