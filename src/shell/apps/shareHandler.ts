/*
 * Returns a function that gathers shared texts and files in two observables and, as soon as a user
 * is signed in, opens the dialog for a new entry with them. The dialog receives the observables
 * themselves, so later content reaches it while it is open. Closing it empties both for the next
 * entry.
 */
import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import type { SharedContent } from '../contracts';

type Item = SharedContent['items'][number];

const hasText = (item: Item): item is Extract<Item, { text: string }> => 'text' in item && Boolean(item.text);
const isFile = (item: Item): item is Extract<Item, { uri: string }> => 'uri' in item && Boolean(item.uri);

/**
 * Creates an entry from content that other apps on the phone share. Content that arrives while the dialog is open is added to the
 * same entry.
 */
export const shareHandler = inject(
  ['AuthenticationService', 'GlobalAddEntryService', 'WorkspacesAndListsLiveCache', 'appConfig'],
  (AuthenticationService, GlobalAddEntryService, WorkspacesAndListsLiveCache, appConfig) => {
    const text$ = ObservableValue<string>('');
    const files$ = ObservableValue<{ uri: string; fileName: string; mimetype: string }[]>([]);
    let isOpen = false;

    async function askForList() {
      // Set before the first await, so that a second addEntry already sees it and opens no further
      // dialog.
      isOpen = true;
      try {
        const dialog = await appConfig.getInContext('GlobalAddEntryDialog')?.({ text$, files$, closeOnStateChange: false });
        return await dialog?.open().catch(() => null); // the dialog was closed without creating an entry
      } finally {
        // Runs on failure as well. If isOpen stayed true, content shared later would never open a
        // dialog.
        isOpen = false;
        text$.setValue('');
        files$.setValue([]);
      }
    }

    async function addEntry() {
      await WorkspacesAndListsLiveCache.getWorkspacesWithLists();
      // When a dialog is open there is nothing left to do here, because the content is already in
      // the observables it was given.
      const entry = isOpen ? null : await askForList();
      if (entry) await GlobalAddEntryService.openCreatedEntry(entry);
    }

    return ({ items }: SharedContent) => {
      // Of several texts in one share, just the first is used, whereas all files are taken.
      const text = items.find(hasText)?.text;
      if (text) text$.setValue([text$.getValue(), text].filter(Boolean).join('\n'));
      const files = items.filter(isFile).map(({ uri, name, type }) => ({ uri, fileName: name, mimetype: type }));
      // A file that is already waiting stays as it is, and a second one with the same uri is
      // dropped.
      files$.setValue(uniqBy([...files$.getValue(), ...files], 'uri'));

      ObservableValue.when(AuthenticationService.currentUser$, () => {
        addEntry().catch((error) => console.error('What was shared could not be shown:', error));
      });
    };
  },
);
