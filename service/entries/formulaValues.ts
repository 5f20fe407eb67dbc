import { map, memoize, reject } from 'lodash-es';
import type { ListElement, Uuid } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { type Grant, grantOf, ownerOf } from '../access/rights';
import { elements, lists, type StoredUser } from '../db/tables';
import { type Failure, failure } from '../http/errors';
import { allElementsOf, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { evaluateFormula, type Source as FormulaSource, formulaFailure, operandsOf, readStored } from '../lists/formulas';
import { elementsReferringTo } from '../lists/references';

type Values = Readonly<Record<string, unknown>>;

const isFormula = isOfCategory('Formula');
const numberKey = (element: ListElement) => entryValueKey(element, isFormula(element) ? 'value' : 'number');
const errorKey = (element: ListElement) => entryValueKey(element, 'valueErrorMessage');
const operandsOfField = ({ elementData }: ListElement) =>
  elementData.formulaWithIds ? operandsOf(readStored(elementData.formulaWithIds)) : [];

/** Keeps each result until a field or a list changes, since every entry needs them. */
function keepUntilFieldsChange<Key, Result>(compute: (key: Key) => Result): (key: Key) => Result {
  let known = new Map<Key, Result>();
  let knownFor = '';
  return (key) => {
    const state = `${elements.version()} ${lists.version()}`;
    if (state !== knownFor) known = new Map();
    knownFor = state;
    if (!known.has(key)) known.set(key, compute(key));
    return known.get(key)!;
  };
}

/**
 * Returns these formulas and all that they read, sorted so that each comes after those that it reads. They can lead through many lists, also of
 * other people, so a recursive function would fail.
 */
export function sortByReading<Formula>(formulas: Iterable<Formula>, readBy: (formula: Formula) => Iterable<Formula>): Set<Formula> {
  const open = [...formulas].reverse();
  const begun = new Set<Formula>();
  const sorted = new Set<Formula>();
  while (open.length) {
    const formula = open.at(-1)!;
    const unread = begun.has(formula) ? [] : [...readBy(formula)].filter((read) => !begun.has(read));
    begun.add(formula);
    for (const read of unread.reverse()) open.push(read);
    if (!unread.length) sorted.add(open.pop()!);
  }
  return sorted;
}

const fieldsOf = keepUntilFieldsChange(
  (listId: number): ReadonlyMap<Uuid, ListElement> => new Map(allElementsOf(listId).map((element) => [element.uuid, element])),
);
const findField = (listId: number, uuid: Uuid) => fieldsOf(listId).get(uuid);

const formulasOf = (listId: number) => [...fieldsOf(listId).values()].filter((field) => isFormula(field) && !field.deprecated_at);

/** The keys that formulas can read: numbers, and the errors of formulas without a result. */
export const operandKeysOf = keepUntilFieldsChange((listId: number): readonly string[] => [
  ...elementsOf(listId).filter(isOfCategory('Number', 'Formula')).map(numberKey),
  ...elementsOf(listId).filter(isFormula).map(errorKey),
]);

/** Returns the fields through which formulas aggregate entries of this list. */
export const aggregatedThrough = keepUntilFieldsChange((listId: number): readonly ListElement[] => {
  const linking = [...elementsOf(listId).filter(isOfCategory('Subentries')), ...elementsReferringTo(listId)];
  return linking.filter(({ uuid, listId }) =>
    elementsOf(listId)
      .filter(isFormula)
      .some((element) => operandsOfField(element).some((operand) => operand.kind === 'aggregation' && operand.reference === uuid)),
  );
});

/** Returns the lists with formulas that read this field, archived or not. */
export function listsComputingWith({ uuid, listId }: ListElement): number[] {
  const reads = (formula: ListElement) =>
    operandsOfField(formula).some((operand) =>
      operand.kind === 'field' ? operand.uuid === uuid : operand.reference === uuid || operand.field === uuid,
    );
  const candidates = new Set([listId, ...aggregatedThrough(listId).map((link) => link.listId)]);
  return [...candidates].filter((candidate) => elementsOf(candidate).filter(isFormula).some(reads));
}

/** Returns an error if a formula reads a field that was archived or permanently deleted, or another formula with such a gap. */
function findGap(formula: ListElement, gaps: ReadonlyMap<ListElement, Failure | undefined>): Failure | undefined {
  for (const operand of operandsOfField(formula)) {
    const isAggregation = operand.kind === 'aggregation';
    const own = findField(formula.listId, isAggregation ? operand.reference : operand.uuid);
    if (!own || own.deprecated_at)
      return formulaFailure(isAggregation ? 'FORMULA_UNKNOWN_REFERENCE' : 'FORMULA_UNKNOWN_ELEMENT', own?.name ?? '?');
    const targetId = isOfCategory('References')(own) ? own.elementData.childList?.id : formula.listId;
    if (targetId && !lists.get(targetId)) return formulaFailure('FORMULA_DEPRECATED_LIST', own.name);
    const read = isAggregation && targetId ? findField(targetId, operand.field) : own;
    if (!read || read.deprecated_at) return formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', read?.name ?? '?', own.name);
    const gap = gaps.get(read);
    if (gap) return gap;
  }
  return undefined;
}

/** A field that a formula reads in another list, through a field of its own list. */
interface Source {
  link: ListElement;
  read: ListElement;
  targetId: number;
}

/** What a formula reads itself. Others read it in turn, so also keeping what it reads through them could take gigabytes. */
interface Reads {
  sources: readonly Source[];
  formulas: ReadonlySet<ListElement>;
}
const readsOf = keepUntilFieldsChange((formula: ListElement): Reads => {
  const sources: Source[] = [];
  const formulas = new Set<ListElement>();
  for (const operand of operandsOfField(formula)) {
    const link = findField(formula.listId, operand.kind === 'aggregation' ? operand.reference : operand.uuid);
    const targetId = link && isOfCategory('References')(link) ? link.elementData.childList?.id : undefined;
    const read = operand.kind === 'aggregation' ? findField(targetId ?? formula.listId, operand.field) : link;
    if (!link || !read) continue;
    if (targetId) sources.push({ link, read, targetId });
    if (isFormula(read)) formulas.add(read);
  }
  return { sources, formulas };
});

/** What the owner of a formula's list may see of a source. */
interface OwnersView {
  owner: StoredUser;
  /** Null if the owner may not read the field. */
  grant: Grant | null;
}

/** Returns a function that looks up the owner of each list once. The lists of a deactivated owner go on working for the others. */
function makeOwnersViews(): (source: Source) => OwnersView | undefined {
  const findOwner = memoize((listId: number): StoredUser | undefined => {
    const list = lists.get(listId);
    const owner = list && ownerOf(list);
    return owner?.deactivated_at ? undefined : owner;
  });
  return memoize(({ link, read, targetId }) => {
    const owner = findOwner(link.listId);
    if (!owner) return undefined;
    const grant = grantOf({ userId: owner.id }, 'list', targetId);
    return { owner, grant: grant?.permissions.includes('getListEntries') && isVisible(read, grant) ? grant : null };
  });
}

/** Describes what the formulas of a list may not read in other lists. It changes with the rights of the list's owner there. */
export function withheldFromFormulas(listId: number): unknown[] {
  const viewOf = makeOwnersViews();
  const formulas = [...sortByReading(formulasOf(listId), (formula) => readsOf(formula).formulas)];
  const withheld = formulas.flatMap((formula) =>
    readsOf(formula).sources.flatMap((source): unknown[] => {
      const view = viewOf(source);
      if (!view) return [];
      if (!view.grant) return [[formula.id, source.read.id, false]];
      const { entryRestrictions } = view.grant;
      return entryRestrictions ? [[formula.id, source.read.id, entryRestrictions]] : [];
    }),
  );
  // a formula that begins to read one of these shows an error, even if its stored result stays the same
  const readers = formulas.map((formula) => [formula.id, ...map([...readsOf(formula).formulas], 'id')]);
  return withheld.length ? [...withheld, ...readers] : [];
}

/** Returns the lists of these users with formulas that read entries of this list. */
export const listsReading = (listId: number, ownerIds: readonly number[]): number[] => {
  const readers = new Set(aggregatedThrough(listId).map((link) => link.listId));
  return lists
    .where({ id: [...readers] })
    .flatMap((list) => (list.id !== listId && ownerIds.includes(ownerOf(list)?.id ?? 0) ? list.id : []));
};

const withheldFailure = (link: ListElement) => formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', '?', link.name);

type ResultCheck = (entry: Values) => Failure | undefined;

/** The result of a formula in an entry. */
interface Result {
  formula: ListElement;
  entry: Values;
  contained?: readonly Result[];
  failure?: Failure;
}

/**
 * Returns a function that makes a check for the results of a formula. They are stored, but the owner of the formula's list may have lost the
 * right to what they contain since: a field of another list, or entries there that a filter hides now. Null if all may be shown.
 * `findVisible` returns the entries that a user sees, or null for all.
 */
export function makeResultChecks(
  findVisible: (user: StoredUser, listId: number) => ReadonlySet<unknown> | null,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): (formula: ListElement) => ResultCheck | null {
  const viewOf = makeOwnersViews();
  /** The entries that owners see, by the field that refers to them. */
  const visible = new Map<Uuid, ReadonlySet<unknown> | null>();
  /** By formula and entry. Others can read the same result many times, and a total of subentries contains all levels below. */
  const results = new Map<string, Result>();
  function resultOf(formula: ListElement, entry: Values): Result {
    const key = `${formula.id} ${entry.id}`;
    if (!results.has(key)) results.set(key, { formula, entry });
    return results.get(key)!;
  }
  /** Returns the results that this one contains, or an error if it contains entries that the owner of its list does not see. */
  function openResult({ formula, entry }: Result): Required<Pick<Result, 'contained'>> & Pick<Result, 'failure'> {
    const contained: Result[] = [];
    for (const operand of operandsOfField(formula)) {
      const isAggregation = operand.kind === 'aggregation';
      const own = findField(formula.listId, isAggregation ? operand.reference : operand.uuid);
      if (!own) continue;
      const targets = isAggregation ? (getEntryValue(entry, own, 'references') ?? []) : [];
      const shown = visible.get(own.uuid);
      if (shown && targets.some((uuid) => !shown.has(uuid))) return { contained: [], failure: withheldFailure(own) };
      const listId = isOfCategory('References')(own) ? own.elementData.childList?.id : formula.listId;
      const read = isAggregation && listId ? findField(listId, operand.field) : own;
      if (read && isFormula(read)) for (const next of isAggregation ? find(targets) : [entry]) contained.push(resultOf(read, next));
    }
    return { contained };
  }
  const isOpen = ({ contained }: Result) => Boolean(contained);
  const unknownIn = (result: Result) => (isOpen(result) ? [] : reject(Object.assign(result, openResult(result)).contained, isOpen));
  function check(formula: ListElement, entry: Values): Failure | undefined {
    const result = resultOf(formula, entry);
    if (!isOpen(result))
      for (const next of sortByReading([result], unknownIn)) next.failure ??= next.contained!.find(({ failure }) => failure)?.failure;
    return result.failure;
  }
  /** By formula: the error if a source is withheld as a whole, or whether entries of one are. */
  const limits = new Map<ListElement, Failure | boolean>();
  const unknownReadBy = (formula: ListElement) => [...readsOf(formula).formulas].filter((read) => !limits.has(read));
  function limitOf(formula: ListElement): Failure | boolean {
    if (!limits.has(formula)) for (const next of sortByReading([formula], unknownReadBy)) limits.set(next, findLimit(next));
    return limits.get(formula)!;
  }
  function findLimit(formula: ListElement): Failure | boolean {
    const { sources, formulas } = readsOf(formula);
    let hasFilter = false;
    for (const source of sources) {
      const { link, targetId } = source;
      const view = viewOf(source);
      if (view && !view.grant) return withheldFailure(link);
      if (view && !visible.has(link.uuid)) visible.set(link.uuid, findVisible(view.owner, targetId));
      hasFilter ||= Boolean(visible.get(link.uuid));
    }
    for (const read of formulas) {
      // a formula can read itself, in the entries below
      const limit = limits.get(read) ?? false;
      if (typeof limit === 'object') return limit;
      hasFilter ||= limit;
    }
    return hasFilter;
  }
  return (formula) => {
    const limit = limitOf(formula);
    if (typeof limit === 'object') return () => limit;
    return limit ? (entry) => check(formula, entry) : null;
  };
}

/** The keys of a number or result in an entry. */
interface NumberKeys {
  number: string;
  /** Says why a formula has no result. */
  error?: string;
}
const numberKeysOf = keepUntilFieldsChange(
  (listId: number): ReadonlyMap<Uuid, NumberKeys> =>
    new Map(
      allElementsOf(listId).map((field) => [
        field.uuid,
        { number: numberKey(field), error: isFormula(field) ? errorKey(field) : undefined },
      ]),
    ),
);

interface Step {
  formula: string | undefined;
  gap: Failure | undefined;
  keys: NumberKeys;
}
/** Returns the formulas of a list, each after those that it reads. */
const stepsOf = keepUntilFieldsChange((listId: number): readonly Step[] => {
  const gaps = new Map<ListElement, Failure | undefined>();
  for (const formula of sortByReading(formulasOf(listId), (formula) => readsOf(formula).formulas))
    gaps.set(formula, findGap(formula, gaps));
  return [...gaps].flatMap(([formula, gap]) =>
    formula.listId === listId && !formula.deprecated_at
      ? { formula: formula.elementData.formulaWithIds, gap, keys: numberKeysOf(listId).get(formula.uuid)! }
      : [],
  );
});

/** Hundreds of formulas can fail for the same reason. */
const failureWith = keepUntilFieldsChange((message: string) => failure('FORMULA_UNKNOWN_ELEMENT', message));

/** Throws the error of a formula that has no result. Otherwise a total would look complete. */
function readNumber({ number, error }: NumberKeys, valueOf: (key: string) => unknown): number | null {
  const message = error && valueOf(error);
  if (message) throw failureWith(String(message));
  const value = valueOf(number);
  return typeof value === 'number' ? value : null;
}

/** Returns those results of formulas that differ from the given values. `find` returns the live entries with these uuids. */
export function workOutFormulas(
  listId: number,
  values: Values,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): Record<string, unknown> {
  const results: Record<string, unknown> = {};
  const currentOf = (key: string) => (key in results ? results[key] : values[key]);
  const keys = numberKeysOf(listId);
  /** Many formulas can aggregate the same entries. */
  const findTargets = memoize((link: ListElement) => {
    const targets = getEntryValue(values, link, 'references') ?? [];
    return targets.length ? find(targets) : [];
  });
  const source: FormulaSource = {
    valueOf: (field) => readNumber(keys.get(field)!, currentOf),
    valuesOf(reference, field) {
      const link = findField(listId, reference)!;
      const targetId = isOfCategory('References')(link) ? link.elementData.childList?.id : listId;
      const read = targetId && numberKeysOf(targetId).get(field);
      return read ? findTargets(link).map((entry) => readNumber(read, (key) => entry[key])) : [];
    },
  };
  const store = (key: string, value: unknown) => {
    if ((values[key] ?? null) !== value) results[key] = value;
  };
  for (const { formula, gap, keys } of stepsOf(listId)) {
    const { value, valueErrorMessage } =
      formula && !gap ? evaluateFormula(formula, source) : { value: null, valueErrorMessage: gap?.message ?? null };
    store(keys.number, value);
    store(keys.error!, valueErrorMessage);
  }
  return results;
}
