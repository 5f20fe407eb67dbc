import { inject } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { Utils } from '../contracts';
import { membersOfUtils } from '../utils';

const parameterDescriptions = { formulaWithIds: { type: 'string' }, listElements: { type: 'array' } } as const;

const uuid = '[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89abAB][0-9a-f]{3}-[0-9a-f]{12}';
/** "sum(reference:field)": over a field of the entries to which a reference field points. */
const aggregation = new RegExp(`(sum|avg|min|max|count)\\((${uuid}):(${uuid})\\)`, 'g');

/** What the list of entries that the field points to is called in the store. */
const farListOf = (reference: ListElement, isReferences: boolean): number =>
  (isReferences && (reference.elementData as any).childList?.id) || reference.listId;

membersOfUtils.push(
  inject(
    ['$injector', '$q'],
    ($injector, $q) =>
      ({
        getReadableFormulaString(parameters) {
          const { formulaWithIds, listElements } = validateParameters(parameters, parameterDescriptions) as typeof parameters;
          const find = (elements: readonly ListElement[], id: string) => elements.find((element) => element.uuid === id);

          const readAggregation = async ([, operator, referenceId, fieldId]: RegExpMatchArray) => {
            const reference = find(listElements, referenceId);
            if (!reference) return null;
            const TavrinStore = $injector.get('TavrinStore');
            const isReferences = TavrinStore.getEcMap()[reference.elementcategory]?.name === 'References';
            const farElements = await TavrinStore.elements({ listId: farListOf(reference, isReferences) }).load();
            const field = find(farElements, fieldId);
            return field ? `${operator}({${reference.name}:${field.name}})` : null;
          };

          const nameOf = (id: string) => {
            const name = find(listElements, id)?.name;
            if (name === undefined) return id;
            return /^\w+$/.test(name) ? name : `{${name}}`;
          };
          const nameFields = (formula: string) => formula.replace(new RegExp(uuid, 'g'), nameOf);

          return $q.all([...formulaWithIds.matchAll(aggregation)].map((match) => $q.when(readAggregation(match)))).then((readable) => {
            // piece by piece: a name that looks like an id stays a name
            let formula = '';
            let position = 0;
            for (const [index, match] of [...formulaWithIds.matchAll(aggregation)].entries()) {
              formula += nameFields(formulaWithIds.slice(position, match.index)) + (readable[index] ?? nameFields(match[0]));
              position = match.index + match[0].length;
            }
            return formula + nameFields(formulaWithIds.slice(position));
          });
        },
      }) satisfies Partial<Utils>,
  ),
);
