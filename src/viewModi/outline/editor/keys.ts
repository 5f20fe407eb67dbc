import { hasCommandKey, holdKeysDuring, runEditCommand } from '../../../binding/keys/typeAhead';
import { focusWithoutScrolling, isForInputMethod } from '../../../binding/utils/focus';
import { jQuery } from '../../../framework/jquery';
import { openBlockMenu } from './blockMenu';
import type { Editor } from './editor';
import { type Edit, isSelectAllBlocks } from './inlineEdit';
import { names } from './names';
import { makeSteps } from './steps';
import { setupAutocomplete } from './suggestions';

const closingBrackets: Record<string, string | undefined> = { '(': ')', '[': ']' };
const keysOfMenu = new Set(['Enter', 'Tab', 'ArrowUp', 'ArrowDown']);

/** Returns whether it has handled the key. Otherwise the browser's default action runs. */
type Rule = (event: KeyboardEvent) => boolean;

function autoCloseBrackets(edit: Edit, event: KeyboardEvent): boolean {
  const { key } = event;
  if (!['(', ')', '[', ']', 'Backspace'].includes(key) || hasCommandKey(event)) return false;
  const [text, { start, end }] = [edit.getText(), edit.getSelection()];
  const closing = closingBrackets[key];
  if (closing) {
    edit.insert(key + text.slice(start, end) + closing);
    edit.select(start + 1, end + 1);
  } else if (start !== end) return false;
  else if (key === text[start]) edit.select(start + 1);
  else if (key === 'Backspace' && text[start] && closingBrackets[text[start - 1]] === text[start]) edit.replace(start - 1, start + 1, '');
  else return false;
  return true;
}

function wrapSelectedText(edit: Edit, marker: string) {
  const { start, end } = edit.getSelection();
  edit.insert(marker + edit.getText().slice(start, end) + marker);
  if (start === end) edit.select(start + marker.length);
  return true;
}

/**
 * Handles the keyboard while a block or page title is edited. Catches keys before the inline editor and hides them from the page's
 * shortcuts, because the stack of key listeners changes only a tick after an edit has begun, which is too late for fast typing.
 */
