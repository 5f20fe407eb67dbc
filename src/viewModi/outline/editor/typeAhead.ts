/**
 * A split or a join takes a few trips to the data SDK, and until it is done there is no right block for the next key. What is typed
 * or pasted meanwhile is held back, and played into the block that has the caret afterwards.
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
/** As typing would, with the browser's own undo. */
export function runEditCommand(command: string, text?: string) {
  isWriting = true;
  document.execCommand(command, false, text);
  isWriting = false;
}

/** The browser does nothing for an event that a script has made. */
function runDefaultAction(event: KeyboardEvent) {
  const { key, shiftKey, ctrlKey, altKey } = event;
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
}

function playKey(held: KeyboardEvent) {
  const { key, code, keyCode, shiftKey, ctrlKey, altKey, metaKey } = held;
  const modifiers = { shiftKey, ctrlKey, altKey, metaKey, modifierAltGraph: held.getModifierState('AltGraph') };
  const event = new KeyboardEvent('keydown', { key, code, keyCode, ...modifiers, bubbles: true, cancelable: true });
  const target = document.activeElement as HTMLElement | null;
  if (target?.isContentEditable && target.dispatchEvent(event)) runDefaultAction(event);
}

/** The browser empties the clipboard data of an event once it is over. */
function copyClipboard(source: DataTransfer) {
  const copy = new DataTransfer();
  for (const type of source.types) if (type !== 'Files') copy.setData(type, source.getData(type));
  for (const file of source.files) copy.items.add(file);
  return copy;
}

/** What an input method has begun to compose during a step. It cannot be held back, and it ends when the focus moves. */
let composition: Promise<void> | undefined;
/** For a step that is about to change the edited text or to move the focus. */
export const whenComposed = async () => composition;

const queue: (() => void)[] = [];
let runningSteps = 0;
let listening: AbortController | undefined;

function listen() {
  listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  function holdBack(event: Event, play: () => void) {
    if (runningSteps === 0 || isWriting) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    queue.push(play);
  }
  window.addEventListener('keydown', (event) => isForEditor(event) && holdBack(event, () => playKey(event)), options);
  // Text that comes without a key: from an on-screen keyboard, or from dictation.
  window.addEventListener(
    'beforeinput',
    (event) => event.inputType === 'insertText' && holdBack(event, () => runEditCommand('insertText', event.data ?? '')),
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
          if (data) queue.push(() => runEditCommand('insertText', data));
          resolve();
        };
        window.addEventListener('compositionend', finish, { ...options, once: true });
      });
    },
    options,
  );
  window.addEventListener(
    'paste',
    (event) => {
      const clipboardData = event.clipboardData && copyClipboard(event.clipboardData);
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      holdBack(event, () => document.activeElement?.dispatchEvent(paste));
    },
    options,
  );
}

/** Runs one step of editing, and holds the keyboard back until it has settled. The store tells the user of a failure. */
export function holdKeysDuring(step: () => PromiseLike<unknown>): void {
  async function run() {
    runningSteps++;
    if (!listening) listen();
    try {
      await step();
    } catch (error) {
      console.warn('A step in the outline has failed.', error);
    }
    await composition;
    runningSteps--;
    // A key that is played may start the next step.
    while (runningSteps === 0 && queue.length > 0) queue.shift()?.();
    if (runningSteps > 0) return;
    listening?.abort();
    listening = undefined;
  }
  void run();
}
