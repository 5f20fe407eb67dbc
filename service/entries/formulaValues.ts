import type { ListElement, Uuid } from '../../src/shared/records';
import { allElementsOf, categoryOf, elementsOf, elementsReferringTo, isOfCategory } from '../lists/elements';
import { evaluateFormula, operandsOf, readStored } from '../lists/formulas';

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

const toNumber = (value: unknown): number | null => (typeof value === 'number' ? value : null);

/** The results of all formulas for the given values. `find` answers the live entries with these uuids. */
export function workOutFormulas(
  listId: number,
  values: Values,
  find: (uuids: readonly Uuid[]) => readonly Values[],
): Record<string, unknown> {
  const formulas = formulasOf(listId);
  if (!formulas.length) return {};
  const all = allElementsOf(listId);
  const results: Record<string, unknown> = {};
  const keyOf = (elements: readonly ListElement[], uuid: Uuid) => {
    const element = elements.find((candidate) => candidate.uuid === uuid);
    return element && numberKey(element);
  };
  for (const { uuid, elementData } of formulas) {
    const { value, valueErrorMessage } = elementData.formulaWithIds
      ? evaluateFormula(elementData.formulaWithIds, {
          valueOf(field) {
            const key = keyOf(all, field) ?? '';
            return toNumber(key in results ? results[key] : values[key]);
          },
          valuesOf(reference, field) {
            const link = all.find((candidate) => candidate.uuid === reference);
            const targetId = link && categoryOf(link).name === 'References' ? link.elementData.childList?.id : listId;
            const key = keyOf(targetId ? allElementsOf(targetId) : [], field);
            const targets: Uuid[] = values[`${reference}_references`] ?? [];
            return key && targets.length ? find(targets).map((entry) => toNumber(entry[key])) : [];
          },
        })
      : { value: null, valueErrorMessage: null };
    results[`${uuid}_value`] = value;
    results[`${uuid}_valueErrorMessage`] = valueErrorMessage;
  }
  return results;
}
