import { inject } from '../../../framework/injectables';
import type { ListElement } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Utils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

const parameterDescriptions = {
  formulaWithIds: { type: 'string' },
  formula: { type: 'string', default: '' },
  listElements: { type: 'array' },
} as const;

const uuid = '[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89abAB][0-9a-f]{3}-[0-9a-f]{12}';
/** Matches "sum(reference:field)", which aggregates a field of the referenced entries, or the uuid of a field. */
const operand = new RegExp(`(sum|avg|min|max|count)\\((${uuid}):(${uuid})\\)|${uuid}`, 'g');

/** Matches "sum({reference:field})", or the name of a field, which is not followed by a parenthesis. */
const namedOperand =
  /(?:sum|avg|min|max|count)\s*\(\s*\{([^:{}]*):([^{}]*)\}|\{([^{}]*)\}|([\p{L}\p{M}_][\p{L}\p{M}\p{N}_]*)(?![\p{L}\p{M}\p{N}_]|\s*\()/giu;

/** Returns the names that the fields had when the formula was entered, by uuid. */
function findTypedNames(formula: string, formulaWithIds: string): Map<string, string> {
  const ids = formulaWithIds.match(new RegExp(uuid, 'g')) ?? [];
  const names = [...formula.matchAll(namedOperand)].flatMap(([, ...parts]) => parts.flatMap((name) => name?.trim() ?? []));
  return new Map(ids.length === names.length ? ids.map((id, index) => [id, names[index]]) : []);
}

const inBraces = (name: string) => (/^\w+$/.test(name) ? name : `{${name}}`);

/** Returns the id of the list whose entries the field refers to. */
const farListOf = (reference: ListElement, isReferences: boolean): number =>
  (isReferences && reference.elementData.childList?.id) || reference.listId;

membersOfUtils.push(
  inject(
    ['$injector', '$q'],
    ($injector, $q) =>
      ({
        getReadableFormulaString(parameters) {
          const { formulaWithIds, formula, listElements } = validateParameters(parameters, parameterDescriptions);
          const typedNames = findTypedNames(formula, formulaWithIds);
          const find = (elements: readonly ListElement[], id: string) => elements.find((element) => element.uuid === id);
          // a deleted field keeps the name that users know
          const nameOf = (elements: readonly ListElement[], id: string) => find(elements, id)?.name ?? typedNames.get(id);

          async function readOperand([id, operator, referenceId, fieldId]: RegExpMatchArray): Promise<string> {
            if (!operator) {
              const name = nameOf(listElements, id);
              return name === undefined ? id : inBraces(name);
            }
            const reference = find(listElements, referenceId);
            let farElements: readonly ListElement[] = [];
            if (reference) {
              const TavrinStore = $injector.get('TavrinStore');
              const isReferences = getElementCategoryName(reference, TavrinStore.getEcMap()) === 'References';
              farElements = await TavrinStore.elements({ listId: farListOf(reference, isReferences) }).load();
            }
            return `${operator}({${nameOf(listElements, referenceId) ?? referenceId}:${nameOf(farElements, fieldId) ?? fieldId}})`;
          }

          const operands = [...formulaWithIds.matchAll(operand)];
          return $q.all(operands.map((match) => $q.when(readOperand(match)))).then((readable) => {
            // replace one part at a time, because a name may look like an id
            let text = '';
            let position = 0;
            for (const [index, match] of operands.entries()) {
              text += formulaWithIds.slice(position, match.index) + readable[index];
              position = match.index + match[0].length;
            }
            return text + formulaWithIds.slice(position);
          });
        },
      }) satisfies Partial<Utils>,
  ),
);