export function setupKeyListenersForBlock(editor: Editor, edit: Edit) {
  const { $injector, blocks, edits, container, listId } = editor;
  const entries = $injector.get('QuilloryEntriesService');
  const steps = makeSteps(editor, edit);
  const { uuid, signal } = edit;
  const menu = edit.isPage ? undefined : setupAutocomplete(editor, edit);
  let wasTypedIn = false;

  function run(step: () => PromiseLike<unknown>) {
    if (!edit.hasConflict()) holdKeysDuring(step);
    // The step saves the text. The question which version to keep needs the keys, so it comes first.
    else
      edit.keepOpenDuring(edit.save).then(
        () => holdKeysDuring(step),
        () => {},
      );
    return true;
  }

  function onEnter({ shiftKey }: KeyboardEvent) {
    const createsBlock =
      !$injector.get('tavrinIsOnMobilePhone') && $injector.get('AuthenticationService').getUserSettings().quilloryNewBlockOnEnter;
    if (Boolean(createsBlock) !== shiftKey) return run(steps.split);
    runEditCommand('insertLineBreak');
    return true;
  }

  function moveCaret(step: 1 | -1) {
    const { isOnFirstLine, isOnLastLine } = edit.getLinePosition();
    if (!(step > 0 ? isOnLastLine : isOnFirstLine)) return false;
    const target = blocks.getNeighbour(uuid, step);
    if (!target) return true;
    const { end: caret } = edit.getSelection();
    const keepsColumn = isOnFirstLine && isOnLastLine && (step > 0 || caret < edit.getText().trimEnd().length);
    edits.startInlineEditForBlock(target.uuid, keepsColumn ? caret : step > 0 ? 0 : undefined);
    $injector.get('CollectionServiceSelectedEntries').resetSelection({ listId });
    return true;
  }

  function onArrow(event: KeyboardEvent, step: 1 | -1) {
    if (event.shiftKey) return false;
    if (!hasCommandKey(event)) return event.altKey ? run(() => edit.save().then(() => steps.moveBlockAndKeepFocus(step))) : moveCaret(step);
    if (event.altKey) (step > 0 ? blocks.openCollapsedListEntry : blocks.collapseListEntry)(uuid);
    return event.altKey;
  }

  function onDelete() {
    const { start, end } = edit.getSelection();
    const next = blocks.getNeighbour(uuid, 1);
    return Boolean(next && start === end && end === edit.getText().length) && run(async () => next && steps.joinWithNext(next));
  }

  function onEscape() {
    void edit.escape().then((hasEnded) => {
      const title = edit.isPage && editor.element.querySelector<HTMLElement>(`.${names.pageTitle} > [tabindex]`);
      if (hasEnded) focusWithoutScrolling(title || container);
    });
    return true;
  }

  function open(event: KeyboardEvent, rootOrBlock: 'parent' | 'block') {
    const root = blocks.rootEntry$.getValue();
    const target = rootOrBlock === 'block' ? edit.getEntry() : root && entries.find(entries.getParentUuids(root).at(-1));
    if (!target) return true;
    const [isForSidebar, { end: caret }] = [event.key.toLowerCase() === 'o' || event.code === 'KeyO', edit.getSelection()];
    editor.openListEntry(target, { shiftKey: isForSidebar });
    return isForSidebar || run(() => edits.resumeBelow(target, uuid, caret));
  }

  function onShortcut(event: KeyboardEvent) {
    const [key, { code, shiftKey }] = [event.key.toLowerCase(), event];
    // The browser undoes what was typed in this edit. Earlier changes are undone by the store.
    if (key === 'z' && !shiftKey) return !edit.isChanged() && run(() => steps.revert('undo'));
    if (key === 'z' || key === 'y') return !wasTypedIn && run(() => steps.revert('redo'));
    if (edit.isPage) return false;
    if (key === 'b') return wrapSelectedText(edit, '**');
    if (key === 'i') return wrapSelectedText(edit, '_');
    if (!shiftKey) return false;
    if (key === 'x') return wrapSelectedText(edit, '~~');
    if (key === ',' || code === 'Comma') return open(event, 'parent');
    return (key === '.' || key === 'o' || code === 'Period' || code === 'KeyO') && open(event, 'block');
  }

  /** The keyboard's way to the menu of the bullet, which is no tab stop because Tab indents the block. */
  function openActions() {
    const dot = container.querySelector(`[${names.uuid}="${uuid}"] .${names.dot}`);
    if (!dot) return true;
    // The menu returns the focus to the bullet when it closes, from where no key leads back to the text.
    dot.addEventListener('focus', () => focusWithoutScrolling(container), { once: true });
    openBlockMenu(editor, edit.getEntry(), dot);
    return true;
  }

  const blockRules: Record<string, Rule | undefined> = {
    Enter: (event) => (event.altKey ? openActions() : onEnter(event)),
    Tab: ({ shiftKey }) => run(() => steps.changeDepth(shiftKey ? -1 : 1)),
    ArrowDown: (event) => onArrow(event, 1),
    ArrowUp: (event) => onArrow(event, -1),
    Backspace: () => edit.getSelection().end === 0 && run(steps.joinWithPrevious),
    Delete: onDelete,
    Escape: onEscape,
  };
  const titleRules: Record<string, Rule | undefined> = {
    Enter: () => run(steps.continueBelowTitle),
    ArrowDown() {
      const [first] = blocks.visibleListEntries$.getValue();
      return Boolean(first && edit.getLinePosition().isOnLastLine && edits.startInlineEditForBlock(first.uuid, 0));
    },
    Escape: onEscape,
  };

  function handleKeydownEvent(event: KeyboardEvent) {
    // A dialog is about to open, which handles Escape itself.
    if (edit.isKeptOpen()) return;
    if (isSelectAllBlocks(event)) {
      // The page selects the blocks, and handles the next keys.
      setTimeout(() => container.focus({ preventScroll: true }));
      return;
    }
    if (menu?.isOpen() && keysOfMenu.has(event.key) && !isForInputMethod(event)) return;
    event.stopPropagation();
    if (isForInputMethod(event)) return;
    if (event.key === 'Escape' && menu?.isOpen()) {
      menu.close();
      return;
    }
    const rule = (edit.isPage ? titleRules : blockRules)[event.key] ?? (hasCommandKey(event) ? onShortcut : undefined);
    if ((!edit.isPage && autoCloseBrackets(edit, event)) || rule?.(event)) event.preventDefault();
  }

  edit.host.addEventListener('keydown', handleKeydownEvent, { capture: true, signal });
  jQuery(edit.input).on('input', () => {
    wasTypedIn = true;
  });

  /** Used by the buttons of the accessory bar on mobile devices. */
  return {
    changeDepth: (amount: 1 | -1) => run(() => steps.changeDepth(amount)),
    createSiblingRightAfter: () => run(steps.createSiblingRightAfter),
    goUpOrDown(direction: 'up' | 'down') {
      const target = blocks.getNeighbour(uuid, direction === 'up' ? -1 : 1);
      const { end: caret } = edit.getSelection();
      if (target) edits.startInlineEditForBlock(target.uuid, caret === edit.getText().length ? undefined : caret);
    },
    insertTextAtCaretPositionAndEnsureLeadingWhitespace(text: string) {
      edit.insert(/\S/.test(edit.getText()[edit.getSelection().start - 1] ?? '') ? ` ${text}` : text);
    },
  };
}
