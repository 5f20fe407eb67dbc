/*
 * Drives the mind map through a page as a user and a host would, then compares the model, the
 * elements and the host's callbacks. The map tests call start, which builds the page and an
 * application around one small stored map, and use drag and press to send DOM events to it. The
 * exact coordinates rest on a view of 800 by 600 pixels and an area of 4000 by 2000. Page, map,
 * timers and browser storage outlive a test, so their cleanup is registered with onTestFinished.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ApplicationController } from './applicationController';
import './bravinet';
import { CanvasContainer } from './canvasContainer';
import { type Config, configure } from './config';
import { Document, type Node } from './model';
import { getDrawingArea, getScrollContainer } from './page';
import { FilePicker } from './standalone/filePicker';
import { FloatPanelFactory } from './standalone/floatPanel';
import { HelpController } from './standalone/helpController';
import { InspectorPresenter, InspectorView } from './standalone/inspector';
import { OpenDocumentPresenter, OpenDocumentView } from './standalone/openDocument';
import { SaveDocumentPresenter, SaveDocumentView } from './standalone/saveDocument';
import { StatusBarPresenter, StatusBarView } from './standalone/statusBar';
import { ToolBarPresenter, ToolBarView } from './standalone/toolBar';
import { LocalDocumentStorage } from './storage';
import { UndoManager } from './undo';

/**
 * Uses the id as the caption too, so the text that tree returns can be read as a list of ids.
 */
const record = (id: string, x: number, y: number, branchColor: string, children: object[] = []) => ({
  id,
  text: { caption: id },
  offset: { x, y },
  branchColor,
  children,
});
/**
 * Offsets are relative to the parent: a lies to the right of the root, a1 a further 120 to the
 * right of a, and b to the left of the root. Several tests depend on these sides and colours.
 */
const root = record('root', 0, 0, '#000000', [
  record('a', 150, -100, '#aa0000', [record('a1', 120, 0, '#aa1111')]),
  record('b', -200, 100, '#0000bb'),
]);
const stored = JSON.stringify({ id: 'map', mindmap: { root }, dates: { created: 1 }, dimensions: { x: 4000, y: 2000 } });

/**
 * Gives null for a missing element in spite of its type, which the check for an absent fold button
 * relies on.
 */
const find = <Kind extends HTMLElement>(selector: string) => document.querySelector<Kind>(selector)!;

/**
 * The given options are spread last, so they override the load, save and renderNavigator set here.
 * The page must be in the document before the application starts, because the map looks up its
 * elements there.
 */
function start(options: Partial<Config> = {}) {
  const page = document.body.appendChild(document.createElement('div'));
  page.innerHTML = `<div id="tavrin-mindmap-view" style="position: relative; width: 800px; height: 600px">
    <div id="tavrin-mindmap-view-canvas-container"><div id="tavrin-mindmap-view-drawing-area"></div></div></div>
    <div id="toolbar"><div class="buttons-left"></div><div class="buttons-right"></div></div><div id="statusbar"><div class="buttons"></div></div>`;
  const save = vi.fn();
  const renderNavigator = (element: HTMLElement) => (page.appendChild(element).style.width = '200px');
  configure({ load: () => stored, save, renderNavigator, ...options });
  const application = new ApplicationController();
  const map = application.go();
  // The bubbles are searched for in the whole document, so that none is left for the next test to
  // count.
  onTestFinished(() => {
    map.destroy();
    page.remove();
    for (const bubble of document.querySelectorAll('.bravinet-bubble')) bubble.remove();
  });
  const node = (id: string) => map.getNodeMap().get(id)!;
  // Writes a branch as its caption followed by its children in brackets, in their order in the
  // model: the stored map gives root(a(a1) b).
  const describe = (member: Node): string =>
    `${member.getCaption()}${member.isLeaf() ? '' : `(${member.getChildren().map(describe).join(' ')})`}`;
  return { ...application, page, map, save, node, tree: () => describe(map.getDocument()!.mindmap.root) };
}

