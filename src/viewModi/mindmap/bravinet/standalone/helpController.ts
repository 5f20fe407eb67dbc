/*
 * Guides a new user through a first map with a chain of bubbles, and toggles a fixed set of help
 * bubbles on command. The tutorial moves on when the user does what a bubble asks: changing a
 * caption, creating a node, then moving one. Each of these steps registers its one-time listener
 * when its bubble appears and schedules the next bubble from there. A stored flag marks the
 * tutorial as done, and bubbles that are still waiting check it before they show.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import { type CommandRegistry, HelpCommand } from '../commands';
import { Event, type EventBus } from '../events';
import { LocalStorage } from '../localStorage';
import { Notification, type NotificationOptions } from './notification';
import { drawButton } from './widgets';

const DONE_KEY = 'bravinet.tutorial.done';
const ROOT = '.node-caption.root';

type Bubble = Partial<NotificationOptions> & { anchor: string };

const INSPECTOR_TEXT = 'These controls change how an idea looks. You can minimize the panel.';
const TOOLBAR_TEXT = 'Use the buttons or the keyboard. Point at a button to see its keys.';

/**
 * `satisfies` checks the entries as bubbles but keeps their keys, so a misspelt step name does not
 * compile.
 */
const tutorial = {
  root: { anchor: ROOT, title: 'This is where you start - your main idea', content: 'Double-click the idea to change its text.' },
  creator: { anchor: ROOT, padding: 20, title: 'Creating new ideas', content: 'Drag the circle away from the root to make a branch.' },
  branch: {
    anchor: '.node-container.root > .node-container',
    title: 'Your first branch',
    content: 'Drag the idea to move it, and double-click it to edit it.',
  },
  navigation: {
    anchor: '.float-panel:has(#navigator)',
    position: 'bottomRight',
    expires: 10_000,
    title: 'Navigation',
    content: 'Drag the background to move around. Hold Shift and turn the wheel to zoom.',
  },
  inspector: { anchor: '#inspector', position: 'leftBottom', padding: 20, title: "Don't like the colors?", content: INSPECTOR_TEXT },
  toolbar: { anchor: '#toolbar .buttons-left', position: 'bottomLeft', padding: 20, title: 'The tool bar', content: TOOLBAR_TEXT },
  saving: {
    anchor: '#toolbar .buttons-right',
    position: 'leftTop',
    title: 'Save your work',
    content: 'The button on the right opens a menu to save this map or start another.',
  },
} satisfies Record<string, Bubble>;

const help: Bubble[] = [
  {
    anchor: ROOT,
    position: 'bottomLeft',
    title: 'This is your main idea',
    content: 'Double-click an idea to edit it. Drag its circle to make a new one.',
  },
  {
    anchor: '#navigator',
    position: 'leftTop',
    padding: 20,
    title: 'This is the navigator',
    content: 'It shows the whole map. Drag the frame to move around.',
  },
  { anchor: '#inspector', position: 'leftTop', padding: 20, title: 'This is the inspector', content: INSPECTOR_TEXT },
  { anchor: '#toolbar .buttons-left', position: 'bottomLeft', title: 'This is your toolbar', content: TOOLBAR_TEXT },
];

/**
 * Options of the bubble come last and win, which is how the welcome bubble drops the close button
 * and gets a width of 550.
 */
const showBubble = ({ anchor, ...options }: Bubble) =>
  new Notification(anchor, { position: 'bottomMiddle', closeButton: true, maxWidth: 350, ...options });
/**
 * Compares with a string although finishTutorial passes a number, so it relies on LocalStorage
 * returning text.
 */
const isTutorialDone = () => LocalStorage.get(DONE_KEY) === '1';
const finishTutorial = () => LocalStorage.put(DONE_KEY, 1);

function runTutorial(eventBus: EventBus) {
  const shown: Notification[] = [];
  const close = (...bubbles: Notification[]) => {
    for (const bubble of bubbles) bubble.close();
  };
  function showAfter(delay: number, bubble: Bubble, then?: (notification: Notification) => void) {
    setTimeout(() => {
      // Checked when the timer fires, not when it is set, so skipping the tutorial also stops
      // bubbles already scheduled and those that listeners ask for later.
      if (isTutorialDone()) return;
      const notification = showBubble(bubble);
      shown.push(notification);
      then?.(notification);
    }, delay);
  }

  function explainBranch(branch: Notification) {
    showAfter(2000, tutorial.inspector);
    eventBus.once(Event.NODE_MOVED, () => {
      close(branch);
      // Navigation expires after 10 seconds, just as the saving bubble appears. The toolbar bubble
      // follows at 15 seconds.
      showAfter(0, tutorial.navigation);
      showAfter(10_000, tutorial.saving);
      showAfter(15_000, tutorial.toolbar);
      // Has to come after the last bubble, because showAfter drops bubbles once the flag is set. A
      // user who leaves before this point gets the tutorial again on the next visit.
      setTimeout(finishTutorial, 20_000);
    });
  }
  const explainCreator = (creator: Notification) =>
    eventBus.once(Event.NODE_CREATED, () => {
      // The first entry is the welcome bubble, since the other bubbles are scheduled from its
      // callback. It stays up until the first node is created.
      close(shown[0], creator);
      showAfter(900, tutorial.branch, explainBranch);
    });
  const explainRoot = (root: Notification) =>
    eventBus.once(Event.NODE_TEXT_CAPTION_CHANGED, () => {
      close(root);
      showAfter(900, tutorial.creator, explainCreator);
    });

  const skip = drawButton('', 'Skip the tutorial', () => {
    close(...shown);
    finishTutorial();
  });
  skip.classList.add('skip-tutorial');
  const content = drawElement('div', '', 'These bubbles walk you through your first map.', skip);
  const welcome = { anchor: '#toolbar', title: 'Welcome to bravinet', content, closeButton: false, maxWidth: 550 };
  // The root bubble is due 3 seconds after the document opens: 1 second for the welcome and 2 more
  // after it.
  showAfter(1000, welcome, () => showAfter(2000, tutorial.root, explainRoot));
}

/** Shows the tutorial on the first visit, and the bubbles of the help command. */
export class HelpController {
  private bubbles: Notification[] = [];

  constructor(eventBus: EventBus, commandRegistry: CommandRegistry) {
    commandRegistry.get(HelpCommand).setHandler(() => this.toggleHelp());
    if (isTutorialDone()) console.debug('skipping tutorial');
    else eventBus.once(Event.DOCUMENT_OPENED, () => runTutorial(eventBus));
  }

  private toggleHelp() {
    // Bubbles closed by hand, or whose anchor was missing, are not connected to the page and drop
    // out here. If none is left, the command shows a new set.
    const visible = this.bubbles.filter((bubble) => bubble.isVisible());
    for (const bubble of visible) bubble.close();
    // Emptying the list forgets bubbles that are still fading out, so calling the command again at
    // once opens new ones.
    this.bubbles = visible.length > 0 ? [] : help.map(showBubble);
  }
}
