import type { StateTree } from './types';

/**
 * Whether no entries of the list are withheld from the user. Hidden entries have positions in the trees of the list too, so only the
 * server can compute the paths of the others then.
 */
export function seesAllEntries({ accesses }: StateTree, listId: number): boolean {
  return !accesses?.some((access) => access.resourceType === 'LIST' && access.resourceId === listId && access.entryRestrictions);
}
