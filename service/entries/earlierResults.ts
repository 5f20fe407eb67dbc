import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { table } from '../db/database';
import { elements } from '../db/tables';
import { categoryIdOf, elementsOf, isOfCategory } from '../lists/elements';
import { aggregatedThrough } from './formulaValues';
import { findWithFractions, recomputeQuietly } from './store';

/**
 * An earlier version stored the results of formulas with the remainder of binary fractions, for example 5.6e-17 instead of 0. After the
 * update they are computed again in the background, list by list. Entries keep their timestamps, since nobody has changed them.
 */
interface Recalculation {
  id: number;
  /** The first record has no list. It says that all lists have been queued. */
  listId: number | null;
  /** The last entry that was checked, or null if the list is done. */
  after: number | null;
  pass: number;
  /** The last pass that has changed a result, or 0. */
  changedIn: number;
}
const recalculations = table<Recalculation>('recalculations', { columns: ['listId', 'after'] });

const SLICE = 100;
/** In milliseconds: other requests wait meanwhile. */
const MOST_TIME = 100;
/** Totals in a tree depend on those below them, so a list takes as many passes as its tree has levels. */
const MOST_PASSES = 200;

const findNext = () => recalculations.select('"after" IS NOT NULL ORDER BY id LIMIT 1')[0];

export function queueEarlierResults(): void {
  if (recalculations.value<number>('count(*)', 'true')) return;
  recalculations.insert({ listId: null, after: null, pass: 0, changedIn: 0 });
  const formulas = elements.where({ elementcategory: categoryIdOf('Formula'), deprecated_at: null });
  for (const listId of new Set(formulas.map((element) => element.listId))) {
    recalculations.insert({ listId, after: 0, pass: 1, changedIn: 0 });
  }
}

function checkSlice({ id, listId, after, pass, changedIn }: Recalculation): void {
  const keys = elementsOf(listId!).flatMap((element) => (isOfCategory('Formula')(element) ? entryValueKey(element, 'value') : []));
  const found = findWithFractions(listId!, keys, after!, SLICE);
  const hasChanged = found.filter(recomputeQuietly).length > 0 || changedIn === pass;
  const isDone = found.length < SLICE;
  recalculations.update(id, { after: isDone ? null : found.at(-1)!.id, changedIn: hasChanged ? pass : changedIn });
  if (!isDone || !hasChanged) return;
  const readers = aggregatedThrough(listId!).map((link) => link.listId);
  for (const reader of recalculations.where({ listId: readers })) {
    if (reader.pass < MOST_PASSES) recalculations.update(reader.id, { after: 0, pass: reader.pass + 1 });
  }
}

/** Continues where the last call has stopped. */
export function computeEarlierResults(): void {
  const end = Date.now() + MOST_TIME;
  for (let next = findNext(); next && Date.now() < end; next = findNext()) checkSlice(next);
}

/** Whether results of this list have changed without new timestamps. While others can still change, the answer is no. */
export const hasCorrectedResults = (listId: number): boolean => !findNext() && Boolean(recalculations.first({ listId })?.changedIn);
