import { isEqual } from 'lodash-es';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ChangedData, Checklist, ListElement, ListEntry, ValueChange } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import { revertTexts } from '../../shared/utils/entries/mergeEntryTexts';

const { TYPE, CREATED_IN } = activityTypes;

export function canBeUndone({ type, created_in, changedData }: Activity) {
  if (created_in !== CREATED_IN.LIST_ENTRY) return false;
  // the previous files may have been deleted
  if (type === TYPE.UPDATED_AT) return !changedData?.files;
  return type === TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS && Boolean(changedData?.checklistItemsFrom);
}

/** Old dates are stored as a record of their parts, as a start date with time, or as an empty value. */
const toDateParts = (value: unknown) =>
  value && typeof value === 'object' ? value : { date: value ?? null, hasTime: Boolean(value), endDate: null, duration: null };

/** Returns the values that a field had before the change. */
export function getFormerValues(elementUuid: string, changedData: ChangedData): Record<string, unknown> {
  const values = Object.entries(changedData).flatMap(([key, change]) => {
    const { valueFrom = null } = change as ValueChange;
    return key === 'date' ? Object.entries(toDateParts(valueFrom)) : [[key, valueFrom]];
  });
  return Object.fromEntries(values.map(([suffix, value]) => [`${elementUuid}_${suffix}`, value]));
}

/** Returns the text without the change, but with all that was written since. Returns null if nothing is left of the change. */
export function revertText(elementUuid: string, { valueFrom = null, valueTo }: ValueChange, present: ListEntry) {
  const key = `${elementUuid}_text`;
  const reverted = revertTexts({ [key]: valueTo ?? '' }, { [key]: valueFrom }, present, [key]);
  return key in reverted ? { [key]: reverted[key] || null } : null;
}

const keysOfItems = ['persons', 'categories', 'references'] as const;
export const findKeyOfItems = (changedData: ChangedData) => keysOfItems.find((key) => changedData[key]);

/**
 * Returns the people, labels or references without the change, but with what was added or removed since. Returns null if nothing is left
 * of the change, or if somebody has made another choice where only one is possible.
 */
export function revertItems(
  { uuid, elementData }: Pick<ListElement, 'uuid' | 'elementData'>,
  suffix: (typeof keysOfItems)[number],
  { valueFrom, valueTo, valueToIsDone }: ValueChange,
  present: ListEntry,
) {
  const key = entryValueKey({ uuid }, suffix);
  const [former, written, held] = [valueFrom, valueTo, present[key]].map((items) => (items ?? []) as unknown[]);
  // a task has exactly one stage, even if the field allows several values
  const isSingle = elementData.multiple === false || valueToIsDone !== undefined;
  if (isSingle && !isEqual(held, written)) return null;
  const items = mergeChanges(written, former, held) as unknown[];
  return isEqual(items, held) ? null : { [key]: items.length > 0 ? items : null };
}

/**
 * Returns the entry's checklists, with the changed one in its previous state. If it was removed in the meantime, it is added at the
 * end.
 */
export function getFormerChecklists(checklists: readonly Checklist[], { checklist, checklistItemsFrom: items }: ChangedData) {
  const restored = { uuid: checklist?.uuid, name: checklist?.name, items } as Checklist;
  if (!checklists.some(({ uuid }) => uuid === restored.uuid)) return [...checklists, restored];
  return checklists.map((held) => (held.uuid === restored.uuid ? { ...held, ...restored } : held));
}
