import { getRestingKey, isMovingKey, isTextField, setRestingKey } from '../../binding/utils/focus';
import type { List, Uuid } from '../../shared/records';
import type { CollectionServiceSelectedEntries } from '../contracts';

let end = () => {};
/** Ends the state that `restOnEntry` has started. */
export const endRest = () => end();

/**
 * Keeps the focus on an entry that is no longer selected, because its details were closed or the selection was cleared. The next arrow key
 * continues from there, and Enter selects it again, or reopens its details with `open`. Other keys, such as Delete, do not. Ends with a
 * click or another selection.
 */
export function restOnEntry(
  uuid: Uuid,
  { id: listId }: Pick<List, 'id'>,
  SelectedEntries: CollectionServiceSelectedEntries,
  open?: (uuid: Uuid) => void,
) {
  end();
  const listeners = new AbortController();
  const options = { signal: listeners.signal, capture: true };
  setRestingKey(uuid);
  const unsubscribe = SelectedEntries.onChange(() => {
    if (SelectedEntries.countSelectedListEntries({ listId }) > 0) end();
  });
  end = () => {
    end = () => {};
    setRestingKey(undefined);
    listeners.abort();
    unsubscribe();
  };
  document.addEventListener('pointerdown', endRest, options);
  document.addEventListener(
    'keydown',
    (event) => {
      const { key, altKey } = event;
      const target = event.target as Element;
      // the details keep the focus until the URL has changed
      const isLeavingDetails = isMovingKey(key) && !isTextField(target) && target.closest('.tavrin-entry-details-dialog') !== null;
      const isInView = isLeavingDetails || target === document.body || target.matches('[tavrin-selection-focus], [selection-key]');
      // the view has moved on to another entry if this one is gone
      const resting = getRestingKey();
      if (!isInView || !resting || !(key === 'Enter' || isMovingKey(key))) return;
      if (open && key === 'Enter' && !altKey) {
        event.preventDefault();
        event.stopPropagation();
        open(resting);
      } else SelectedEntries.replaceSelection({ listId, selectedUuids: [resting] });
    },
    options,
  );
}
