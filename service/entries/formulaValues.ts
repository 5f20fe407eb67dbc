import type { ListElement, Uuid } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { grantOf, ownerOf } from '../access/rights';
import { elements, lists, type StoredUser } from '../db/tables';
import { type Failure, failure } from '../http/errors';
import { allElementsOf, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { evaluateFormula, formulaFailure, operandsOf, readStored } from '../lists/formulas';
import { elementsReferringTo } from '../lists/references';

type Values = Readonly<Record<string, unknown>>;

const isFormula = isOfCategory('Formula');
const numberKey = (element: ListElement) => entryValueKey(element, isFormula(element) ? 'value' : 'number');
const errorKey = (element: ListElement) => entryValueKey(element, 'valueErrorMessage');
const operandsOfField = ({ elementData }: ListElement) =>
  elementData.formulaWithIds ? operandsOf(readStored(elementData.formulaWithIds)) : [];

/** Returns the formulas of a list, sorted so that each comes after those that it reads. */
function formulasOf(listId: number): readonly ListElement[] {
  const open = elementsOf(listId).filter(isFormula);
  const ordered = new Set<ListElement>();
  const add = (element: ListElement, above: readonly ListElement[]) => {
    if (ordered.has(element) || above.includes(element)) return;
    const read = new Set(operandsOfField(element).flatMap((operand) => (operand.kind === 'field' ? operand.uuid : [])));
    for (const other of open) if (read.has(other.uuid)) add(other, [...above, element]);
    ordered.add(element);
  };
  for (const element of open) add(element, []);
  return [...ordered];
}

/** The keys that formulas can read: numbers, and the errors of formulas without a result. */
export const operandKeysOf = (listId: number): string[] => [
  ...elementsOf(listId).filter(isOfCategory('Number', 'Formula')).map(numberKey),
  ...elementsOf(listId).filter(isFormula).map(errorKey),
];

/** Returns the fields through which formulas aggregate entries of this list. */
export function aggregatedThrough(listId: number): readonly ListElement[] {
  const linking = [...elementsOf(listId).filter(isOfCategory('Subentries')), ...elementsReferringTo(listId)];
  return linking.filter(({ uuid, listId }) =>
    elementsOf(listId)
      .filter(isFormula)
      .some((element) => operandsOfField(element).some((operand) => operand.kind === 'aggregation' && operand.reference === uuid)),
  );
}

/** Returns the lists with formulas that read this field, archived or not. */
export function listsComputingWith({ uuid, listId }: ListElement): number[] {
  const reads = (formula: ListElement) =>
    operandsOfField(formula).some((operand) =>
      operand.kind === 'field' ? operand.uuid === uuid : operand.reference === uuid || operand.field === uuid,
    );
  const candidates = new Set([listId, ...aggregatedThrough(listId).map((link) => link.listId)]);
  return [...candidates].filter((candidate) => elementsOf(candidate).filter(isFormula).some(reads));
}

const fieldsByUuid = new WeakMap<readonly ListElement[], ReadonlyMap<Uuid, ListElement>>();

/** Formulas that read each other look up the same fields many times. */
function findField(listId: number, uuid: Uuid): ListElement | undefined {
  const all = allElementsOf(listId);
  if (!fieldsByUuid.has(all)) fieldsByUuid.set(all, new Map(all.map((element) => [element.uuid, element])));
  return fieldsByUuid.get(all)!.get(uuid);
}

/** Returns an error if a formula reads a field that was archived or permanently deleted, directly or through other formulas. */
function findGap(formula: ListElement, seen = new Set<Uuid>()): Failure | undefined {
  seen.add(formula.uuid);
  for (const operand of operandsOfField(formula)) {
    const isAggregation = operand.kind === 'aggregation';
    const own = findField(formula.listId, isAggregation ? operand.reference : operand.uuid);
    if (!own || own.deprecated_at)
      return formulaFailure(isAggregation ? 'FORMULA_UNKNOWN_REFERENCE' : 'FORMULA_UNKNOWN_ELEMENT', own?.name ?? '?');
    const targetId = isOfCategory('References')(own) ? own.elementData.childList?.id : formula.listId;
    if (targetId && !lists.get(targetId)) return formulaFailure('FORMULA_DEPRECATED_LIST', own.name);
    const read = isAggregation && targetId ? findField(targetId, operand.field) : own;
    if (!read || read.deprecated_at) return formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', read?.name ?? '?', own.name);
    const gap = isFormula(read) && !seen.has(read.uuid) ? findGap(read, seen) : undefined;
    if (gap) return gap;
  }
  return undefined;
}

interface Step {
  formula: ListElement;
  gap: Failure | undefined;
}
let steps = new Map<number, readonly Step[]>();
let stepsFor = '';

/** Returns the formulas of a list in their order. Every entry needs them, and they stay the same until a field or a list changes. */
function stepsOf(listId: number): readonly Step[] {
  const state = `${elements.version()} ${lists.version()}`;
  if (state !== stepsFor) steps = new Map();
  stepsFor = state;
  if (!steps.has(listId))
    steps.set(
      listId,
      formulasOf(listId).map((formula) => ({ formula, gap: findGap(formula) })),
    );
  return steps.get(listId)!;
}

/** A field that a formula reads in another list, through one of its own fields. */
interface Source {
  link: ListElement;
  read: ListElement;
  targetId: number;
  /** The owner of the formula's list. */
  owner: StoredUser;
}

/** Returns what a formula and the formulas that it reads aggregate from other lists. */
function sourcesOf(formula: ListElement, seen = new Set<Uuid>()): Source[] {
  seen.add(formula.uuid);
  return operandsOfField(formula).flatMap((operand) => {
    const own = findField(formula.listId, operand.kind === 'aggregation' ? operand.reference : operand.uuid);
    const targetId = own && isOfCategory('References')(own) ? own.elementData.childList?.id : undefined;
    const read = operand.kind === 'aggregation' ? findField(targetId ?? formula.listId, operand.field) : own;
    if (!own || !read) return [];
    const inner = isFormula(read) && !seen.has(read.uuid) ? sourcesOf(read, seen) : [];
    const list = targetId ? lists.get(formula.listId) : undefined;
    const owner = list && ownerOf(list);
    // the lists of a deactivated owner go on working for the others
    return targetId && owner && !owner.deactivated_at ? [{ link: own, read, targetId, owner }, ...inner] : inner;
  });
}

const mayRead = ({ read, targetId, owner }: Source): boolean => {
  const grant = grantOf({ userId: owner.id }, 'list', targetId);
  return Boolean(grant?.permissions.includes('getListEntries') && isVisible(read, grant));
};

/** Describes what the formulas of a list may not read in other lists. It changes with the rights of the list's owner there. */
export const withheldFromFormulas = (listId: number): unknown[] =>
  elementsOf(listId)
    .filter(isFormula)
    .flatMap((formula) =>
      sourcesOf(formula).flatMap((source): unknown[] => {
        if (!mayRead(source)) return [[formula.id, source.read.id, false]];
        const { entryRestrictions } = grantOf({ userId: source.owner.id }, 'list', source.targetId) ?? {};
        return entryRestrictions ? [[formula.id, source.read.id, entryRestrictions]] : [];
      }),
    );

/** Returns the lists of these users with formulas that read entries of this list. */
export const listsReading = (listId: number, ownerIds: readonly number[]): number[] => {
  const readers = new Set(aggregatedThrough(listId).map((link) => link.listId));
  return lists
    .where({ id: [...readers] })
    .flatMap((list) => (list.id !== listId && ownerIds.includes(ownerOf(list)?.id ?? 0) ? list.id : []));
};

const withheldFailure = (link: ListElement) => formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', '?', link.name);

/**
 * Returns an error if a formula aggregates a field of another list that the owner of the formula's list may not read. Results are stored,
 * so this is checked whenever they are shown: the owner may have lost the right since.
 */
export function findWithheldSource(formula: ListElement): Failure | undefined {
  const withheld = sourcesOf(formula).find((source) => !mayRead(source));
  return withheld && withheldFailure(withheld.link);
}

/**
 * Returns a check for entries whose result contains entries of another list that a filter hides from the owner of the formula's list, or
 * null if no filter does. `findVisible` returns the entries that a user sees, or null for all.
 */
export function makeHiddenEntryCheck(
  formula: ListElement,
  findVisible: (user: StoredUser, listId: number) => ReadonlySet<unknown> | null,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): ((entry: Values) => Failure | undefined) | null {
  const visible = new Map(sourcesOf(formula).map(({ link, targetId, owner }) => [link.uuid, findVisible(owner, targetId)]));
  if (![...visible.values()].some(Boolean)) return null;
  /** By formula and entry. Others can read the same result many times, and a total of subentries contains all levels below. */
  const results = new Map<string, Failure | undefined>();
  function check(element: ListElement, entry: Values): Failure | undefined {
    const key = `${element.id} ${entry.id}`;
    if (!results.has(key)) results.set(key, undefined).set(key, findHidden(element, entry));
    return results.get(key);
  }
  function findHidden(element: ListElement, entry: Values): Failure | undefined {
    for (const operand of operandsOfField(element)) {
      const isAggregation = operand.kind === 'aggregation';
      const own = findField(element.listId, isAggregation ? operand.reference : operand.uuid);
      if (!own) continue;
      const targets = isAggregation ? (getEntryValue(entry, own, 'references') ?? []) : [];
      const shown = visible.get(own.uuid);
      if (shown && targets.some((uuid) => !shown.has(uuid))) return withheldFailure(own);
      const listId = isOfCategory('References')(own) ? own.elementData.childList?.id : element.listId;
      const read = isAggregation && listId ? findField(listId, operand.field) : own;
      if (!read || !isFormula(read)) continue;
      for (const next of isAggregation ? find(targets) : [entry]) {
        const failure = check(read, next);
        if (failure) return failure;
      }
    }
    return undefined;
  }
  return (entry) => check(formula, entry);
}

/** Throws the error of a formula that has no result. Otherwise a total would look complete. */
function readNumber(element: ListElement, values: Values): number | null {
  const error = isFormula(element) && values[errorKey(element)];
  if (error) throw failure('FORMULA_UNKNOWN_ELEMENT', String(error));
  const value = values[numberKey(element)];
  return typeof value === 'number' ? value : null;
}

/** Returns the results of all formulas for the given values. `find` returns the live entries with these uuids. */
export function workOutFormulas(
  listId: number,
  values: Values,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): Record<string, unknown> {
  const results: Record<string, unknown> = {};
  for (const { formula, gap } of stepsOf(listId)) {
    const { elementData } = formula;
    const { value, valueErrorMessage } =
      elementData.formulaWithIds && !gap
        ? evaluateFormula(elementData.formulaWithIds, {
            valueOf(field) {
              const read = findField(listId, field)!;
              return readNumber(read, numberKey(read) in results ? results : values);
            },
            valuesOf(reference, field) {
              const link = findField(listId, reference)!;
              const targetId = isOfCategory('References')(link) ? link.elementData.childList?.id : listId;
              const targets = getEntryValue(values, link, 'references') ?? [];
              if (!targetId || targets.length === 0) return [];
              const read = findField(targetId, field)!;
              return find(targets).map((entry) => readNumber(read, entry));
            },
          })
        : { value: null, valueErrorMessage: gap?.message ?? null };
    results[numberKey(formula)] = value;
    results[errorKey(formula)] = valueErrorMessage;
  }
  return results;
}
