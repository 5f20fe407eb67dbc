/** The tree of a map, and the JSON format in which it is stored. The server reads the same format to migrate a map. */
import { v4 as createUuid } from 'uuid';

export interface Coordinates {
  x: number;
  y: number;
}

export interface Font {
  style: 'normal' | 'italic';
  weight: 'normal' | 'bold';
  decoration: 'none' | 'underline' | 'line-through';
  size: number;
  color: string;
}

export interface NodeText {
  caption: string;
  font: Font;
}

export interface NodeRecord {
  id: string;
  /** For other readers of the format. This library takes the tree from the nesting alone. */
  parentId: string | null;
  text: NodeText;
  offset: Coordinates;
  foldChildren: boolean;
  branchColor: string;
  children: NodeRecord[];
}

export interface DocumentRecord {
  id: string;
  title: string;
  mindmap: { root: NodeRecord };
  dates: { created: number; modified?: number };
  dimensions: Coordinates;
  autosave: boolean;
}

const defaultFont: Font = { style: 'normal', weight: 'normal', decoration: 'none', size: 15, color: '#000000' };
const toNumber = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

function required<Value>(value: Value, name: string): Value {
  if (typeof value !== 'object' || value === null) throw new Error(`The mind map document has no "${name}".`);
  return value;
}

/** In map units, which are pixels at zoom factor 1. */
export class Point {
  x: number;
  y: number;

  constructor(x?: unknown, y?: unknown) {
    this.x = toNumber(x);
    this.y = toNumber(y);
  }
  static fromObject({ x, y }: Partial<Coordinates>) {
    return new Point(x, y);
  }
  clone() {
    return new Point(this.x, this.y);
  }
  add({ x, y }: Coordinates) {
    this.x += x;
    this.y += y;
  }
  toString() {
    return `{x: ${this.x} y: ${this.y}}`;
  }
}

/** Nodes by id, in insertion order. */
export class NodeMap {
  readonly nodes = new Map<string, Node>();

  get count() {
    return this.nodes.size;
  }
  get(id: string) {
    return this.nodes.get(id);
  }
  add(node: Node) {
    if (this.nodes.has(node.id)) return false;
    this.nodes.set(node.id, node);
    return true;
  }
  remove(node: Node) {
    return this.nodes.delete(node.id);
  }
  size() {
    return this.count;
  }
  values() {
    return [...this.nodes.values()];
  }
  each(visit: (node: Node) => void) {
    for (const node of this.values()) visit(node);
  }
}

export class Node {
  id = createUuid();
  parent: Node | null = null;
  readonly children = new NodeMap();
  text: NodeText = { caption: 'New Idea', font: { ...defaultFont } };
  /** Relative to the parent's position. */
  offset = new Point();
  foldChildren = false;
  branchColor = '#000000';

  // The following properties are not stored.
  /** True for a node that the user has just created. When it is first drawn, it is selected and its caption is edited. */
  shouldEditCaption?: boolean;
  /** During a drag: true if dropping the node now would attach it to another node. */
  isNodeUnderneath?: boolean;
  /** The node's own colour while it shows that of the node underneath. */
  _originalBranchColor?: string;

  static fromObject(record: NodeRecord): Node {
    const node = new Node();
    node.id = String(record.id ?? node.id);
    // Keep unknown properties of the text when the document is saved again.
    node.text = { ...node.text, ...record.text, font: { ...defaultFont, ...record.text?.font } };
    node.offset = Point.fromObject(required(record.offset, 'offset'));
    node.foldChildren = Boolean(record.foldChildren);
    node.branchColor = typeof record.branchColor === 'string' ? record.branchColor : node.branchColor;
    for (const child of required(record.children, 'children')) node.addChild(Node.fromObject(child));
    return node;
  }
  toJSON(): NodeRecord {
    const { id, parent, text, offset, foldChildren, branchColor } = this;
    const children = this.getChildren().map((child) => child.toJSON());
    return { id, parentId: parent?.id ?? null, text, offset: { x: offset.x, y: offset.y }, foldChildren, branchColor, children };
  }
  serialize() {
    return JSON.stringify(this);
  }

  /** Makes a deep copy without a parent. Keeps the ids unless `makeId` returns new ones. */
  clone(makeId?: () => string): Node {
    const { style, weight, decoration, size, color } = this.text.font;
    const copy = new Node();
    copy.id = makeId?.() ?? this.id;
    copy.text = { caption: this.text.caption, font: { style, weight, decoration, size, color } };
    copy.offset = this.offset.clone();
    copy.foldChildren = this.foldChildren;
    copy.branchColor = this.branchColor;
    for (const child of this.getChildren()) copy.addChild(child.clone(makeId));
    return copy;
  }

