/*
 * Tests docking through the rendered page: `visit` starts a client with four dock areas, and the
 * tests open dialogs in it and check where they appear. Storage is a map that can be passed to a
 * second visit, which stands for a reload. The cases cover moving between window and dock area,
 * order, closing, phones, damaged storage, resizing and narrow windows.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DialogOptions } from '../contracts';
import { dialogKit } from '../testing/dialogs';
import { draw } from '../testing/kit';
import '../testing/allWidgets';
import '../shortcuts';
import './index';

afterEach(() => {
  vi.restoreAllMocks();
  // Dock areas and dialogs of one test would otherwise be found by the document queries of the
  // next.
  document.body.replaceChildren();
});

const areas = ['outerLeft', 'innerLeft', 'innerRight', 'outerRight']
  .map((dockMode) => `<tavrin-ui-dockable-dialogs-container dock-mode="${dockMode}"></tavrin-ui-dockable-dialogs-container>`)
  .join('');

/** Starts the client with the data that an earlier visit has stored. */
function visit(stored: Map<string, string> = new Map(), provide: object = {}) {
  // Returns null for unknown keys, as the storage of the browser does. The map stays accessible,
  // so tests can prepare and inspect what is stored.
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    getKeys: () => [...stored.keys()],
    setItem: (key: string, value: string) => void stored.set(key, value),
  };
  // `provide` comes last and can replace the storage too. The width of 1001 is divisible neither
  // by 2 nor by 3, so the limits of the outer areas show their rounding.
  const kit = dialogKit({ LocalStorageService: storage, ...provide }, { width: 1001, height: 800 });
  draw(kit.injector, `<div>${areas}</div>`);
  const openDocked = async (dockableAs: string, options: DialogOptions = {}) => {
    const dialog = kit.open({ mode: 'overlay', dockableAs, title: dockableAs, template: '<input>', ...options });
    await kit.settle();
    return dialog;
  };
  // Lists keys in document order, which is the order that the user sees.
  const getDocked = (dockMode: string) =>
    [...document.querySelectorAll(`[dock-mode="${dockMode}"] tavrin-ui-dialog`)].map((element) => element.getAttribute('dockable-as'));
  return { ...kit, stored, openDocked, getDocked };
}

test('docking and undocking a dialog keeps the typed text', async () => {
  const { openDocked, boxes, settle, getDocked } = visit();
  await openDocked('filters', { preferredDockMode: 'innerLeft' });
  // The element itself is kept, to prove later that docking moves it and does not render it again.
  const field = boxes().find('input').val('Winter')[0] as HTMLInputElement;
  boxes().find('.tvi-pin2').trigger('click');
  await settle();
  expect(getDocked('innerLeft')).toEqual(['filters']);
  expect(document.body.matches('.tavrin-ui-dockable-dialogs-container-is-visible--inner-left')).toBe(true);
  expect(boxes().attr('role')).toBe('region');
  // Compares identity: a newly rendered input would fail here even with the same text.
  expect(boxes().find('input')[0]).toBe(field);
  boxes().find('.tvi-max').trigger('click');
  await settle();
  expect(getDocked('innerLeft')).toEqual([]);
  expect(boxes().parent().is('.tavrin-ui-dialog-window--overlay')).toBe(true);
  expect(field.value).toBe('Winter');
  expect(document.body.matches('.tavrin-ui-dockable-dialogs-container-is-visible--inner-left')).toBe(false);
});

test('the order set by the user is kept after a reload', async () => {
  const first = visit();
  for (const key of ['one', 'two', 'three']) {
    // `alwaysDocked` docks each dialog on opening, without a click on the pin. With no preferred
    // area given, they land in `innerRight`.
    await first.openDocked(key, { alwaysDocked: true });
  }
  expect(first.getDocked('innerRight')).toEqual(['one', 'two', 'three']);
  first.service.updateDockSettings({ key: 'three', dockMode: 'innerRight', sortOrder: 0 });
  expect(first.getDocked('innerRight')).toEqual(['three', 'one', 'two']);
  // stored immediately, without waiting for further changes
  window.dispatchEvent(new Event('pagehide'));
  // Removes the first page, as its dialogs would otherwise be counted along with those of the
  // second visit.
  document.body.replaceChildren();

  const second = visit(first.stored);
  // Opened in the original order and without `alwaysDocked`, so both the docking and the order
  // must come from storage.
  for (const key of ['one', 'two', 'three']) await second.openDocked(key);
  expect(second.getDocked('innerRight')).toEqual(['three', 'one', 'two']);
});

