/*
 * Builds the error for an entry that could not be copied: the list's word for an entry goes into
 * the translated text, and then the first letter is capitalised.
 */
import { upperFirst } from 'lodash-es';
import type { Injector } from '../framework/injectables';
import type { List } from '../shared/records';
import { describedError } from '../shared/utils/errorOf';

export function makeCopyFailure($injector: Injector, list: List) {
  const entryName = $injector.get('utils').getListEntryNameForList({ list });
  return describedError(upperFirst($injector.get('$translate').instant('LIST_ENTRIES.ERRORS.COPYING_ONE_ENTRY_FAILED', { entryName })));
}
