/*
 * Checks how filters, source selections and task states of many lists are brought together or
 * carried over to a single list. The fixtures are partial objects cast to the record types, so
 * they contain just what the tested code reads. All expectations are about returned values or
 * thrown errors.
 */
import { describe, expect, it, vi } from 'vitest';
import type { FilterTerm, FilterTree, ListElement, View, WorkspaceWithLists } from '../../shared/records';
import { concretizeFilterTree } from './concretizeFilterTree';
import { sourceSelection } from './sourceSelection';
import { mergeTaskStates } from './taskStates';

describe('concretizeFilterTree', () => {
  // the list has the category "a" with the id 1, but not "x"
  const findField = (key: unknown) =>
    ({
      title: { elementId: 7 },
      stage: { elementId: 8, mapCategoryKeys: (keys: string[]) => keys.map((one) => (one === 'a' ? 1 : null)) },
    })[key as string];
  // The list id 3 is fixed here because the expected error messages contain it.
  const concretize = (tree: FilterTree) => concretizeFilterTree(tree, 3, findField);
  const stage = (modus: string, negated: boolean | undefined, ...filterCategories: string[]) =>
    ({ elementKey: 'stage', modus, negated, filterCategories }) as unknown as FilterTerm;
  // Accompanies the tested term in each case of the table, so that a dropped term does not leave
  // the node empty.
  const title = { elementKey: 'title', text: 'a' };
  const concreteTitle = { elementId: 7, text: 'a' };

  // Covers what happens to a term whose category "x" has no id in the list. If "a" remains,
  // "contains" goes on with `[1]`. A term is dropped if that leaves the node's result unchanged:
  // "not equal to x" holds for each row and adds nothing to an AND. An undefined `negated` is not
  // treated like false, as the last case shows.
  it.each([
    ['AND', stage('equals', false, 'a'), [1]],
    ['AND', stage('contains', true, 'x', 'a'), [1]],
    ['OR', stage('contains', false, 'a', 'x'), [1]],
    ['AND', stage('equals', true, 'x'), 'dropped'],
    ['OR', stage('equals', false, 'a', 'x'), 'dropped'],
    ['OR', stage('contains', false, 'x'), 'dropped'],
    ['AND', stage('equals', false, 'x'), 'throws'],
    ['AND', stage('contains', true, 'x'), 'throws'],
    ['OR', stage('equals', true, 'x'), 'throws'],
    ['OR', stage('equals', undefined, 'x'), 'throws'],
  ] as const)('in an %s node, %j gives %j', (operator, term, expected) => {
    // A function, so that `expect` can catch the error. The title comes first, which is why the
    // tested term is at index 1.
    const run = () => concretize({ [operator]: { TERMS: [title, term] } })[operator]!.TERMS!;
    if (expected === 'throws') expect(run).toThrow('No concrete value for at least one virtual category in list (listId: 3, x, ).');
    else if (expected === 'dropped') expect(run()).toEqual([concreteTitle]);
    else expect(run()[1]).toEqual({ elementId: 8, modus: term.modus, negated: term.negated, filterCategories: expected });
  });

  it('never turns an OR node that matches nothing into one that matches everything', () => {
    // This node can match no row. Dropping its only term would leave an empty node, which
    // restricts nothing, so an error is expected instead.
    const never = { TERMS: [stage('equals', false, 'x')] };
    expect(() => concretize({ OR: never })).toThrow('No concrete value');
    expect(() => concretize({ AND: { TERMS: [title], OR: never } })).toThrow('No concrete value');
    // Here the title term remains, so the nested node can be dropped without widening the filter.
    expect(concretize({ OR: { TERMS: [title], OR: never } })).toEqual({ OR: { TERMS: [concreteTitle] } });
  });

  it('keeps an empty tree empty, and throws for a field that the list lacks', () => {
    expect(concretize({ AND: { TERMS: [] } })).toEqual({});
    expect(() => concretize({ AND: { TERMS: [{ elementKey: 'date' }] } })).toThrow('(listId: 3, elementKey: date)');
  });
});

describe('source selection', () => {
  // Gives the workspaces 0, 1 and 2 the lists 10, 11 and 12. The first two belong to organization
  // 1, the last to organization 2.
  const workspaces = [1, 1, 2].map((organizationId, id) => ({ id, organizationId, lists: [{ id: 10 + id }] })) as WorkspaceWithLists[];
  const listIdsOf = (view: Partial<View>) =>
    sourceSelection.extractListsThatMatchSourceFilterInView({ workspaces, view: view as View }).map(({ id }) => id);

  it('limits the view of a workspace to its organization', () => {
    // The unknown workspace 9 below logs an error, which would clutter the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(listIdsOf({})).toEqual([10, 11, 12]);
    // List 12 is allowed by the filter but belongs to the other organization, so only 11 remains.
    // The workspace id 0 also shows that a falsy id still limits the view.
    expect(listIdsOf({ workspaceId: 0, settings: { sourceFilter: { mode: 'allowList', listIds: [11, 12] } } })).toEqual([11]);
    expect(listIdsOf({ workspaceId: 9 })).toEqual([]);
  });

  it('only a deny list without entries counts as empty', () => {
    const all = sourceSelection.getDefaultSourceFilter();
    expect([null, all, { ...all, listIds: [1] }, { ...all, mode: 'allowList' as const }].map(sourceSelection.isSourceFilterEmpty)).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

it('mergeTaskStates merges "To do" and "Done" by their tags, and other states by name', () => {
  const state = (name: string, tag?: string) => ({ name, resourceTags: tag ? [{ tag }] : [] });
  // The position in the array becomes the list id. "review " differs from "Review" in case and
  // spacing, and still has to be merged with it.
  const fields = [
    [state('Open', 'todo'), state('Closed', 'done'), state('Review')],
    [state('Finished', 'done'), state('review '), state('Blocked')],
  ].map((predefinedCategories, listId) => ({ listId, elementData: { predefinedCategories } }) as unknown as ListElement);
  expect(mergeTaskStates(fields).map(({ name, listIds }) => `${name} ${listIds}`)).toEqual([
    'Open 0',
    'Review 0,1',
    'Blocked 1',
    'Closed 0,1',
  ]);
});
