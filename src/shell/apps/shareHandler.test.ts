/*
 * Runs shareHandler with fake services and a fake dialog whose outcome the test decides. It shares
 * content before a user exists, adds more while the dialog is open, and then closes dialogs by
 * submitting and by cancelling. Since the handler works asynchronously, the expectations wait
 * until they hold.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import { shareHandler } from './shareHandler';

test('content that is shared before signing in, or while the dialog is open, is added to one entry', async () => {
  const currentUser$ = ObservableValue<object | null>(null);
  const dialogs: { text: string; files: string[]; submit(entry: object): void; cancel(reason: string): void }[] = [];
  const openCreatedEntry = vi.fn();
  const injector = testInjector({
    modules: ['tavgular'],
    provide: {
      AuthenticationService: { currentUser$ },
      GlobalAddEntryService: { openCreatedEntry },
      WorkspacesAndListsLiveCache: { getWorkspacesWithLists: async () => [] },
      appConfig: {
        getInContext: () => async (parameters: any) => ({
          // The promise's own resolve and reject become submit and cancel, so the dialog stays
          // open until the test calls one of them.
          open: () =>
            new Promise((submit, cancel) =>
              dialogs.push({
                submit,
                cancel,
                // Getters read the observables at the time of the check, which makes text visible
                // that arrives after the dialog was opened.
                get text() {
                  return parameters.text$.getValue();
                },
                get files() {
                  return parameters.files$.getValue().map((file: { fileName: string }) => file.fileName);
                },
              }),
            ),
        }),
      },
    },
  });
  const share = injector.invoke(shareHandler as any) as (content: object) => void;
  const photo = { uri: 'content://1', name: 'photo.jpg', type: 'image/jpeg' };

  share({ items: [{ text: 'Milk' }, photo] });
  share({ items: [{ text: 'Bread' }, photo] });
  // Nothing may open yet, because there is no user.
  expect(dialogs).toHaveLength(0);
  currentUser$.setValue({ id: 1 });
  // Both shares were waiting for the user, yet they lead to one dialog. The photo was shared twice
  // under the same uri and appears once.
  await vi.waitFor(() => expect(dialogs).toMatchObject([{ text: 'Milk\nBread', files: ['photo.jpg'] }]));

  share({ items: [{ text: 'Eggs' }] });
  await vi.waitFor(() => expect(dialogs[0]!.text).toBe('Milk\nBread\nEggs'));
  dialogs[0]!.submit({ id: 5 });
  await vi.waitFor(() => expect(openCreatedEntry).toHaveBeenCalledExactlyOnceWith({ id: 5 }));

  // after the dialog was closed, the next content creates a new entry
  for (const [index, text] of ['Tea', 'Coffee'].entries()) {
    share({ items: [{ text }] });
    // The first dialog is still in the array, so 'Tea' makes it 2 and 'Coffee' makes it 3.
    await vi.waitFor(() => expect(dialogs).toHaveLength(index + 2));
    expect(dialogs.at(-1)).toMatchObject({ text, files: [] });
    dialogs.at(-1)!.cancel('closed');
    // Waits for the reset after cancelling. Otherwise the next text could be added to the closed
    // dialog's content.
    await vi.waitFor(() => expect(dialogs.at(-1)!.text).toBe(''));
  }
});
