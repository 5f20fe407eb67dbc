import { wait } from '../../shared/utils/wait';
import { findTabStops, isControl, isTextField } from './focus';

/**
 * A split of a block takes a few trips to the data SDK, and the field of a dialog is there a moment after the key that opens it.
 * Until then there is no right place for the next key. What is typed or pasted meanwhile is held back, and played afterwards into
 * what has the focus.
 */

type Movement = [direction: 'left' | 'right' | 'backward' | 'forward', granularity: string];
const movements: Record<string, Movement | undefined> = {
  ArrowLeft: ['left', 'character'],
  ArrowRight: ['right', 'character'],
  ArrowUp: ['backward', 'line'],
  ArrowDown: ['forward', 'line'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
};
const editingKeys = new Set(['Enter', 'Tab', 'Backspace', 'Delete', 'Escape', ...Object.keys(movements)]);
/** With Ctrl or Cmd. The others belong to the browser, and a paste is held when its own event comes. */
const editingShortcuts = new Set('abiyzo.,<>');

/** AltGr reports itself as Ctrl with Alt on Windows. */
export const hasCommandKey = (event: KeyboardEvent) => (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
const isCharacter = ({ key }: KeyboardEvent) => [...key].length === 1;

function isForEditor(event: KeyboardEvent) {
  if (event.isComposing) return false;
  if (!hasCommandKey(event) || !isCharacter(event)) return isCharacter(event) || editingKeys.has(event.key);
  const key = event.key.toLowerCase();
  return editingShortcuts.has(key) || (key === 'x' && event.shiftKey);
}

let isWriting = false;
function write<Result>(action: () => Result) {
  const wasWriting = isWriting;
  isWriting = true;
  const result = action();
  isWriting = wasWriting;
  return result;
}

/** As typing would, with the browser's own undo. */
export const runEditCommand = (command: string, text?: string) => write(() => void document.execCommand(command, false, text));

function moveFocus(isBackward: boolean) {
  const focused = document.activeElement!;
  const ahead = isBackward ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const stops = findTabStops(document.body).filter((stop) => focused.compareDocumentPosition(stop) & ahead);
  stops.at(isBackward ? -1 : 0)?.focus();
}

/** The browser does nothing for an event that a script has made. */
function runDefaultAction(event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey } = event;
  const target = document.activeElement as HTMLElement;
  if (key === 'Tab') moveFocus(shiftKey);
  else if (!isTextField(target) && ['Enter', ' '].includes(key) && isControl(target) && !event.repeat) target.click();
  if (key === 'Tab' || !isTextField(target)) return false;
  const selection = document.getSelection();
  const byWord = ctrlKey || altKey;
  const movement = movements[key];
  if (movement) {
    const [direction, granularity] = movement;
    selection?.modify(shiftKey ? 'extend' : 'move', direction, byWord && granularity === 'character' ? 'word' : granularity);
  } else if (key === 'Backspace' || key === 'Delete') {
    if (byWord && selection?.isCollapsed) selection.modify('extend', key === 'Delete' ? 'forward' : 'backward', 'word');
    runEditCommand(key === 'Delete' ? 'forwardDelete' : 'delete');
  } else if (hasCommandKey(event)) {
    const command = { a: 'selectAll', z: shiftKey ? 'redo' : 'undo', y: 'redo' }[key.toLowerCase()];
    if (command) runEditCommand(command);
  } else if (isCharacter(event)) runEditCommand('insertText', key);
  else if (key === 'Enter' && target.matches('textarea')) runEditCommand('insertText', '\n');
  else if (key === 'Enter' && target.isContentEditable) runEditCommand('insertParagraph');
  else return false;
  return true;
}

/** Elsewhere a key could hit something that the user did not mean, such as the selected entries. */
const takesHeldKeys = (target: Element | null): target is HTMLElement =>
  isTextField(target) || Boolean(target?.closest('.tavrin-ui-dialog-window, [role="grid"]'));

function playKey(held: KeyboardEvent) {
  const { key, code, keyCode, repeat, shiftKey, ctrlKey, altKey, metaKey } = held;
  const modifiers = { shiftKey, ctrlKey, altKey, metaKey, modifierAltGraph: held.getModifierState('AltGraph') };
  const event = { key, code, keyCode, repeat, ...modifiers, bubbles: true, cancelable: true };
  const isTyped = isCharacter(held) && !hasCommandKey(held);
  for (const type of isTyped ? ['keydown', 'keypress'] : ['keydown']) {
    const target = document.activeElement;
    if (!takesHeldKeys(target) || !target.dispatchEvent(new KeyboardEvent(type, event))) return false;
  }
  return runDefaultAction(held);
}

/** The browser empties the clipboard data of an event once it is over. */
function copyClipboard(source: DataTransfer) {
  const copy = new DataTransfer();
  for (const type of source.types) if (type !== 'Files') copy.setData(type, source.getData(type));
  for (const file of source.files) copy.items.add(file);
  return copy;
}

/** The input method (IME) composition that began during a step. It cannot be held back, and it ends when the focus moves. */
let composition: Promise<void> | undefined;
/** Waits for that composition. Call it before a step changes the edited text or moves the focus. */
export const whenComposed = async () => composition;

function insert(text: string) {
  runEditCommand('insertText', text);
  return true;
}

function playPaste(clipboardData: DataTransfer | null) {
  const target = document.activeElement;
  const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true });
  // Firefox ignores the clipboard data that the constructor is given.
  Object.defineProperty(paste, 'clipboardData', { value: clipboardData });
  if (!takesHeldKeys(target) || !target.dispatchEvent(paste) || !isTextField(target)) return false;
  return insert(clipboardData?.getData('text/plain') ?? '');
}

