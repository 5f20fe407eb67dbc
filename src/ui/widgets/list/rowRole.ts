import { uniqueId } from 'lodash-es';
import { focusableSelector } from '../../../binding/utils/focus';

/** A switch or checkbox that only displays the state of its row. */
interface RowState {
  role: 'switch' | 'checkbox';
  input?: HTMLElement;
  isChecked: boolean;
}

const rows = new WeakMap<Node, () => void>();

// Buttons and links inside of a row can be added and removed. All rows share this observer.
const observer = new MutationObserver((changes) => {
  const changed = new Set(
    changes.map(({ target }) => (target as Element).closest('.tavrin-ui-list__row, .tavrin-ui-list__section__header')),
  );
  for (const row of changed) if (row) rows.get(row)?.();
});

/**
 * Sets the role of a clickable row. Screen readers ignore elements inside of a button, switch or checkbox, so a row that contains
 * buttons or links is a focusable group, labelled by its titles. In both cases, Enter and Space click it.
 */
export function followRowRole(row: HTMLElement) {
  let state: RowState | undefined;

  function update() {
    const holdsControls = [...row.querySelectorAll(focusableSelector)].some((control) => control !== state?.input);
    row.role = holdsControls ? 'group' : (state?.role ?? 'button');
    row.ariaChecked = state && !holdsControls ? String(state.isChecked) : null;
    if (state?.input) state.input.hidden = !holdsControls;

    const titles = row.querySelector('.tavrin-ui-list__row__main');
    if (!holdsControls || !titles || row.hasAttribute('aria-label') || row.hasAttribute('aria-labelledby')) return;
    titles.id ||= uniqueId('tavrin-ui-list-row-titles-');
    row.setAttribute('aria-labelledby', titles.id);
  }

  rows.set(row, update);
  observer.observe(row, { childList: true, subtree: true, attributeFilter: ['href'] });
  return {
    setState(next: RowState | undefined) {
      state = next;
      update();
    },
    /** The role now belongs to an input inside of the row. */
    stop: () => void rows.delete(row),
  };
}
