/*
 * Drives the notice about missing fields through its scope, with a fake store that can refuse one
 * field and change events that are fired by hand. The first half covers creation by the user, the
 * second a fresh notice whose fields are added by others. `created` and `reload` run through both
 * halves, so the last count includes the reload of the first.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { draw, testInjector } from '../../framework/testing';
import { categoryOf } from '../../shared/testing/listFixture';
import './viewRequiredElements';

test('missing fields are created once; after a failure, or when others add some, only the remaining ones are created', async () => {
  const [dates, nesting] = [categoryOf('Date'), categoryOf('Subentries')];
  const created: string[] = [];
  // The fake dispatch rejects this name until it is cleared for the second attempt.
  let refused: string | undefined = 'Subentries';
  const reload = vi.fn();
  // Each subscription replaces it, so it reaches the notice that was drawn last.
  let notify = (_change: { elements: object[] }) => {};
  const subscribe = (listener: typeof notify) => {
    notify = listener;
    return () => {};
  };
  const setCollectionLoadingTo = vi.fn();
  const injector = testInjector({
    modules: ['tavrin.viewModi', 'tavgular'],
    provide: {
      $state: { reload },
      $translate: { instant: (id: string) => id },
      CollectionService: { setCollectionLoadingTo, getIconClassNamesForElementcategory: () => '' },
      ...({ translateFilter: (id: string) => id } as object),
      EndlessLoopPrevention: () => (run: () => unknown) => run(),
      ListElementGenerator: { createListElementFor: ({ elementcategory }: any) => elementcategory.name },
      TavrinStore: {
        // The failing count shows that loading ends even without counts, which is checked further
        // down.
        entries: () => ({ count: async () => Promise.reject('offline') }),
        elements: () => ({ create: (name: string) => name, subscribe }),
        async dispatch(name: string) {
          if (name === refused) throw 'refused';
          created.push(name);
        },
      },
    },
  });
  const drawNotice = () =>
    draw(
      injector,
      '<tavrin-view-required-elements list="{ id: 1 }" list-elements="[]" missing-elementcategories="missing"></tavrin-view-required-elements>',
      { missing: [dates, nesting] },
    );
  const { element, release } = drawNotice();
  const { createRequiredElements } = element.isolateScope() as any;

  // Both calls start before either has ended. The second finds a creation in progress and returns,
  // so Date is created once, and the refused Subentries holds back the reload.
  await Promise.all([createRequiredElements(), createRequiredElements()]);
  expect([created, reload.mock.calls]).toEqual([['Date'], []]);
  refused = undefined;
  await createRequiredElements();
  expect([created, reload.mock.calls]).toEqual([['Date', 'Subentries'], [['list']]]);
  expect(setCollectionLoadingTo).toHaveBeenCalledWith(false);
  release();

  const other = drawNotice();
  const { missingElementcategories$ } = other.element.isolateScope() as any;
  const elements = [{ elementcategory: dates.id }];
  // Date alone leaves Subentries missing, so the count stays at the one earlier reload.
  notify({ elements });
  expect([missingElementcategories$.getValue(), reload.mock.calls.length]).toEqual([[nesting], 1]);
  notify({ elements: [...elements, { elementcategory: nesting.id }] });
  expect(reload).toHaveBeenCalledTimes(2);
  other.release();
});
