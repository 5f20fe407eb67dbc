import { isEqual } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ElementCategoryName, ListElement, ListEntry } from '../shared/records';
import { hasDateChanged } from '../shared/utils/dates/dates';
import { entryValueKey, getEntryValue } from '../shared/utils/entries/entryValue';
import { getDisplayStringForHierarchyValue } from '../shared/utils/entries/subentryPaths';
import type { ControlService } from './contracts';

type Values = Readonly<Record<string, unknown>>;
type DirtyTest = (field: { uuid: string; primaryKey: string }, before: Values, after: Values) => boolean;

const differsUnder =
  (...suffixes: string[]): DirtyTest =>
  ({ uuid }, before, after) =>
    suffixes.some((suffix) => before[`${uuid}_${suffix}`] !== after[`${uuid}_${suffix}`]);

/** For fields that represent a property of the entry itself. */
const differsIn =
  (property: string): DirtyTest =>
  (_, before, after) =>
    before[property] !== after[property];

const hasDateValueChanged: DirtyTest = ({ uuid }, before, after) =>
  (['date', 'endDate'] as const).some((part) => {
    const [former, present] = [getEntryValue(before, { uuid }, part), getEntryValue(after, { uuid }, part)];
    return former !== present && hasDateChanged(former, present);
  }) ||
  Boolean(getEntryValue(before, { uuid }, 'hasTime')) !== Boolean(getEntryValue(after, { uuid }, 'hasTime')) ||
  getEntryValue(before, { uuid }, 'duration') !== getEntryValue(after, { uuid }, 'duration');

const hasPrimaryValueChanged: DirtyTest = ({ primaryKey }, before, after) => !isEqual(before[primaryKey], after[primaryKey]);

/** Tests whether a value has changed, by element category. All others compare their main value. */
const dirtyTests: Partial<Record<ElementCategoryName, DirtyTest>> = {
  Textfield: differsUnder('text', 'textType'),
  Number: differsUnder('number'),
  Formula: () => true,
  Date: hasDateValueChanged,
  Dependencies: (field, before, after) =>
    !isEqual(getEntryValue(before, field, 'references'), getEntryValue(after, field, 'references')) ||
    differsUnder('milestone')(field, before, after),
  Created_by: differsIn('created_by'),
  Updated_by: differsIn('updated_by'),
  Deprecated_by: differsIn('deprecated_by'),
  Created_at: differsIn('created_at'),
  Updated_at: differsIn('updated_at'),
  Deprecated_at: differsIn('deprecated_at'),
};

module('kelbro.ui.controls').factory(
  'ControlService',
  inject(['TavrinStore'], (TavrinStore): ControlService => {
    const controlCache: ControlService['controlCache'] = {};
    const getCategory = ({ elementcategory }: Pick<ListElement, 'elementcategory'>) => TavrinStore.getEcMap()[elementcategory];

    const getPrimaryKey: ControlService['getPrimaryKey'] = (element) => {
      const definitions = getCategory(element).businessDataDefinition;
      const suffix = Object.keys(definitions).find((key) => definitions[key].primary);
      return `${element.uuid}_${suffix}` as keyof ListEntry & string;
    };

    const getKeys = (element: ListElement) =>
      Object.keys(getCategory(element).businessDataDefinition).map((suffix) => `${element.uuid}_${suffix}`);

    return {
      controlCache,
      getPrimaryKey,
      getKeys,
      getDisplayStringForHierarchyValue,

      init(listElements) {
        for (const { id } of listElements) controlCache[id] = {};
      },

      getElementKeys: (listEntry, { uuid }) => Object.keys(listEntry).filter((key) => key.includes(uuid)),

      getKeysToStore(element) {
        const { name } = getCategory(element);
        if (name === 'Textfield') return [entryValueKey(element, 'text'), entryValueKey(element, 'textType')];
        return name === 'Date' ? getKeys(element) : [getPrimaryKey(element)];
      },

      isControlDirty(element, oldListEntry, newListEntry) {
        const hasChanged = dirtyTests[getCategory(element).name] ?? hasPrimaryValueChanged;
        return hasChanged({ uuid: element.uuid, primaryKey: getPrimaryKey(element) }, oldListEntry, newListEntry);
      },
    };
  }),
);