test('the position of a docked dialog only counts the open ones', async () => {
  const { openDocked, getDocked, service, closed } = visit();
  // This dialog is closed below but keeps position 0 in the stored order, which makes visible and
  // stored positions differ.
  const closing = await openDocked('one', { alwaysDocked: true });
  await openDocked('two', { alwaysDocked: true });
  closing.cancel('cancel button clicked');
  await closed();
  await openDocked('three', { alwaysDocked: true });
  expect(getDocked('innerRight')).toEqual(['two', 'three']);
  await openDocked('four', { alwaysDocked: true, preferredDockMode: 'innerLeft' });
  // Position 1 means after one visible dialog, which is two. In the stored order one, two, three
  // that is place 2, so four goes between two and three.
  service.updateDockSettings({ key: 'four', dockMode: 'innerRight', sortOrder: 1 });
  expect(getDocked('innerRight')).toEqual(['two', 'four', 'three']);
});

// Closing by the user is remembered, while a dialog that closes with its screen should open again
// with it.
test.each([
  ['cancel button clicked', false],
  ['state change', true],
])('after "%s" the dialog counts as open: %s', async (reason, isOpen) => {
  const { openDocked, service, settle } = visit();
  const dialog = await openDocked('filters', { alwaysDocked: true });
  dialog.cancel(reason);
  await settle();
  expect(service.getDockSettingsForKey('filters').isOpen).toBe(isOpen);
});

test('on phones dialogs are not docked; invalid stored settings are replaced by the defaults', () => {
  // Silences the expected message and lets the test count it.
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const stored = new Map([['tavrinDockSettings', '{"entryDetails":']]);
  const { service } = visit(stored);
  // Only the dock settings are damaged. The widths have no stored value, which is no error.
  expect(error).toHaveBeenCalledOnce();
  expect(service.getDockSettingsForKey('entryDetails')).toEqual({ dockMode: 'outerRight', sortOrder: 0, isOpen: false });
  // The default area of this dialog is the same, but on a phone no area is enabled, so it is
  // reported as undocked.
  const phone = visit(new Map(), { tavrinIsOnMobile: true, tavrinIsOnMobilePhone: true });
  expect(phone.service.getDockSettingsForKey('entryDetails')).toEqual({ dockMode: 'none', sortOrder: 0 });
});

test('outer areas can be resized at their inner edges, within limits', async () => {
  const { service, digest, settle, stored } = visit();
  // Presses at 500, moves by the given distance and releases. The digests apply the changes that
  // the edge has queued.
  const drag = (dockMode: string, by: number, button = 0) => {
    const edge = document.querySelector(`[dock-mode="${dockMode}"] .tavrin-draggable-edge`)!;
    const event = (type: string, clientX: number) => new MouseEvent(type, { bubbles: true, clientX, button });
    edge.dispatchEvent(event('mousedown', 500));
    document.dispatchEvent(event('mousemove', 500 + by));
    digest();
    document.dispatchEvent(event('mouseup', 500 + by));
    digest();
    return service.getWidthForDockMode(dockMode as 'outerLeft');
  };
  expect(drag('outerLeft', 10)).toBe(330);
  // 330 + 400 exceeds the limit of a third of 1001, rounded to 334.
  expect(drag('outerLeft', 400)).toBe(334);
  // Button 2 is not the main button, so no drag starts.
  expect(drag('outerLeft', -10, 2)).toBe(334);
  // The edge is on the left of this area, so moving right makes it smaller: 400 - 40 = 360.
  expect(drag('outerRight', 40)).toBe(360);
  expect(drag('outerRight', -400)).toBe(501);
  // Back to the default, so this width must be absent from storage below.
  service.setWidthForDockMode('outerLeft', 320);
  // Longer than the write delay of 500 milliseconds.
  await settle(600);
  expect(JSON.parse(stored.get('tavrinWidthPerDockMode')!)).toEqual({ outerRight: 501 });
});

test('dialogs beside the page are hidden if there is no space for them, and shown again later', async () => {
  // Replaces the media query, so that the test can switch `matches` and send the event itself. It
  // must be in place before `visit`, which reads the query at the start.
  const width = Object.assign(new EventTarget(), { matches: false });
  vi.spyOn(window, 'matchMedia').mockReturnValue(width as unknown as MediaQueryList);
  const { injector, service, digest, boxes, getDocked } = visit();
  const resize = (matches: boolean) => {
    width.matches = matches;
    width.dispatchEvent(new Event('change'));
    digest();
  };
  // Stored as open before the toggle is drawn, so the dialog must appear without a click.
  service.updateDockSettings({ key: 'navigationPanel', dockMode: 'outerLeft', isOpen: true });
  const makeDialog = () => service.createDialog({ template: 'Lists' });
  draw(injector, '<button tavrin-ui-dialog-toggle="makeDialog()" mode="overlay" dockable-as="navigationPanel"></button>', { makeDialog });
  await vi.waitFor(() => expect(getDocked('outerLeft')).toEqual(['navigationPanel']));
  resize(true);
  await vi.waitFor(() => expect(boxes()).toHaveLength(0));
  // The narrow window has not changed the stored settings, so the dialog returns to its old area.
  resize(false);
  await vi.waitFor(() => expect(getDocked('outerLeft')).toEqual(['navigationPanel']));
});