/** Returns true if it has only edited the text of the focused field. */
type Play = () => boolean;
/** Returns a function that repeats the event later. */
export function record(event: KeyboardEvent | ClipboardEvent): Play {
  if (event instanceof KeyboardEvent) return () => playKey(event);
  const clipboardData = event.clipboardData && copyClipboard(event.clipboardData);
  return () => playPaste(clipboardData);
}

const queue: Play[] = [];
let runningSteps = 0;
let isPlaying = false;
/** Number of keys at the start of the queue that were pressed before the step. */
let lateCount = 0;
/** The field that the last played key has edited. What follows is meant for it as well. */
let field: Element | null = null;
let hasLeftField = false;
const isHolding = () => runningSteps > 0 || (isPlaying && !hasLeftField);
/** Gives up the place that the running step waits for. */
let escape: (() => void) | undefined;
let listening: AbortController | undefined;

function listen() {
  listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  function holdBack(event: Event, play: Play) {
    if (!isHolding() || isWriting) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    queue.push(play);
  }
  window.addEventListener(
    'keydown',
    (event) => {
      if (!isForEditor(event)) return;
      const isEscape = event.key === 'Escape' && !isWriting && escape !== undefined;
      holdBack(event, record(event));
      if (isEscape) escape?.();
    },
    options,
  );
  // A click may take the focus from the field: what was typed before it comes first.
  window.addEventListener(
    'pointerdown',
    () => {
      if (runningSteps > 0 || !isPlaying) return;
      let isInField = field !== null && field === document.activeElement;
      while (isInField && runningSteps === 0 && queue.length > 0) isInField = write(queue.shift()!);
      if (runningSteps === 0) queue.length = 0;
    },
    options,
  );
  window.addEventListener(
    'focusin',
    ({ target }) => {
      if (runningSteps > 0 || isWriting || !field?.isConnected || target === field) return;
      hasLeftField = true;
      queue.length = 0;
    },
    options,
  );
  // Text that comes without a key: from an on-screen keyboard, or from dictation.
  window.addEventListener(
    'beforeinput',
    (event) => event.inputType === 'insertText' && holdBack(event, () => insert(event.data ?? '')),
    options,
  );
  window.addEventListener(
    'compositionstart',
    () => {
      if (runningSteps === 0) return;
      composition = new Promise((resolve) => {
        const finish = ({ data }: CompositionEvent) => {
          composition = undefined;
          // It belongs where the caret is after the step.
          for (const _character of data) document.getSelection()?.modify('extend', 'backward', 'character');
          if (data) runEditCommand('delete');
          if (data) queue.push(() => insert(data));
          resolve();
        };
        window.addEventListener('compositionend', finish, { ...options, once: true });
      });
    },
    options,
  );
  window.addEventListener('paste', (event) => holdBack(event, record(event)), options);
}

/** For a key that came before the step, but whose turn comes only now. False if nothing is held back. */
export function holdLate(play: Play) {
  if (runningSteps === 0) return false;
  queue.splice(lateCount++, 0, play);
  return true;
}

async function playQueue() {
  if (isPlaying) return;
  isPlaying = true;
  // A key that is played may start the next step.
  while (runningSteps === 0 && queue.length > 0) {
    field = null;
    hasLeftField = false;
    if (write(queue.shift()!)) field = document.activeElement;
    // Its consequences come before the next key, and so do the timers that they start: a dialog that closes gives the keys back in one.
    await wait();
    await wait();
  }
  isPlaying = false;
  field = null;
  if (runningSteps > 0) return;
  listening?.abort();
  listening = undefined;
}

/**
 * Runs one step of editing, and holds the keyboard back until it has settled. The store tells the user of a failure. False means that
 * the place for the held keys has not come: they are dropped. With `onEscape`, Escape does not wait for the step: it ends the holding.
 */
export function holdKeysDuring(step: () => PromiseLike<unknown>, onEscape?: () => void): void {
  let giveUp: (() => void) | undefined;
  const escaped = new Promise<false>((resolve) => {
    if (!onEscape) return;
    giveUp = () => {
      resolve(false);
      onEscape();
    };
    escape = giveUp;
  });
  async function run() {
    if (runningSteps === 0) lateCount = 0;
    runningSteps++;
    if (!listening) listen();
    let hasPlace = true;
    try {
      hasPlace = (await Promise.race([step(), escaped])) !== false;
    } catch (error) {
      console.warn('A step of editing has failed.', error);
    }
    if (escape === giveUp) escape = undefined;
    await composition;
    if (!hasPlace) queue.length = 0;
    runningSteps--;
    await playQueue();
  }
  void run();
}
