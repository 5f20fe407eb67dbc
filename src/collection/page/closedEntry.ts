import { setRestingKey } from '../../binding/utils/focus';
import type { List, Uuid } from '../../shared/records';
import type { CollectionServiceSelectedEntries } from '../contracts';

/**
 * After an entry's details were closed, the entry is no longer selected, but keeps the focus, and the next arrow key moves the selection
 * from there.
 * This ends with a click or another selection, or when the returned function is called.
 */
export function continueArrowKeysFrom(uuid: Uuid, { id: listId }: List, SelectedEntries: CollectionServiceSelectedEntries) {
  const listeners = new AbortController();
  const options = { signal: listeners.signal, capture: true };
  const unsubscribe = SelectedEntries.onChange(() => {
    if (SelectedEntries.countSelectedListEntries({ listId }) > 0) forget();
  });
  function forget() {
    setRestingKey(undefined);
    listeners.abort();
    unsubscribe();
  }
  document.addEventListener('pointerdown', forget, options);
  document.addEventListener(
    'keydown',
    ({ key, target }) => {
      const isInView = target === document.body || (target as Element).matches('[tavrin-selection-focus], [selection-key]');
      if (isInView && key.startsWith('Arrow')) SelectedEntries.replaceSelection({ listId, selectedUuids: [uuid] });
    },
    options,
  );
  return forget;
}
