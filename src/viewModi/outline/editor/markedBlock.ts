import type { ReadOnlyObservableValue as Observable, ObservableValue as Writable } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { focusWithoutScrolling } from '../../../binding/utils/focus';
import type { Uuid } from '../../../shared/records';
import type { Editor } from './editor';
import { names } from './names';

const steps: Record<string, 1 | -1 | undefined> = { ArrowUp: -1, ArrowDown: 1 };

interface Options extends Pick<Editor, 'scope' | 'container' | 'blocks' | 'rows'> {
  rootEntryUuid$: Observable<Uuid | null>;
  focusedListEntryUuid$: Writable<Uuid | null>;
  selectedUuids$: Observable<ReadonlySet<Uuid>>;
}

/**
 * Passes the focus of the container on to the row of one block, unless blocks are selected: to the one that was edited, marked or selected
 * last. The arrow keys move it. Returns a function that finds this block.
 */
export function markBlock({ scope, container, blocks, rows, rootEntryUuid$, focusedListEntryUuid$, selectedUuids$ }: Options) {
  let last: { uuid?: Uuid; index: number; rootUuid?: Uuid | null } = { index: 0 };
  const isRow = (target: EventTarget | null): target is HTMLElement => target instanceof HTMLElement && target.matches(`.${names.row}`);

  function remember(uuid: Uuid | null | undefined) {
    const [index, rootUuid] = [blocks.indexOf(uuid ?? undefined), rootEntryUuid$.getValue()];
    const isTitle = uuid === rootUuid && index < 0;
    if (uuid && !isTitle) last = { uuid, index: Math.max(index, 0), rootUuid };
  }
  /** If the block is gone, returns the one that has taken its place. */
  function find() {
    const visible = blocks.visibleListEntries$.getValue();
    if (last.rootUuid !== rootEntryUuid$.getValue()) return visible.at(0);
    return visible[blocks.indexOf(last.uuid)] ?? visible.at(Math.min(last.index, visible.length - 1));
  }

  function mark(uuid: Uuid) {
    // keeps the row in the page while it is scrolled out of view
    focusedListEntryUuid$.setValue(uuid);
    rows.drawFocusedRow();
    const row = rows.getElement(uuid);
    if (!row) return;
    row.tabIndex = -1;
    focusWithoutScrolling(row);
    // Shift+Tab would only lead to the container, and back to this row
    container.tabIndex = -1;
    row.scrollIntoView({ block: 'nearest' });
  }

  function passFocusOn() {
    const block = find();
    if (block && selectedUuids$.getValue().size === 0 && container.matches(':focus-visible')) mark(block.uuid);
  }

  container.addEventListener('focus', passFocusOn);
  container.addEventListener('focusin', ({ target }) => {
    const uuid = isRow(target) && target.matches(':focus-visible') && target.getAttribute(names.uuid);
    if (uuid && container.tabIndex === 0) mark(uuid);
  });
  container.addEventListener('focusout', ({ target, relatedTarget }) => {
    // The row keeps the focus while another window is used.
    if (!isRow(target) || target === document.activeElement) return;
    // a dialog removes the focus when it opens, and gives it back to the same row
    if (relatedTarget) target.removeAttribute('tabindex');
    container.tabIndex = 0;
    const isEdited = target.contains(relatedTarget as Node | null);
    if (!isEdited && focusedListEntryUuid$.getValue() === target.getAttribute(names.uuid)) focusedListEntryUuid$.setValue(null);
  });
  container.addEventListener('keydown', (event) => {
    const { key, target, altKey, ctrlKey, metaKey, shiftKey } = event;
    const step = steps[key];
    if (!step || altKey || ctrlKey || metaKey || shiftKey || selectedUuids$.getValue().size > 0) return;
    const next = isRow(target) ? blocks.getNeighbour(target.getAttribute(names.uuid) ?? '', step) : target === container && find();
    if (!next) return;
    event.preventDefault();
    mark(next.uuid);
  });

  onScopeEnd(
    scope,
    focusedListEntryUuid$.onChange(remember),
    selectedUuids$.onChange((selected) => {
      remember([...selected][0]);
      passFocusOn();
    }),
    // The row is removed in the next frame, and would take the focus along.
    blocks.visibleListEntries$.onChange(() => {
      const focused = document.activeElement;
      if (isRow(focused) && container.contains(focused) && blocks.indexOf(focused.getAttribute(names.uuid) ?? '') < 0)
        focusWithoutScrolling(container);
    }),
  );

  return find;
}
