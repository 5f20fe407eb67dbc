import type { ErrorCodeKey } from '../../src/shared/errorCodes';
import type { ListElement, Uuid } from '../../src/shared/records';
import { allElementsOf, elementsOf, elementsReferringTo, isOfCategory } from '../lists/elements';
import { evaluateFormula, formulaFailure, operandsOf, readStored } from '../lists/formulas';

type Values = Readonly<Record<string, any>>;

const isFormula = isOfCategory('Formula');
const numberKey = (element: ListElement) => `${element.uuid}_${isFormula(element) ? 'value' : 'number'}`;
const operandsOfField = ({ elementData }: ListElement) =>
  elementData.formulaWithIds ? operandsOf(readStored(elementData.formulaWithIds)) : [];

/** The formulas of a list, each behind those that it computes with. */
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

/** Where the list keeps numbers that formulas can read. */
export const numberKeysOf = (listId: number): string[] => elementsOf(listId).filter(isOfCategory('Number', 'Formula')).map(numberKey);

/** The fields through which formulas compute with the entries of this list. */
export function aggregatedThrough(listId: number): readonly ListElement[] {
  const linking = [...elementsOf(listId).filter(isOfCategory('Subentries')), ...elementsReferringTo(listId)];
  return linking.filter(({ uuid, listId }) =>
    elementsOf(listId)
      .filter(isFormula)
      .some((element) => operandsOfField(element).some((operand) => operand.kind === 'aggregation' && operand.reference === uuid)),
  );
}

/** The lists with formulas that read this field, archived or not. */
export function listsComputingWith({ uuid, listId }: ListElement): number[] {
  const reads = (formula: ListElement) =>
    operandsOfField(formula).some((operand) =>
      operand.kind === 'field' ? operand.uuid === uuid : operand.reference === uuid || operand.field === uuid,
    );
  const candidates = new Set([listId, ...aggregatedThrough(listId).map((link) => link.listId)]);
  return [...candidates].filter((candidate) => elementsOf(candidate).filter(isFormula).some(reads));
}

/** Fails with that error for a field that was archived, or deleted for good. */
function findOpen(listId: number, uuid: Uuid, error: ErrorCodeKey, ...details: string[]): ListElement {
  const element = allElementsOf(listId).find((candidate) => candidate.uuid === uuid);
  if (!element || element.deprecated_at) throw formulaFailure(error, element?.name ?? '?', ...details);
  return element;
}

const toNumber = (value: unknown): number | null => (typeof value === 'number' ? value : null);

/** The results of all formulas for the given values. `find` answers the live entries with these uuids. */
export function workOutFormulas(
  listId: number,
  values: Values,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): Record<string, unknown> {
  const formulas = formulasOf(listId);
  if (!formulas.length) return {};
  const results: Record<string, unknown> = {};
  for (const { uuid, elementData } of formulas) {
    const { value, valueErrorMessage } = elementData.formulaWithIds
      ? evaluateFormula(elementData.formulaWithIds, {
          valueOf(field) {
            const key = numberKey(findOpen(listId, field, 'FORMULA_UNKNOWN_ELEMENT'));
            return toNumber(key in results ? results[key] : values[key]);
          },
          valuesOf(reference, field) {
            const link = findOpen(listId, reference, 'FORMULA_UNKNOWN_REFERENCE');
            const targetId = isOfCategory('References')(link) ? link.elementData.childList?.id : listId;
            if (!targetId) return [];
            const key = numberKey(findOpen(targetId, field, 'FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', link.name));
            const targets: Uuid[] = values[`${reference}_references`] ?? [];
            return targets.length ? find(targets).map((entry) => toNumber(entry[key])) : [];
          },
        })
      : { value: null, valueErrorMessage: null };
    results[`${uuid}_value`] = value;
    results[`${uuid}_valueErrorMessage`] = valueErrorMessage;
  }
  return results;
}
