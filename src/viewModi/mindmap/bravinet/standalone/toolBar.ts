/*
 * Fills the page's toolbar with buttons for commands, plus a drop-down menu. Command classes are
 * listed in tables, the registry supplies their instances, and each instance becomes a button that
 * executes it and follows its enabled state. The order of the tables and of the calls in the
 * presenter sets the order on the page.
 */
import { drawElement, drawIcon } from '../../../../binding/utils/drawElement';
import * as commands from '../commands';
import { drawButton, drawButtonSet } from './widgets';

/** Makes the button of a command. It is disabled while the command is. */
export function ToolBarButton(command: commands.Command) {
  const { id, label, icon, description, shortcut } = command;
  const button = drawButton(`button-${id}`, label ?? '', () => command.execute(), icon);
  // Shortcuts "ctrl+z" and "meta+z" with the description "Undo" give "Undo [CTRL+Z, META+Z]".
  button.title = shortcut.length > 0 ? `${description} [${shortcut.join(', ').toUpperCase()}]` : description;
  // The event reports later changes, so the current state has to be read once here.
  button.disabled = !command.enabled;
  command.subscribe(commands.Command.Event.ENABLED_CHANGED, (isEnabled) => (button.disabled = !isEnabled));
  return button;
}

/** A menu that is open while the pointer is over it. */
export class ToolBarMenu {
  readonly element: HTMLElement;
  private readonly menu = drawElement('div', 'menu');

  constructor(label: string, icon: string) {
    const setOpen = (isOpen: boolean) => (this.menu.hidden = !isOpen);
    // A click opens the menu as well, for input without a hovering pointer. The toggle lies
    // outside the menu element, so the listener that closes on click does not undo this.
    const toggle = drawButton('', label, () => setOpen(true), icon);
    toggle.append(drawIcon('ui-icon-triangle-1-s'));
    this.element = drawElement('span', 'menu-wrapper', toggle, this.menu);
    this.element.addEventListener('mouseenter', () => setOpen(true));
    this.element.addEventListener('mouseleave', () => setOpen(false));
    this.menu.addEventListener('click', () => setOpen(false));
    setOpen(false);
  }

  add(buttons: HTMLElement | HTMLElement[]) {
    this.menu.append(...[buttons].flat());
    // Goes over earlier items too, because the one that was last must lose its rounded bottom.
    // Replacing the class does nothing on items that were already converted.
    for (const item of this.menu.children) {
      item.classList.replace('ui-corner-all', 'menu-item');
      item.classList.toggle('ui-corner-bottom', item === this.menu.lastElementChild);
    }
  }
}

type Side = 'left' | 'right';

export class ToolBarView {
  addButton(button: HTMLElement, side: Side) {
    // Looks up the toolbar at each call. If the page has none, the button is left out without an
    // error.
    document.querySelector(`#toolbar .buttons-${side}`)?.append(button);
  }
  addButtonGroup(buttons: HTMLElement[], side: Side) {
    this.addButton(drawButtonSet(...buttons), side);
  }
  addMenu(menu: ToolBarMenu) {
    this.addButton(menu.element, 'right');
  }
}

const groups = [
  [commands.CreateNodeCommand, commands.DeleteNodeCommand],
  [commands.UndoCommand, commands.RedoCommand],
  [commands.CopyNodeCommand, commands.CutNodeCommand, commands.PasteNodeCommand],
];
const menuItems = [
  commands.NewDocumentCommand,
  commands.OpenDocumentCommand,
  commands.SaveDocumentCommand,
  commands.ExportCommand,
  commands.PrintCommand,
  commands.CloseDocumentCommand,
];

export function ToolBarPresenter(commandRegistry: commands.CommandRegistry, view: ToolBarView) {
  // Makes a new button per call, while the command comes from the shared registry.
  const toButton = (Class: commands.CommandClass) => ToolBarButton(commandRegistry.get(Class));
  for (const group of groups) view.addButtonGroup(group.map(toButton), 'left');
  const menu = new ToolBarMenu('Mind map', 'ui-icon-document');
  menu.add(menuItems.map(toButton));
  view.addMenu(menu);
  view.addButton(toButton(commands.HelpCommand), 'right');
}
