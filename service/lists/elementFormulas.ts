import { memoize } from 'lodash-es';
import type { ElementCategory, FormulaBuildingBlock, ListElement } from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { categoryOf, elements, elementsOf, isOfCategory, isVisible, visibleElements } from './elements';
import { formulaFailure, functionBlocks, type Names, operandsOf, parseFormula, readStored } from './formulas';

/** Returns the fields that a formula can read through a reference: those of the other list that the caller may see, or of the same list. */
function elementsBehind(reference: ListElement): readonly ListElement[] {
  const child = reference.elementData.childList;
  if (!child) return elementsOf(reference.listId);
  if (!lists.get(child.id) || lists.get(child.id)?.deprecated_at) throw formulaFailure('FORMULA_DEPRECATED_LIST', reference.name);
  const grant = grantOf(caller().holder, 'list', child.id);
  return grant ? elementsOf(child.id).filter((element) => isVisible(element, grant)) : [];
}

/** Finds fields by name, as users write them, or by uuid. */
function namesIn(listId: number): Names {
  const own = elementsOf(listId);
  const find = (elements: readonly ListElement[], name: string, ...types: ElementCategory['name'][]) =>
    elements.filter(isOfCategory(...types)).find((element) => element.uuid === name || element.name.trim() === name);
  return {
    field(name) {
      const element = find(own, name, 'Number', 'Formula');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_ELEMENT', name);
      return element.uuid;
    },
    reference(name) {
      const element = find(own, name, 'References', 'Subentries');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_REFERENCE', name);
      return element.uuid;
    },
    fieldOf(reference, name) {
      const link = own.find(({ uuid }) => uuid === reference)!;
      const element = find(elementsBehind(link), name, 'Number', 'Formula');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', name, link.name);
      return element.uuid;
    },
  };
}

/** Returns the fields that a formula reads. A formula may sum itself over its subentries, since trees have an end. */
function operandsIn({ uuid, listId, elementData }: ListElement): string[] {
  if (!elementData.formulaWithIds) return [];
  const isTree = (reference: string) =>
    elementsOf(listId).some((element) => element.uuid === reference && isOfCategory('Subentries')(element));
  return operandsOf(readStored(elementData.formulaWithIds)).flatMap((operand) => {
    if (operand.kind === 'field') return [operand.uuid];
    return operand.field === uuid && isTree(operand.reference) ? [] : [operand.field];
  });
}

/** Validates the formulas that a user has written for fields of one list, and stores them with the uuids of their fields. */
export function settleFormulas(listId: number, fields: readonly ListElement[]): void {
  const written = fields.filter((field) => isOfCategory('Formula')(field) && field.elementData.formula);
  if (!written.length) return;
  const names = namesIn(listId);
  const settled = written.map(({ id, elementData }) => {
    const { withIds } = parseFormula(String(elementData.formula), names);
    return elements.update(id, { elementData: { ...elementData, formulaWithIds: withIds } });
  });
  const operandsOfUuid = memoize((uuid: string) => elements.where({ uuid }).flatMap(operandsIn));
  for (const { uuid } of settled) {
    const read = new Set(operandsOfUuid(uuid));
    for (const operand of read) {
      if (operand === uuid) throw formulaFailure('FORMULA_CYCLIC');
      for (const inner of operandsOfUuid(operand)) read.add(inner);
    }
  }
}

/** Returns everything that formulas of the list can use. */
export function formulaBuildingBlocks(listId: number): FormulaBuildingBlock[] {
  const seen = visibleElements(listId);
  const isComputable = isOfCategory('Number', 'Formula');
  const typeOf = (element: ListElement) => categoryOf(element).name as 'Number' | 'Formula';
  const numbers = seen.filter(isComputable).map((element) => ({ name: element.name, type: typeOf(element) }));
  const references = seen.filter(isOfCategory('References', 'Subentries')).map((element) => {
    const behind = isOfCategory('References')(element) ? (element.elementData.childListElements ?? []) : seen;
    return {
      name: element.name,
      type: 'Reference' as const,
      elementcategory: element.elementcategory,
      formulaElements: behind.filter(isComputable).map((inner) => ({ name: inner.name, type: typeOf(inner) })),
    };
  });
  return [...functionBlocks, ...numbers, ...references];
}
