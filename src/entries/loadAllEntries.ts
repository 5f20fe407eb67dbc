import type { ListEntry } from '../shared/records';
import type { EntriesModel } from '../shell/contracts';

const limit = 1000;

/** Loads all matching entries, page by page. */
export async function loadAllEntries(model: EntriesModel, parameters: Parameters<EntriesModel['load']>[0]): Promise<ListEntry[]> {
  const entries: ListEntry[] = [];
  for (;;) {
    const page = await model.load({ ...parameters, skip: entries.length, limit });
    entries.push(...page);
    if (page.length < limit) return entries;
  }
}
