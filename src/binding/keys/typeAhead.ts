import { wait } from '../../shared/utils/wait';
import { findTabStops, isControl, isForInputMethod, isTextField, isWaitingInput } from '../utils/focus';

/**
 * Delays keys while there is no correct target for them. Splitting a block needs several requests to the data SDK, and the field of a
 * dialog only exists shortly after the key that opens it. Text that is typed or pasted in the meantime is held back, and then
 * replayed in the focused element.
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
/** How far these keys move the caret together with Ctrl. */
const largerUnits: Record<string, string | undefined> = { character: 'word', lineboundary: 'documentboundary' };
const editingKeys = new Set(['Enter', 'Tab', 'Backspace', 'Delete', 'Escape', ...Object.keys(movements)]);
/** Shortcuts with Ctrl or Cmd. All others are handled by the browser, and pasting is delayed with its own event. */
const editingShortcuts = new Set('abiyzo.,<>');

/** On Windows, AltGr is reported as Ctrl with Alt. */
export const hasCommandKey = (event: KeyboardEvent) => (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
const isCharacter = ({ key }: KeyboardEvent) => [...key].length === 1;
/** Whether the key types a character into a text field. */
export const isTyped = (event: KeyboardEvent) => isCharacter(event) && !hasCommandKey(event) && !isForInputMethod(event);

function isForEditor(event: KeyboardEvent) {
  if (isForInputMethod(event)) return false;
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

/** Runs the command as if the user had typed, so that the browser can undo it. */
export const runEditCommand = (command: string, text?: string) => write(() => void document.execCommand(command, false, text));

function moveFocus(isBackward: boolean) {
  const focused = document.activeElement!;
  const ahead = isBackward ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const stops = findTabStops(document.body).filter((stop) => focused.compareDocumentPosition(stop) & ahead);
  stops.at(isBackward ? -1 : 0)?.focus();
}

/** Does what the browser would do for the key, because it ignores events that are created by scripts. */
function runDefaultAction(event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey } = event;
  const target = document.activeElement as HTMLElement;
  if (key === 'Tab') moveFocus(shiftKey);
  else if (!isTextField(target) && ['Enter', ' '].includes(key) && isControl(target) && !event.repeat) target.click();
  if (key === 'Tab' || !(isTextField(target) || isWaitingInput(target))) return false;
  const selection = document.getSelection();
  const byWord = ctrlKey || altKey;
  const movement = movements[key];
  if (movement) {
    const [direction, granularity] = movement;
    selection?.modify(shiftKey ? 'extend' : 'move', direction, (byWord && largerUnits[granularity]) || granularity);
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

/**
 * Only text fields, and what turns typed text into new items, receive delayed keys. Elsewhere, a key could change something by mistake, such
 * as the selected entries.
 */
const takesHeldKeys = (target: Element | null): target is HTMLElement =>
  isTextField(target) || Boolean(target?.closest('.tavrin-ui-dialog-window, .tavrin-outline__rows, [role="grid"], [role="tree"]'));

/** A `keypress` event has the code of its character instead, which can be that of an arrow key. */
const getKeyCode = ({ type, key, keyCode }: KeyboardEvent) => (type === 'keypress' && key !== ' ' ? 0 : keyCode);

function playKey(held: KeyboardEvent) {
  const { key, code, repeat, shiftKey, ctrlKey, altKey, metaKey } = held;
  const modifiers = { shiftKey, ctrlKey, altKey, metaKey, modifierAltGraph: held.getModifierState('AltGraph') };
  const event = { key, code, keyCode: getKeyCode(held), repeat, ...modifiers, bubbles: true, cancelable: true };
  const isText = isCharacter(held) && !hasCommandKey(held);
  for (const type of isText ? ['keydown', 'keypress'] : ['keydown']) {
    const target = document.activeElement;
    if (!takesHeldKeys(target) || !target.dispatchEvent(new KeyboardEvent(type, event))) return false;
  }
  const hasChangedText = runDefaultAction(held);
  // inputs handle Enter and Escape when the key is released, which has already happened
  if (!isText) document.activeElement?.dispatchEvent(new KeyboardEvent('keyup', event));
  return hasChangedText;
}

/** Browsers clear the clipboard data after the event. */
function copyClipboard(source: DataTransfer) {
  const copy = new DataTransfer();
  for (const type of source.types) if (type !== 'Files') copy.setData(type, source.getData(type));
  for (const file of source.files) copy.items.add(file);
  return copy;
}

/** The input method (IME) composition that has started during a step. It cannot be delayed, and it ends when the focus moves. */
let composition: Promise<void> | undefined;
/** Waits for that composition. Call this before a step changes the edited text or moves the focus. */
export const whenComposed = async () => composition;

/** Deletes the text right before the text cursor. Its first character may form a single symbol with the one before it. */
function deleteBeforeCaret(text: string) {
  const selection = document.getSelection();
  const { anchorNode = null, anchorOffset = 0 } = selection ?? {};
  if (anchorNode instanceof Text) selection!.setBaseAndExtent(anchorNode, anchorOffset - text.length, anchorNode, anchorOffset);
  // the text of an input is not part of the document
  else for (const _symbol of new Intl.Segmenter().segment(text)) selection?.modify('extend', 'backward', 'character');
  runEditCommand('delete');
}

function insert(text: string) {
  runEditCommand('insertText', text);
  return true;
}

function playPaste(clipboardData: DataTransfer | null) {
  const target = document.activeElement;
  const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true });
  // Firefox ignores the clipboard data in the constructor.
  Object.defineProperty(paste, 'clipboardData', { value: clipboardData });
  if (!takesHeldKeys(target) || !target.dispatchEvent(paste) || !isTextField(target)) return false;
  return insert(clipboardData?.getData('text/plain') ?? '');
}

/** A key or pasted text that is replayed later. */
export interface HeldKey {
  /** Returns true if it has only changed the text of the focused field. */
  (): boolean;
  /** The text that it types, or a backspace character. */
  typed?: string;
  /** Whether it may lead to the next editor. */
  goesOn?: boolean;
}

const keysAsText: Record<string, string | undefined> = { Enter: '\n', Tab: '\t', Backspace: '\b' };
const toText = (event: KeyboardEvent) => (hasCommandKey(event) ? '' : isCharacter(event) ? event.key : keysAsText[event.key]);
const typing = (text: string): HeldKey => Object.assign(() => insert(text), { typed: text });

/** Returns a function that replays the event later. */
export function record(event: KeyboardEvent | ClipboardEvent): HeldKey {
  if (event instanceof KeyboardEvent)
    return Object.assign(() => playKey(event), { typed: toText(event), goesOn: ['Enter', 'Tab'].includes(event.key) });
  const clipboardData = event.clipboardData && copyClipboard(event.clipboardData);
  return Object.assign(() => playPaste(clipboardData), { typed: clipboardData?.getData('text/plain') });
}

const queue: HeldKey[] = [];
let runningSteps = 0;
let isPlaying = false;
/** The number of keys at the start of the queue that were pressed before the step. */
let lateCount = 0;
/** The field that was changed by the last replayed key. The following keys are meant for the same field. */
let field: Element | null = null;
let hasLeftField = false;
const isHolding = () => runningSteps > 0 || (isPlaying && !hasLeftField);
/** Cancels waiting for the target of the current step. */
let escape: (() => void) | undefined;
let listening: AbortController | undefined;

function listen() {
  listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  function holdBack(event: Event, play: HeldKey) {
    if (!isHolding() || isWriting) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    queue.push(play);
  }
  window.addEventListener(
    'keydown',
    (event) => {
      if (!isForEditor(event)) return;
      // after Enter, it is meant for what is typed next
      const isEscape = event.key === 'Escape' && !isWriting && !queue.some(({ goesOn }) => goesOn);
      holdBack(event, record(event));
      if (isEscape) escape?.();
    },
    options,
  );
  // A click may move the focus out of the field, so replay earlier text first.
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
  // Handles text without key events, from an on-screen keyboard or dictation.
  window.addEventListener('beforeinput', (event) => event.inputType === 'insertText' && holdBack(event, typing(event.data ?? '')), options);
  window.addEventListener(
    'compositionstart',
    () => {
      if (runningSteps === 0) return;
      composition = new Promise((resolve) => {
        const finish = ({ data }: CompositionEvent) => {
          composition = undefined;
          // Insert it at the position of the text cursor after the step.
          if (data) deleteBeforeCaret(data);
          if (data) queue.push(typing(data));
          resolve();
        };
        window.addEventListener('compositionend', finish, { ...options, once: true });
      });
    },
    options,
  );
  window.addEventListener('paste', (event) => holdBack(event, record(event)), options);
}

/** Adds a key that was pressed before the step, but is only handled now. Returns false if no keys are being held back. */
export function holdLate(play: HeldKey) {
  if (runningSteps === 0) return false;
  queue.splice(lateCount++, 0, play);
  return true;
}

/** Returns the text that is being held back, and forgets it. For a step whose target will not appear, so that the text can be kept. */
export function takeHeldText(): string {
  let text = '';
  for (const { typed = '' } of queue.splice(0)) text = typed === '\b' ? [...text].slice(0, -1).join('') : text + typed;
  return text;
}

async function playQueue() {
  if (isPlaying) return;
  isPlaying = true;
  // a replayed key may start the next step
  while (runningSteps === 0 && queue.length > 0) {
    field = null;
    hasLeftField = false;
    // Enter may have ended the edit
    if (write(queue.shift()!) && isTextField(document.activeElement)) field = document.activeElement;
    // Wait for the effects of the key, including their timers, before the next one. For example, a dialog returns the focus with a timer
    // when it closes.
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
 * Runs an editing step, and delays all keys until it is complete. The store reports errors to the user. If the step resolves with
 * false, there is no target for the delayed keys, and they are dropped. With `onEscape`, Escape drops the keys before it and cancels the
 * step. The keys after it are delayed until the promise of `onEscape` resolves.
 */
export function holdKeysDuring(step: () => PromiseLike<unknown>, onEscape?: () => unknown): void {
  let giveUp: (() => void) | undefined;
  let cancelled: { end: unknown } | undefined;
  const escaped = new Promise<void>((resolve) => {
    if (!onEscape) return;
    giveUp = () => {
      queue.length = 0;
      lateCount = 0;
      cancelled = { end: onEscape() };
      resolve();
    };
    escape = giveUp;
  });
  async function run() {
    if (runningSteps === 0) lateCount = 0;
    runningSteps++;
    // the keys from now on are not for the field of the previous step
    [field, hasLeftField] = [null, false];
    if (!listening) listen();
    let hasPlace = true;
    try {
      hasPlace = (await Promise.race([step(), escaped])) !== false;
      if (cancelled) hasPlace = (await cancelled.end) !== false;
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
