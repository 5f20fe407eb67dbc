/*
 * Offers font and branch controls and applies them to the selected node. Two tables pair the
 * controls with functions that make an action for a node. The view hands such a function to
 * `controlUsed`, and the presenter calls it with the selected node and has the model execute the
 * result. In the other direction, selection and font events make the presenter copy the node's
 * font into the checkboxes.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import {
  type Action,
  type CompositeAction,
  DecreaseNodeFontSizeAction,
  IncreaseNodeFontSizeAction,
  SetBranchColorAction,
  SetChildrenBranchColorAction,
  SetFontColorAction,
  SetFontDecorationAction,
  SetFontStyleAction,
  SetFontWeightAction,
} from '../actions';
import { Event, type EventBus } from '../events';
import type { MindMapModel } from '../mindMapModel';
import type { Font, Node } from '../model';
import { withId } from '../page';
import { drawButton, drawButtonSet, drawCheckbox } from './widgets';

type MakeAction<Value> = (node: Node, value: Value) => Action | CompositeAction;

/**
 * Underline and strike through share one font field, so switching one on replaces the other, and
 * switching either off sets 'none'.
 */
const decorate = (decoration: Font['decoration']) => (node: Node, isOn: boolean) =>
  SetFontDecorationAction(node, isOn ? decoration : 'none');

const buttons: [id: string, label: string, makeAction: MakeAction<void>][] = [
  ['font-size-decrease', 'Smaller', DecreaseNodeFontSizeAction],
  ['font-size-increase', 'Larger', IncreaseNodeFontSizeAction],
  ['branch-color-children', 'Apply the branch color to all children', SetChildrenBranchColorAction],
];

const checkboxes: [id: string, label: string, makeAction: MakeAction<boolean>, isChecked: (font: Font) => boolean][] = [
  ['bold', 'Bold', SetFontWeightAction, ({ weight }) => weight === 'bold'],
  ['italic', 'Italic', SetFontStyleAction, ({ style }) => style === 'italic'],
  ['underline', 'Underline', decorate('underline'), ({ decoration }) => decoration === 'underline'],
  ['linethrough', 'Strike through', decorate('line-through'), ({ decoration }) => decoration === 'line-through'],
];

/** Shows font controls for the selected node. The colour pickers are empty elements that a page can fill. */
export class InspectorView {
  /**
   * Does nothing until a presenter replaces it. The controls look it up at the moment of use, so
   * it can be assigned after they are built.
   */
  controlUsed: (makeAction: MakeAction<void>) => void = () => {};

  private readonly buttons = buttons.map(([id, label, makeAction]) =>
    drawButton(`inspector-button-${id}`, label, () => this.controlUsed(makeAction)),
  );
  /**
   * Binds the new checked state into a function of the node alone, so that checkboxes and buttons
   * can use the same callback.
   */
  private readonly checkboxes = checkboxes.map(([id, label, makeAction, isChecked]) => ({
    ...drawCheckbox(`inspector-checkbox-font-${id}`, label, (isOn) => this.controlUsed((node) => makeAction(node, isOn))),
    isChecked,
  }));
  /**
   * Must stay below the two fields above, because field initializers run in order and this one
   * reads both.
   */
  private readonly content = withId(
    'inspector',
    drawElement(
      'div',
      '',
      drawButtonSet(...this.buttons),
      drawButtonSet(...this.checkboxes.map(({ element }) => element)),
      ...['branch', 'font'].map((kind) => withId(`inspector-${kind}-color-picker`, drawElement('span', ''))),
    ),
  );

  getContent() {
    return this.content;
  }
  setControlsEnabled(isEnabled: boolean) {
    for (const control of [...this.buttons, ...this.checkboxes.map(({ input }) => input)]) control.disabled = !isEnabled;
  }
  showFont(font: Font) {
    // Setting `checked` from code fires no change event, so showing a font does not execute an
    // action.
    for (const { input, isChecked } of this.checkboxes) input.checked = isChecked(font);
  }
}

export class InspectorPresenter {
  constructor(
    private readonly eventBus: EventBus,
    private readonly model: MindMapModel,
    view: InspectorView,
  ) {
    view.controlUsed = (makeAction) => this.execute(makeAction);
    // A document may have been opened before this presenter existed, so the first state comes from
    // the model and not from an event. The showSelected call at the end does the same for the
    // selection.
    view.setControlsEnabled(model.document !== null);
    eventBus.subscribe(Event.DOCUMENT_OPENED, () => view.setControlsEnabled(true));
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => view.setControlsEnabled(false));
    // Reads the model's selected node and ignores what the event carries, so a font change on
    // another node just shows the same state again.
    const showSelected = () => model.selectedNode && view.showFont(model.selectedNode.text.font);
    for (const name of [Event.NODE_SELECTED, Event.NODE_FONT_CHANGED]) eventBus.subscribe(name, showSelected);
    showSelected();
  }

  colorPicked(kind: 'branch' | 'font', color: string) {
    this.execute((node) => (kind === 'branch' ? SetBranchColorAction : SetFontColorAction)(node, color));
  }
  /**
   * Publishes an event without executing an action, unlike colorPicked. Without a selected node,
   * both do nothing.
   */
  colorPreviewed(kind: 'branch' | 'font', color: string) {
    const name = kind === 'branch' ? Event.NODE_BRANCH_COLOR_PREVIEW : Event.NODE_FONT_COLOR_PREVIEW;
    if (this.model.selectedNode) this.eventBus.publish(name, this.model.selectedNode, color);
  }

  private execute(makeAction: MakeAction<void>) {
    if (this.model.selectedNode) this.model.executeAction(makeAction(this.model.selectedNode));
  }
}
