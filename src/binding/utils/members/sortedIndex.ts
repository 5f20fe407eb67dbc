/*
 * Finds the index that an entry has, or would get, in a list sorted by sort order and then id. It
 * adds the entry to a copy of the list, sorts that and looks up the uuid, so the list of the
 * caller keeps its order. Slots that are not loaded borrow the sort values of the entry before
 * them.
 */
import { sortBy } from 'lodash-es';
import { inject } from '../../../framework/injectables';
import type { ListEntry } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Utils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

const parameterDescriptions = {
  listEntries: { type: 'array' },
  listEntry: { type: 'object' },
  preSort: { type: 'array', default: [] },
  postSort: { type: 'array', default: [] },
} as const;

type SortKey = string | ((entry: ListEntry) => unknown);
interface Member {
  entry: ListEntry | undefined;
  /** The entry at this slot, or the previous one if the slot is empty. */
  place: ListEntry | undefined;
}

membersOfUtils.push(
  inject(
    [],
    () =>
      ({
        findIndexOfListEntryViaSortOrderAndId(parameters) {
          const { listEntries, listEntry, preSort, postSort } = validateParameters(parameters, parameterDescriptions);
          // Key functions are not called for empty slots, which give undefined instead.
          const read = (key: SortKey) => (member: Member) =>
            typeof key === 'function' ? member.entry && key(member.entry) : member.entry?.[key as keyof ListEntry];

          let place: ListEntry | undefined;
          const members = [...Array.from(listEntries), listEntry].map((entry): Member => {
            place = entry ?? place;
            return { entry, place };
          });
          // Sort orders are compared as numbers, so "10" comes after "9".
          return sortBy(members, [
            ...preSort.map(read),
            ({ place }) => Number.parseFloat(String(place?.sortOrder)),
            ({ place }) => place?.id,
            ...postSort.map(read),
          ]).findIndex(({ entry }) => entry?.uuid === listEntry.uuid);
        },
      }) satisfies Partial<Utils>,
  ),
);
