/*
 * Checks which choices the dialog renders, depending on whether the edition has importers.
 */
import { expect, test } from 'vitest';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './chooseHowToCreateListDialog.dialogs';

test.each([
  [true, ['NEW_LIST', 'IMPORT']],
  [false, ['NEW_LIST']],
])('a new list can be imported only if the edition has importers (%s)', async (hasImporters, expected) => {
  // `$state.get` finds no templates state, so neither case expects a row for it.
  const { get, follow, until, texts, boxes } = lazyDialogKit({
    $state: { get: () => null },
    appConfig: { get: () => () => hasImporters },
    TavrinUrlService: {},
  });
  follow(get('ChooseHowToCreateListDialog')({ workspace: { id: 7 } as never })!.open());
  await until(() => expect(boxes().length).toBe(1));
  // Keeps what follows the last dot: `A.B.IMPORT` becomes `IMPORT`.
  await until(() => expect(texts('.tavrin-ui-list__row__title').map((id) => id.replace(/.*\./, ''))).toEqual(expected));
  // Otherwise the next case would find two boxes.
  document.body.replaceChildren();
});