/**
 * Sends a press, a move to the halfway point, a move to the end and a release, starting at the top
 * left corner of the element unless from is given. The distances are screen pixels, so their
 * effect on the model depends on the zoom factor.
 */
function drag(
  element: Element,
  dx: number,
  dy: number,
  { altKey = false, from = element.getBoundingClientRect() as { x: number; y: number } } = {},
) {
  const send = (type: string, share: number) =>
    element.dispatchEvent(new MouseEvent(type, { bubbles: true, altKey, clientX: from.x + share * dx, clientY: from.y + share * dy }));
  send('mousedown', 0);
  send('mousemove', 0.5);
  send('mousemove', 1);
  send('mouseup', 1);
}
/**
 * Sends the key to the focused element, as a browser does, so a key pressed while a caption is
 * being edited starts at the editor and bubbles up from there.
 */
const press = (key: string, modifiers: KeyboardEventInit = {}) =>
  (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...modifiers }));

test('keys create, name, copy and delete nodes, but do nothing while a caption is being edited', () => {
  const { map, model, node, tree } = start();
  model.selectNode(node('a'));
  press('Tab');
  expect(model.selectedNode?.offset).toEqual({ x: 150, y: 100 });
  // The editor for the new node is open here, so this key must not delete the node. The spaces
  // around the new caption are trimmed on commit.
  press('Backspace');
  find<HTMLTextAreaElement>('#caption-editor').value = ' a2 ';
  press('Enter');
  expect(tree()).toBe('root(a(a1 a2) b)');

  model.selectNode(node('a'));
  press('x', { ctrlKey: true });
  model.selectNode(node('b'));
  for (const _ of [1, 2]) press('v', { ctrlKey: true });
  // Cutting removes a with its two children, and pasting twice adds two copies of three nodes to
  // b. With the root and b that makes 8.
  expect([tree(), map.getNodeMap().size]).toEqual(['root(b(a(a1 a2) a(a1 a2)))', 8]);
  // Takes back the two pastes, the cut and the naming, in that order. The new node therefore has
  // its default caption again, and a is back as the last child of the root, behind b.
  for (const _ of [1, 2, 3, 4]) press('z', { ctrlKey: true });
  expect(tree()).toBe('root(b a(a1 New Idea))');
  press('y', { ctrlKey: true });
  expect(find('#node-a').textContent).toContain('a2');
});

test('a click on a node changes nothing, and a drag across the root mirrors the branch until it is undone', () => {
  const { map, node, save } = start();
  // A movement of 4 pixels still counts as a click, so neither the host's save is called nor the
  // node moved.
  drag(find('#node-caption-a'), 4, 0);
  expect([save.mock.calls, find('#node-a').style.left]).toEqual([[], '150px']);

  map.setZoomFactor('0.5');
  // At factor 0.5, 200 screen pixels are 400 in the model, so a goes from 150 to -250. That is
  // across the root, so the offset of a1 is mirrored from 120 to -120.
  drag(find('#node-caption-a'), -200, 0);
  expect([node('a').offset.x, node('a1').offset.x]).toEqual([-250, -120]);
  map.undo();
  // The model keeps unscaled offsets while the style is scaled: 120 * 0.5 = 60 pixels.
  expect([node('a').offset.x, find('#node-a1').style.left]).toEqual([150, '60px']);
  map.redo();
  expect(find('#node-a1').style.left).toBe('-60px');
});

test('a branch dropped on a node takes its side and colour, in one step of the history', () => {
  const { map, node, tree } = start();
  const look = () => ['a', 'a1'].map((id) => `${node(id).offset.x} ${node(id).branchColor}`);
  // Moves a from (150, -100) to (-200, 100), exactly onto b. The drop attaches it there instead of
  // keeping that position, so a gets its old distance of 150, mirrored to the side of b.
  drag(find('#node-caption-a'), -350, 200);
  expect([tree(), ...look()]).toEqual(['root(b(a(a1)))', '-150 #0000bb', '-120 #0000bb']);
  map.undo();
  expect([tree(), ...look()]).toEqual(['root(b a(a1))', '150 #aa0000', '120 #aa1111']);
  // The fold button that b got with its first child must go again when undo leaves b without
  // children.
  expect(find('#node-b .button-fold')).toBeNull();
  map.redo();
  expect([tree(), ...look()]).toEqual(['root(b(a(a1)))', '-150 #0000bb', '-120 #0000bb']);
});