  addChild(node: Node) {
    node.parent = this;
    this.children.add(node);
  }
  removeChild(node: Node) {
    node.parent = null;
    this.children.remove(node);
  }
  isRoot() {
    return this.parent === null;
  }
  isLeaf() {
    return this.children.count === 0;
  }
  /** Returns whether `other` is below this node. */
  isDescendant(other: Node): boolean {
    return other.parent !== null && (other.parent === this || this.isDescendant(other.parent));
  }
  getParent() {
    return this.parent;
  }
  getRoot(): Node {
    return this.parent?.getRoot() ?? this;
  }
  getDepth(): number {
    return this.parent ? this.parent.getDepth() + 1 : 0;
  }
  getPosition(): Point {
    const position = this.parent?.getPosition() ?? new Point();
    position.add(this.offset);
    return position;
  }
  /** If recursive, each child comes after its own descendants. */
  getChildren(isRecursive = false): Node[] {
    const children = this.children.values();
    return isRecursive ? children.flatMap((child) => [...child.getChildren(true), child]) : children;
  }
  /** Returns the node and all its descendants, parents first. */
  getBranch(): Node[] {
    const branch: Node[] = [this];
    this.forEachDescendant((node) => branch.push(node));
    return branch;
  }
  forEachChild(visit: (node: Node) => void) {
    this.children.each(visit);
  }
  forEachDescendant(visit: (node: Node) => void) {
    this.forEachChild((child) => {
      visit(child);
      child.forEachDescendant(visit);
    });
  }
  getCaption() {
    return this.text.caption;
  }
  setCaption(caption: string) {
    this.text.caption = caption;
  }
}

function makeRoot() {
  const root = new Node();
  root.text = { caption: '', font: { ...defaultFont, size: 20, weight: 'bold' } };
  return root;
}

export class MindMap {
  /** Contains exactly the nodes that can be reached from the root. */
  readonly nodes = new NodeMap();

  constructor(readonly root = makeRoot()) {
    this.addNode(root);
  }
  static fromObject(record: DocumentRecord['mindmap']) {
    return new MindMap(Node.fromObject(required(record.root, 'root')));
  }
  static fromJSON(text: string) {
    return MindMap.fromObject(JSON.parse(text));
  }
  toJSON() {
    return { root: this.root.toJSON() };
  }
  getRoot() {
    return this.root;
  }
  addNode(node: Node) {
    for (const member of node.getBranch()) this.nodes.add(member);
  }
  /** The node keeps its children, so that the branch can be added again. */
  removeNode(node: Node) {
    node.parent?.removeChild(node);
    for (const member of node.getBranch()) this.nodes.remove(member);
  }
}

export class Document {
  id = createUuid();
  title = 'New Document';
  mindmap = new MindMap();
  dates: { created: Date; modified: Date | null } = { created: new Date(), modified: null };
  /** The size of the drawing area, with the root in its middle. */
  dimensions = new Point(4000, 2000);
  autosave = false;

  /** Throws if the text is not a complete document. */
  static fromJSON(text: string) {
    return Document.fromObject(JSON.parse(text));
  }
  static fromObject(record: DocumentRecord) {
    const { created, modified } = required(record.dates, 'dates');
    return Object.assign(new Document(), {
      id: record.id,
      title: record.title,
      mindmap: MindMap.fromObject(required(record.mindmap, 'mindmap')),
      dates: { created: new Date(created), modified: modified ? new Date(modified) : null },
      dimensions: Point.fromObject(required(record.dimensions, 'dimensions')),
      autosave: record.autosave,
    }) as Document;
  }
  static sortByModifiedDateDescending(one: Document, other: Document) {
    return Math.sign((other.dates.modified?.getTime() ?? 0) - (one.dates.modified?.getTime() ?? 0));
  }
  toJSON(): DocumentRecord {
    const { id, title, mindmap, dates, dimensions, autosave } = this;
    return {
      id,
      title,
      mindmap: mindmap.toJSON(),
      dates: { created: dates.created.getTime(), ...(dates.modified && { modified: dates.modified.getTime() }) },
      dimensions: { x: dimensions.x, y: dimensions.y },
      autosave,
    };
  }
  serialize() {
    return JSON.stringify(this);
  }
  prepareSave() {
    this.dates.modified = new Date();
    this.title = this.mindmap.root.getCaption();
    return this;
  }
  isNew() {
    return this.dates.modified === null;
  }
  getCreatedDate() {
    return this.dates.created;
  }
  getWidth() {
    return this.dimensions.x;
  }
  getHeight() {
    return this.dimensions.y;
  }
  getDimensions() {
    return this.dimensions.clone();
  }
  setDimensions(dimensions: Coordinates) {
    this.dimensions = Point.fromObject(dimensions);
  }
  isAutoSave() {
    return Boolean(this.autosave);
  }
  setAutoSave(isOn: boolean) {
    this.autosave = isOn;
  }
}
