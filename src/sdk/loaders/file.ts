/*
 * Finds the record of a file by searching the stored entries of its list, and has a server request
 * as the second way. Files have no collection of their own here: they are found inside the values
 * of fields whose category is "Files".
 */
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { ElementCategory, FileRecord, ListElement, ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

/** Loads the record of a file from the entry that contains it. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  return {
    LIST_FILE: {
      load: ({ listId, id }) =>
        rules.cacheThenServer<FileRecord>({
          async offline() {
            await inMemoryDb.ensureListStateIsLoaded({ listId });
            const category = rules.read('ELEMENTCATEGORIES').find(({ name }: ElementCategory) => name === 'Files');
            const elements = Object.values<ListElement>(rules.read('LIST_ELEMENTS', { listId }));
            const entries = Object.values<ListEntry>(rules.read('LIST_ENTRIES', { listId }));
            // Goes through the fields first and the entries second, and stops at the first match.
            // Fields of other categories are skipped before any entry is read.
            for (const element of elements) {
              if (element.elementcategory !== category?.id) continue;
              for (const entry of entries) {
                // An entry may have no value for the field, hence the optional call. Both the list
                // and the id of the file have to match.
                const file = getEntryValue(entry, element, 'filesData')?.find(
                  (candidate) => candidate.listId === listId && candidate.id === id,
                );
                if (file) return file;
              }
            }
            // Throwing and not returning undefined marks the offline attempt as failed, so that an
            // absent file is not taken for an answer.
            throw TavrinErrorCodes.NOT_FOUND;
          },
          server: () =>
            tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId/files/:fileAllId/model', { listAllId: listId, fileAllId: id })),
        }),
    },
  };
};
