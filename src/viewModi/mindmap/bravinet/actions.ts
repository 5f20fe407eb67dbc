/** All changes of a map are actions. An action stores the data for its undo when it is created, not when it is executed. */
import { config } from './config';
import { type BusEvent, Event } from './events';
import { type Coordinates, type Document, type Font, type MindMap, Node, Point } from './model';
import { findOffsetForChild, randomColor } from './placement';

const FONT_SIZE_STEP = 4;

/**
 * `undo` does not change anything itself. It returns a new action, which has to be executed.
 */
export interface Action {
  /** Returning false rejects the change: nothing is published, recorded or saved. */
  execute(): Node | false | void;
  event?: BusEvent;
  undo?(): Action;
  redo?(): Action;
}

/**
 * Copies just two members, so `redo` is dropped together with `undo`.
 */
export const noUndo = ({ execute, event }: Action): Action => ({ execute, event });
export const noEvent = (action: Action): Action => ({ ...action, event: undefined });

/** Executes its actions one by one, and undoes them one by one. */
export class CompositeAction {
  constructor(readonly actions: Action[] = []) {}

  addAction(action: Action) {
    this.actions.push(action);
  }
  forEachAction(visit: (action: Action) => void) {
    for (const action of this.actions) visit(action);
  }
}

/** Stores the offsets and colours of a branch, which a drag changes without an action. Returns a function that restores them. */
export function captureBranch(node: Node) {
  // The offsets are cloned here and again when restoring, so that later changes to a node's point
  // cannot alter the captured values.
  const captured = node.getBranch().map((member) => ({ member, offset: member.offset.clone(), color: member.branchColor }));
  return () => {
    for (const { member, offset, color } of captured) Object.assign(member, { offset: offset.clone(), branchColor: color });
  };
}

/** `descendantOffsets` is needed for a branch that changes sides. */
export function MoveNodeAction(node: Node, offset: Coordinates, descendantOffsets = new Map<Node, Point>()): Action {
  const former = node.offset.clone();
  // Covers just the descendants that are about to be moved; the others keep their offsets.
  const formerOfDescendants = new Map([...descendantOffsets.keys()].map((descendant) => [descendant, descendant.offset.clone()]));
  return {
    execute() {
      node.offset = Point.fromObject(offset);
      // If a node goes from x 120 to -80, a child at (50, 10) can be passed as (-50, 10) to stay
      // on the outer side. Undo puts back 120 and 50.
      for (const [descendant, point] of descendantOffsets) descendant.offset = point.clone();
    },
    event: [Event.NODE_MOVED, node],
    // The reverse action is built while the node is still at its new place, so it captures that
    // place, and its own undo leads there again.
    undo: () => MoveNodeAction(node, former, formerOfDescendants),
  };
}

export function DeleteNodeAction(node: Node, mindmap: MindMap): Action {
  const { parent } = node;
  // A node without a parent, such as the root, cannot be deleted.
  if (!parent) return { execute: () => false };
  // Must run before the branch is changed, because undo returns to exactly this state.
  const restoreBranch = captureBranch(node);
  return {
    // If the branch was removed meanwhile, its descendants are no longer on the map.
    execute: () => mindmap.nodes.get(node.id) === node && mindmap.removeNode(node),
    event: [Event.NODE_DELETED, node, parent],
    undo() {
      // Dropping the node on another one has changed the colours of the branch and mirrored it.
      restoreBranch();
      return CreateNodeAction(node, parent, mindmap);
    },
  };
}

/**
 * The node is registered in the map and attached to its parent before `onNodeCreated` is called,
 * so the callback finds it in place.
 */
export const CreateNodeAction = (node: Node, parent: Node, mindmap: MindMap): Action => ({
  execute() {
    mindmap.addNode(node);
    parent.addChild(node);
    config.onNodeCreated(node);
    return node;
  },
  event: [Event.NODE_CREATED, node],
  // Built only on undo, because `DeleteNodeAction` reads the parent at once. For a new node that
  // is not attached yet, it would reject the deletion.
  undo: () => DeleteNodeAction(node, mindmap),
});

export function CreateAutoPositionedNodeAction(parent: Node, mindmap: MindMap): Action {
  const node = new Node();
  // Each child of the root starts a branch with a colour of its own, which deeper nodes inherit.
  node.branchColor = parent.isRoot() ? randomColor() : parent.branchColor;
  // Computed before the node is attached, so it does not count as one of its own siblings.
  node.offset = findOffsetForChild(parent);
  node.shouldEditCaption = true;
  return CreateNodeAction(node, parent, mindmap);
}

