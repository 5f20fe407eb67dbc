import { expect, test } from 'vitest';
import '../../collection/collectionService';
import '../../collection/selection/selectedEntries';
import { makeElement, makeEntry, makeUuid } from '../../shared/testing/listFixture';
import { cardKit, list } from '../testing/cardKit';
import { makeCardActions } from './cardActions';

test('selected entries are added to the stored children, even if the card knows only some of them', async () => {
  const tree = makeElement('Subentries');
  const stored = makeEntry(1, { Subentries_references: [makeUuid(1), makeUuid(2)] });
  const { injector, dispatched } = cardKit([tree], {
    ToastService: { create: () => {} },
    tavrinLazyLoad: {},
    SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
  });
  const CollectionService = injector.get('CollectionService');
  Object.assign(CollectionService, { getList: () => list, getElements: () => [tree] });
  const TavrinStore = injector.get('TavrinStore');
  Object.assign(TavrinStore, { entries: () => ({ loadViaUUID: async () => [stored] }) });
  injector.get('CollectionServiceSelectedEntries').replaceSelection({ listId: list.id, selectedUuids: [makeUuid(3)] });

  const listEntry = makeEntry(1, { Subentries_references: [makeUuid(1)] });
  await makeCardActions({ $injector: injector, list, listEntry, endTitleEdit: () => {} }).addSelectedEntriesAsChildren();
  expect(dispatched).toMatchObject([{ payload: { [`${tree.uuid}_references`]: [makeUuid(1), makeUuid(2), makeUuid(3)] } }]);
});
