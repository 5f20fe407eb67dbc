import { v4 as createUuid } from 'uuid';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import { getEntryDefaultsForElement } from '../../shared/utils/entries/entryDefaults';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { toFilterTree } from './tableData';

/** Makes an entry that is not created yet. It matches the page's filter and has the default values of all fields. */
export async function getFakeListEntry($injector: Injector, list: List): Promise<ListEntry> {
  const CollectionService = $injector.get('CollectionService');
  const user = $injector.get('AuthenticationService').currentUser;
  const now = new Date().toISOString();
  const blank = {
    uuid: createUuid(),
    listId: list.id,
    // Puts the entry into the last row, where it stays after a reload.
    sortOrder: 'highest',
    deprecated_at: null,
    created_at: now,
    updated_at: now,
    created_by: user?.id,
    updated_by: user?.id,
    created_by_displayname: user?.displayname,
    updated_by_displayname: user?.displayname,
  };
  const filter = toFilterTree(CollectionService.getFilter());
  const model = $injector.get('TavrinStore').entries({ listId: list.id });
  const matching = filter ? await model.tryToMatchFilter({ listEntry: blank, filter, userId: user?.id }) : blank;

  const elements = CollectionService.getElements();
  const entry: ListEntry = Object.assign({}, ...elements.map(getEntryDefaultsForElement), matching);
  const primary = elements.find(({ isPrimary }) => isPrimary);
  return { ...entry, displayString: getEntryValue(entry, primary, 'text') ?? '' };
}
