import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ChangedData, Checklist, ListEntry, ValueChange } from '../../shared/records';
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

/**
 * Returns the entry's checklists, with the changed one in its previous state. If it was removed in the meantime, it is added at the
 * end.
 */
export function getFormerChecklists(checklists: readonly Checklist[], { checklist, checklistItemsFrom: items }: ChangedData) {
  const restored = { uuid: checklist?.uuid, name: checklist?.name, items } as Checklist;
  if (!checklists.some(({ uuid }) => uuid === restored.uuid)) return [...checklists, restored];
  return checklists.map((held) => (held.uuid === restored.uuid ? { ...held, ...restored } : held));
}