test('a move past the edge grows the area without moving the map on screen, and is recorded after the growth', () => {
  const { map, node, undoController } = start();
  const rootOnScreen = () => find('#node-root').getBoundingClientRect().x;
  const before = rootOnScreen();
  // The root is in the middle of the area, which reaches 2000 to either side, so -2100 is outside.
  // Both dimensions grow by a tenth.
  map.moveNodeTo(node('b'), { x: -2100, y: 0 });
  expect([map.getDocument()?.dimensions, rootOnScreen()]).toEqual([{ x: 4400, y: 2200 }, before]);
  // The first undo takes back the move and leaves the width at 4400; the second takes back the
  // growth. The area grows while the move is still being carried out, so the growth enters the
  // history first.
  undoController.doUndo();
  expect([node('b').offset.x, map.getDocument()?.getWidth()]).toEqual([-200, 4400]);
  undoController.doUndo();
  expect([map.getDocument()?.getWidth(), rootOnScreen()]).toEqual([4000, before]);
});

test('dragging the creator creates a child only if it is far enough', () => {
  const { node } = start({ supportInlineEditing: false });
  // A drag of 30 pixels is too short to create a node, while 60 in both directions, about 85 in
  // all, is enough. The new child takes the colour of its parent's branch.
  drag(find('#node-a1 .creator-nub'), 30, 0);
  expect(node('a1').isLeaf()).toBe(true);
  drag(find('#node-a1 .creator-nub'), 60, 60);
  expect(node('a1').getChildren()).toMatchObject([{ branchColor: '#aa1111' }]);
});

test('zoom keeps the middle of the screen, stops at its limits, and sizes the frame of the navigator', () => {
  const { map } = start();
  const scroller = getScrollContainer();
  scroller.scrollTo(1200, 900);
  for (const factor of [0.5, 2, 0.2]) map.setZoomFactor(factor);
  // The result is that of factor 0.5 alone, as 2 and 0.2 leave no trace. The middle of the screen
  // was at 1200 + 400 = 1600 and is now at 800, so scrollLeft is 800 - 400 = 400. Vertically, (900
  // + 300) / 2 - 300 = 300.
  expect([getDrawingArea().offsetWidth, scroller.scrollLeft, scroller.scrollTop]).toEqual([2000, 400, 300]);
  scroller.dispatchEvent(new Event('scroll'));
  // The navigator shows an area of 2000 in 200 pixels, so the scroll position and the view of 800
  // by 600 appear at a tenth of their size.
  expect(find('#navi-canvas-overlay').style).toMatchObject({ left: '40px', top: '30px', width: '80px', height: '60px' });
  // The frame is 80 wide and stops at the right edge, at 200 - 80 = 120, which scrolls to 1200.
  // Vertically it goes from 30 to 20, which scrolls to 200.
  drag(find('#navi-canvas-overlay'), 500, -10);
  expect([scroller.scrollLeft, scroller.scrollTop]).toEqual([1200, 200]);

  // Nine steps down are more than the range allows, and the zoom ends at a quarter of the full
  // width of 4000.
  for (let step = 0; step < 9; step++) scroller.dispatchEvent(new WheelEvent('wheel', { shiftKey: true, deltaY: -1 }));
  expect(getDrawingArea().offsetWidth).toBe(1000);
});