/**
 * Has no `undo`, so folding cannot be reversed through the action itself.
 */
const setFolding = (node: Node, isFolded: boolean): Action => ({
  execute() {
    node.foldChildren = isFolded;
  },
  event: isFolded ? [Event.NODE_CLOSED, node] : [Event.NODE_OPENED, node],
});
export const OpenNodeAction = (node: Node) => setFolding(node, false);
export const CloseNodeAction = (node: Node) => setFolding(node, true);
/**
 * The direction is fixed when the action is created. Executing the same action twice does not fold
 * and unfold.
 */
export const ToggleNodeFoldAction = (node: Node) => setFolding(node, !node.foldChildren);

export function ChangeNodeCaptionAction(node: Node, caption: string): Action {
  const former = node.getCaption();
  return {
    // An unchanged caption gives false, so confirming an edit without changes leaves no step to
    // undo.
    execute: () => caption !== former && node.setCaption(caption),
    event: [Event.NODE_TEXT_CAPTION_CHANGED, node],
    undo: () => ChangeNodeCaptionAction(node, former),
  };
}

/**
 * `former` defaults to the value at creation. Undo swaps the two values, so undoing the undo sets
 * `value` again.
 */
function changeFont<Key extends keyof Font>(node: Node, key: Key, value: Font[Key], former = node.text.font[key]): Action {
  return {
    execute() {
      node.text.font[key] = value;
    },
    event: [Event.NODE_FONT_CHANGED, node],
    undo: () => changeFont(node, key, former, value),
  };
}
export const SetFontWeightAction = (node: Node, isBold: boolean) =>
  changeFont(node, 'weight', isBold ? 'bold' : 'normal', isBold ? 'normal' : 'bold');
export const SetFontStyleAction = (node: Node, isItalic: boolean) =>
  changeFont(node, 'style', isItalic ? 'italic' : 'normal', isItalic ? 'normal' : 'italic');
export const SetFontDecorationAction = (node: Node, decoration: Font['decoration']) => changeFont(node, 'decoration', decoration);
export const SetFontColorAction = (node: Node, color: string) => changeFont(node, 'color', color);

/** Rejects a size that cannot be drawn. */
export const ChangeNodeFontSizeAction = (node: Node, step: number): Action => ({
  execute() {
    // With steps of 4, a size of 15 shrinks to 11, 7 and 3. The next step would give -1 and is
    // rejected.
    if (node.text.font.size + step <= 0) return false;
    node.text.font.size += step;
    return undefined;
  },
  event: [Event.NODE_FONT_CHANGED, node],
  // Undo is relative: it applies the opposite step to whatever size the node has then.
  undo: () => ChangeNodeFontSizeAction(node, -step),
});
export const DecreaseNodeFontSizeAction = (node: Node) => ChangeNodeFontSizeAction(node, -FONT_SIZE_STEP);
export const IncreaseNodeFontSizeAction = (node: Node) => ChangeNodeFontSizeAction(node, FONT_SIZE_STEP);

export function SetBranchColorAction(node: Node, color: string): Action {
  const former = node.branchColor;
  return {
    execute() {
      // Compares with the colour at execution, whereas undo returns to the colour at creation.
      if (color === node.branchColor) return false;
      node.branchColor = color;
      return undefined;
    },
    event: [Event.NODE_BRANCH_COLOR_CHANGED, node],
    undo: () => SetBranchColorAction(node, former),
  };
}

export function SetChildrenBranchColorAction(node: Node) {
  const composite = new CompositeAction();
  // Each descendant gets its own action with its own former colour, so undo can restore a branch
  // of mixed colours. Those that already have the colour reject theirs.
  node.forEachDescendant((descendant) => composite.addAction(SetBranchColorAction(descendant, node.branchColor)));
  return composite;
}

export function SetDocumentDimensions(document: Document, dimensions: Coordinates): Action {
  // Read before `execute` replaces the dimensions, as undo needs the old ones.
  const former = document.getDimensions();
  return {
    execute: () => document.setDimensions(dimensions),
    event: [Event.DOCUMENT_DIMENSIONS_CHANGED, document],
    undo: () => SetDocumentDimensions(document, former),
  };
}