test('dragging the background pans, and with Alt selects a rectangle, including the nodes of a folded branch', () => {
  const [onNodesSelected, onClickBackground] = [vi.fn(), vi.fn()];
  const { map, node } = start({ onNodesSelected, onClickBackground });
  const { scrollLeft } = getScrollContainer();
  drag(getDrawingArea(), -40, 0, { from: { x: 100, y: 100 } });
  // A press and release without movement is a click on the background. The count of 1 also shows
  // that the pan before it was not taken for one.
  drag(getDrawingArea(), 0, 0);
  expect([getScrollContainer().scrollLeft - scrollLeft, onClickBackground.mock.calls.length]).toEqual([40, 1]);

  map.setNodeFolding(node('a'), true);
  press('Alt', { altKey: true });
  const { x, y } = find('#node-a').getBoundingClientRect();
  // The rectangle starts 10 pixels outside the corner of a and ends 20 inside it, so it touches a.
  // The child a1 is hidden by the fold but is reported along with it.
  drag(getDrawingArea(), 30, 30, { altKey: true, from: { x: x - 10, y: y - 10 } });
  expect(onNodesSelected.mock.calls).toEqual([[[node('a'), node('a1')]]]);
});

test('the exported image fits the map, and is scaled down to the maximum size of a canvas', async () => {
  const onExportScaledDown = vi.fn();
  const { map } = start({ onExportScaledDown });
  async function exportSize() {
    // The size of an image is known only once its data is decoded, hence the wait before reading
    // it.
    const image = Object.assign(new Image(), { src: map.exportAsData() });
    await image.decode();
    return [image.width, image.height];
  }
  map.setDocument(new Document().serialize());
  expect(await exportSize()).toEqual([50, 92]);
  // Places the node far beyond the largest canvas, directly in the model. The single call of the
  // callback shows that the small export before it was not scaled.
  map.createNode()!.offset.x = 50_000;
  expect([(await exportSize())[0] <= 16_384, onExportScaledDown.mock.calls.length]).toEqual([true, 1]);
});

test('the history drops its oldest entries, and a new entry ends redo', () => {
  const history = new UndoManager(2);
  const undone: number[] = [];
  // The limit is 2, so adding the third entry drops the first. The third undo below then finds
  // nothing and has no effect.
  for (const step of [1, 2, 3]) history.addUndo(() => undone.push(step), vi.fn());
  for (const _ of [1, 2, 3]) history.undo();
  expect([undone, history.canRedo()]).toEqual([[3, 2], true]);
  history.addUndo(vi.fn());
  expect(history.canRedo()).toBe(false);
});

test('a standalone page gets a toolbar, an inspector, panels and help', async () => {
  const { eventBus, commandRegistry, model, node } = start();
  ToolBarPresenter(commandRegistry, new ToolBarView());
  new HelpController(eventBus, commandRegistry);
  const inspector = new InspectorView();
  new InspectorPresenter(eventBus, model, inspector);
  const panel = new FloatPanelFactory(new CanvasContainer(new AbortController().signal)).create('Inspector', inspector.getContent());
  new StatusBarPresenter(eventBus, new StatusBarView()).addEntry(panel);
  for (const _ of [1, 2]) find('#statusbar-button-0').click();
  expect(panel.visible).toBe(true);

  model.selectNode(node('b'));
  // The inspector acts on the selected node, so b has to be selected before the click.
  find('#inspector-checkbox-font-bold').click();
  expect(find('#node-caption-b').style.fontWeight).toBe('bold');
  find('#button-UNDO_COMMAND').click();
  // Undo has to reach the inspector as well as the node. The button is disabled because the font
  // change was the only entry; selecting b added none.
  expect([find<HTMLInputElement>('#inspector-checkbox-font-bold').checked, find('#button-UNDO_COMMAND').matches(':disabled')]).toEqual([
    false,
    true,
  ]);
  expect(find('#button-DELETE_NODE_COMMAND').title).toBe('Deletes a new node [DEL, BACKSPACE]');

  press('F1');
  expect(document.body.textContent).toContain('This is the inspector');
  press('F1');
  // The help text leaves the page some time after the key press, so poll for it.
  await expect.poll(() => document.body.textContent).not.toContain('This is the inspector');
});

test('documents are saved in the browser and opened from there, and missing cloud storage is reported', () => {
  const { eventBus, model, autoSaveController, map, node, tree } = start();
  onTestFinished(LocalDocumentStorage.deleteAllDocuments);
  model.changeNodeCaption(node('root'), '<b>Plan</b>');
  new SaveDocumentPresenter(eventBus, model, new SaveDocumentView(), autoSaveController).go();
  // Set before saving, so that the flag is stored with the document and is still on when the
  // document is opened again.
  find('#checkbox-autosave-localstorage').click();
  find('#button-save-localstorage').click();
  // Replaces the map with an empty one, so that the tree checked below can only come from the
  // storage.
  map.setDocument(new Document().serialize());

  new OpenDocumentPresenter(eventBus, model, new OpenDocumentView()).go();
  // The tags are part of the text, which shows that the caption is inserted as text: parsed as
  // markup, it would read just Plan.
  expect(find('.document-list .title').textContent).toBe('<b>Plan</b>');
  find('.document-list .title').click();
  expect([tree(), autoSaveController.isEnabled()]).toEqual(['<b>Plan</b>(a(a1) b)', true]);

  const error = vi.fn();
  new FilePicker(eventBus, model).open({ error });
  expect(error).toHaveBeenCalledWith('Cannot access cloud, it appears you are offline.');
});

test('the first visit starts a tutorial', async () => {
  // Without this entry the visit counts as the first one. The tutorial writes it at its end.
  localStorage.removeItem('bravinet.tutorial.done');
  onTestFinished(() => localStorage.removeItem('bravinet.tutorial.done'));
  // Has to come before start, so that the timeouts set from then on are the fake ones.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { eventBus, commandRegistry, model, map, node } = start();
  new HelpController(eventBus, commandRegistry);
  // The map was first opened inside start, before the HelpController existed, so open it again
  // with the controller listening.
  map.setDocument(stored);
  const titles = () => [...document.querySelectorAll('.bravinet-bubble h2')].map((title) => title.textContent);
  const expectTitles = (...expected: string[]) => vi.waitFor(() => expect(titles()).toEqual(expected));

  vi.advanceTimersByTime(3000);
  await expectTitles('Welcome to bravinet', 'This is where you start - your main idea');
  // The tutorial goes on when the user does what it asks for: here naming the root, then creating
  // a node, then moving one. The clock is advanced after each action to get past the delay before
  // the next bubble.
  model.changeNodeCaption(node('root'), 'Plan');
  vi.advanceTimersByTime(900);
  await expectTitles('Welcome to bravinet', 'Creating new ideas');
  map.createNode(node('a'));
  vi.advanceTimersByTime(900);
  await expectTitles('Your first branch');
  map.moveNodeTo(node('a'), { x: 200, y: 0 });
  vi.advanceTimersByTime(20_000);
  expect(localStorage.getItem('bravinet.tutorial.done')).toBe('1');
});

test('a map is printed as an image, and saved every minute while auto-save is enabled', async () => {
  onTestFinished(LocalDocumentStorage.deleteAllDocuments);
  // Faked before auto-save is enabled, because the controller creates its interval at that moment.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { page, autoSaveController, model, node } = start({ supportShortcuts: true });
  autoSaveController.enable();
  model.changeNodeCaption(node('root'), 'Plan');
  // Enabling does not save at once; the first save comes after a full minute.
  expect(LocalDocumentStorage.getDocuments()).toHaveLength(0);
  vi.advanceTimersByTime(60_000);
  expect(LocalDocumentStorage.getDocuments().map(({ mindmap }) => mindmap.root.getCaption())).toEqual(['Plan']);
  autoSaveController.disable();
  // Empties the storage, so that a save by a timer still running would be noticed a minute later.
  LocalDocumentStorage.deleteAllDocuments();
  vi.advanceTimersByTime(60_000);
  expect(LocalDocumentStorage.getDocuments()).toHaveLength(0);

  page.appendChild(document.createElement('div')).id = 'print-area';
  // Replaces the browser's print dialog, which would wait for a user.
  const print = vi.spyOn(window, 'print').mockImplementation(() => {});
  press('p', { ctrlKey: true });
  await vi.waitFor(() => expect(print).toHaveBeenCalledOnce());
  // A natural width above zero means that the image had loaded.
  expect(find<HTMLImageElement>('#print-area img').naturalWidth).toBeGreaterThan(0);
});
