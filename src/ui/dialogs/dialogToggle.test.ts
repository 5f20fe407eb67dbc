/*
 * Tests toggles together with the real dialog service, from the click to the closed container.
 * Each test draws markup through start and then acts as a user or as other code would, with DOM
 * events, observables or a destroyed scope. Opening and closing are asynchronous, so the tests
 * wait with settle or closed before they read the open containers or the page. Several tests hold
 * back a promise to act in the middle of an opening.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { dialogKit } from '../testing/dialogs';
import { draw } from '../testing/kit';
import '../testing/allWidgets';
import '../shortcuts';
import './index';

// Spies and dialogs that a failed test leaves behind would otherwise affect the queries of the
// next one.
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/**
 * Entries in values become part of the scope and can replace getDialog. Those in provide go to the
 * kit, such as the flags of a device.
 */
function start(markup: string, values: object = {}, provide: object = {}) {
  const kit = dialogKit(provide);
  const getDialog = () => kit.service.createDialog({ template: '<p>page</p>' });
  const page = draw(kit.injector, markup, { getDialog, ...values });
  const click = async (selector = '[tavrin-ui-dialog-toggle]') => {
    // find searches descendants only, so addBack adds the root, which is the toggle itself in many
    // tests.
    page.element.find(selector).addBack(selector)[0].click();
    await kit.settle();
  };
  // Lists the modes in the order in which the containers were registered, so an empty array means
  // that nothing is open.
  const getModes = () => kit.service.openDialogContainers$.getValue().map(({ controller }) => controller.mode$.getValue());
  return { ...kit, ...page, click, getModes };
}

// The second device is a tablet, but the markup has no mode for tablets, so the one for mobile
// devices applies. On a phone, the phone's mode comes before it.
test.each([
  [{}, 'dropdown'],
  [{ tavrinIsOnMobile: true, tavrinIsOnTablet: true }, 'modal'],
  [{ tavrinIsOnMobile: true, tavrinIsOnMobilePhone: true }, 'overlay'],
])('on a device with %o the dialog opens as %s', async (device, mode) => {
  const { click, getModes } = start(
    '<button tavrin-ui-dialog-toggle="getDialog()" mode="dropdown" mode-on-mobile="modal" mode-on-mobile-phone="overlay"></button>',
    {},
    device,
  );
  await click();
  expect(getModes()).toEqual([mode]);
});

test('an overlay that is opened above another dialog becomes a modal dialog', async () => {
  const isOpen$ = ObservableValue(false);
  const { service, settle, getModes } = start('<button tavrin-ui-dialog-toggle="getDialog()" mode="overlay" is-open="isOpen$"></button>', {
    isOpen$,
  });
  // Opened without a mode, which gives a modal window. That is what the toggle looks for before it
  // opens an overlay.
  const below = service.createDialog({ template: '<p>settings</p>' });
  below.open().catch(() => {});
  await settle();
  isOpen$.setValue(true);
  await settle();
  expect(getModes()).toEqual(['modal', 'modal']);
});

test('a second click submits the dialog, and the state is updated', async () => {
  const reasons: unknown[] = [];
  const toggled: boolean[] = [];
  const results: unknown[] = [];
  // While this is false, the close handler neither resolves nor rejects, and so the dialog stays
  // open.
  let mayClose = false;
  const controller = inject(['$dialog'], ($dialog) =>
    $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
      reasons.push(reasonToClose);
      if (mayClose) resolve('blue');
    }),
  );
  const { click, element, service, settle } = start(
    '<button tavrin-ui-dialog-toggle="getColors()" on-toggle="toggled.push(isOpen)" handle-result="results.push(result)"></button>',
    { toggled, results, getColors: () => service.createDialog({ template: '<p>colours</p>', controller }) },
  );
  await click();
  await click();
  // The first click opened the dialog and the second was turned down by the handler, so no closing
  // has been reported.
  expect([toggled, element.is('.tavrin-ui-dialog-toggle--open')]).toEqual([[true], true]);
  mayClose = true;
  await click();
  await settle();
  // Two reasons for three clicks, because the first one opened the dialog and did not submit it.
  expect(reasons).toEqual(['toggle button clicked', 'toggle button clicked']);
  expect([toggled, results, element.is('.tavrin-ui-dialog-toggle--open')]).toEqual([[true, false], ['blue'], false]);
});

test('an observable opens and closes the dialog', async () => {
  const isOpen$ = ObservableValue(false);
  const { settle, closed, click, getModes } = start('<button tavrin-ui-dialog-toggle="getDialog()" is-open="isOpen$"></button>', {
    isOpen$,
  });
  // The initial false must not open anything, although the toggle receives it as soon as it is
  // linked.
  await settle();
  expect(getModes()).toEqual([]);
  isOpen$.setValue(true);
  await settle();
  expect(getModes()).toEqual(['modal']);
  // The toggle sets the observable back to true and submits. It becomes false again once the
  // dialog has really closed.
  isOpen$.setValue(false);
  await closed();
  expect(getModes()).toEqual([]);
  await click();
  // The toggle writes to the given observable too, so other code can see that a click has opened
  // the dialog.
  expect(isOpen$.getValue()).toBe(true);
});

test('a double click opens a lazy dialog once; it does not open after the toggle was removed', async () => {
  let deliver = () => {};
  const fetchDialog = () =>
    new Promise((resolve) => {
      // Replaced at each fetch, so deliver completes the latest one.
      deliver = () => resolve(service.createDialog({ template: '<p>page</p>' }));
    });
  const { click, getModes, settle, closed, scope, service } = start('<button tavrin-ui-dialog-toggle="fetchDialog()"></button>', {
    fetchDialog,
  });
  await click();
  // The toggle is already opening but has no dialog yet, so this click has nothing to submit and
  // starts no second fetch.
  await click();
  deliver();
  await settle();
  expect(getModes()).toEqual(['modal']);
  service.openDialogContainers$.getValue()[0].controller.onCancelButtonClicked();
  await closed();
  await click();
  // Escape during the fetch gives up the opening, and the dialog that arrives afterwards is
  // dropped.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  deliver();
  await settle();
  expect(getModes()).toEqual([]);
  await click();
  // Here the toggle disappears during the fetch, which must have the same effect as Escape.
  scope.$destroy();
  deliver();
  await settle();
  expect(getModes()).toEqual([]);
});

// The step says what the inner dialog is waiting for: its handle, or the data it resolves. The
// moment says whether this arrives while the outer dialog is closing or after that.
test.each([
  ['is fetched', 'closes'],
  ['loads its data', 'closes'],
  ['loads its data', 'has closed'],
])('a dialog that %s while the dialog around its toggle %s does not open', async (step, moment) => {
  let deliver = () => {};
  const fetched = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  const { service, click, settle, closed } = start('<button tavrin-ui-dialog-toggle="getOuter()"></button>', {
    getOuter: () =>
      service.createDialog({
        template: '<button class="inner" tavrin-ui-dialog-toggle="getInner()"></button>',
        controller: inject(['$scope'], ($scope) => {
          Object.assign($scope, {
            async getInner() {
              if (step === 'is fetched') await fetched;
              return service.createDialog({ template: '<p>inner</p>', resolve: { data: () => fetched } });
            },
          });
        }),
      }),
  });
  await click();
  document.querySelector<HTMLElement>('.inner')!.click();
  await settle();
  const counts: number[] = [];
  // The stream begins with the current length, 1. A dialog that opened even for a moment would add
  // a further number, which a check at the end could miss.
  service.openDialogContainers$.stream(({ length }) => counts.push(length));
  service.openDialogContainers$.getValue()[0].controller.onCancelButtonClicked();
  await settle(0);
  if (moment === 'closes') deliver();
  await closed();
  // In the rows with 'closes' the promise is already resolved, and this second call has no effect.
  deliver();
  await settle();
  expect(counts).toEqual([1, 0]);
});

test('clicks on other controls inside the toggle do not open the dialog', async () => {
  // Three targets: a control that is marked to be ignored, a toggle of its own whose dialog is
  // null, and ordinary content.
  const { click, getModes, element, settle } = start(`<div tavrin-ui-dialog-toggle="getDialog()">
    <b tavrin-ui-dialog-toggle-ignore>x</b><i tavrin-ui-dialog-toggle="null">inner</i><u>outer</u>
  </div>`);
  await click('b');
  await click('i');
  // The click on the ordinary content is meant for the toggle, so only the attribute can prevent
  // the opening here.
  element.attr('disabled', 'disabled');
  await click('u');
  expect(getModes()).toEqual([]);
  element.removeAttr('disabled');
  // The same click without the attribute opens the dialog, which shows that the earlier result was
  // not due to the target.
  await click('u');
  await settle();
  expect(getModes()).toEqual(['modal']);
});

test('a page in the template uses the scope around it and fills the header; it is removed with its toggle', async () => {
  const { click, boxes, closed, release } = start(
    `<span tavrin-ui-dialog-toggle><button tavrin-ui-dialog-toggle-element>Open</button>
      <tavrin-ui-dialog-template dialog-title="name">
        <tavrin-ui-dialog-header>
          <tavrin-ui-dialog-cancel-button></tavrin-ui-dialog-cancel-button>
          <tavrin-ui-dialog-submit-button><u ng-click="$dialog.submit()">Create {{ name }}</u></tavrin-ui-dialog-submit-button>
        </tavrin-ui-dialog-header>
        <tavrin-ui-dialog-content>{{ name }}</tavrin-ui-dialog-content>
      </tavrin-ui-dialog-template>
    </span>`,
    { name: 'Winter' },
  );
  await click('button');
  // The title comes from evaluating the expression name in the scope around the toggle, not from
  // the literal attribute.
  expect(boxes().find('.tavrin-ui-dialog__header__center').text().trim()).toBe('Winter');
  expect(boxes().find('.tavrin-ui-dialog__header u').text()).toBe('Create Winter');
  // The template's own cancel and submit elements take the place of the standard buttons, and
  // contain none themselves.
  expect(boxes().find('.tavrin-ui-dialog__header button').length).toBe(0);
  expect(boxes().find('.tavrin-ui-dialog__content').text()).toBe('Winter');
  // Removing the page must also remove the dialog, although its container is not inside the
  // toggle.
  release();
  await closed();
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);
});

test('clicking a row of a menu runs its action and closes the menu, unless configured otherwise; a dialog that it opens stays open', async () => {
  const acted: string[] = [];
  const { click, boxes, settle, closed, getModes } = start(
    `<button tavrin-ui-dialog-toggle>
      <tavrin-ui-action-sheet>
        <tavrin-ui-list-row selectable ng-click="acted.push('keep')" tavrin-ui-action-sheet-keep-open-on-click>
          <tavrin-ui-list-row-title>Keep</tavrin-ui-list-row-title>
        </tavrin-ui-list-row>
        <tavrin-ui-list-row selectable tavrin-ui-dialog-toggle="getDialog()" ng-click="acted.push('open')">
          <tavrin-ui-list-row-title>Settings</tavrin-ui-list-row-title>
        </tavrin-ui-list-row>
      </tavrin-ui-action-sheet>
    </button>`,
    { acted },
  );
  await click();
  expect(getModes()).toEqual(['dropdown']);
  // This row has the attribute that keeps the menu open, so its action runs and the one box
  // remains.
  boxes().find('.tavrin-ui-list__row')[0].click();
  await settle();
  expect([acted, boxes().length]).toEqual([['keep'], 1]);
  // in a busy browser, the menu is removed before the timeouts of the click
  const { setTimeout } = window;
  // Delays timeouts without a time to 300 ms and leaves others as they are: 0 becomes 300, 50
  // stays 50. The real function was taken out before, as the spy would otherwise call itself.
  const busy = vi.spyOn(window, 'setTimeout').mockImplementation(((run: () => void, time = 0) => setTimeout(run, time || 300)) as any);
  boxes().find('.tavrin-ui-list__row')[1].click();
  // Timeouts that the click has already started keep their delay; later ones run normally again.
  busy.mockRestore();
  await closed();
  // Waits until the delayed timeouts have run, among them the one in which the toggle opens the
  // dialog.
  await settle(300);
  expect([acted, getModes()]).toEqual([['keep', 'open'], ['modal']]);
});

test('the arrow keys, Home and End move between the rows of a menu, but stay in a text field', async () => {
  const row = (name: string) =>
    `<tavrin-ui-list-row selectable><tavrin-ui-list-row-title>${name}</tavrin-ui-list-row-title></tavrin-ui-list-row>`;
  const { click, boxes } = start(
    `<button tavrin-ui-dialog-toggle><tavrin-ui-action-sheet>${['Copy', 'Move', 'Archive'].map(row).join('')}</tavrin-ui-action-sheet></button>`,
  );
  await click();
  const press = (key: string, more = {}) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));
  // Without keys, it just reads which element has the focus.
  const focusAfter = (...keys: string[]) => {
    for (const key of keys) press(key);
    return document.activeElement!.textContent.trim();
  };
  expect(focusAfter('ArrowDown')).toBe('Copy');
  expect(focusAfter('ArrowDown', 'ArrowDown')).toBe('Archive');
  // The focus wraps around: down from Archive leads to Copy, and up from Copy leads back to
  // Archive.
  expect(focusAfter('ArrowDown')).toBe('Copy');
  expect(focusAfter('ArrowUp')).toBe('Archive');
  expect([focusAfter('Home'), focusAfter('End')]).toEqual(['Copy', 'Archive']);
  // Combinations with Ctrl are left to the browser, so the focus stays on Archive.
  press('ArrowUp', { ctrlKey: true });
  expect(focusAfter()).toBe('Archive');
  // The second entry is the text that has the focus after ArrowDown. It is empty for the textarea,
  // where the key moves the caret between lines; from the other fields the focus goes to the first
  // row.
  for (const [markup, next] of [
    ['<textarea></textarea>', ''],
    ['<input>', 'Copy'],
    ['<input type="checkbox">', 'Copy'],
  ]) {
    // Placed before the rows, so Copy is the next element after the field.
    const [field] = boxes().find('.tavrin-ui-list').prepend(markup).children();
    field.focus();
    // chooses a suggestion of an input method
    press('ArrowDown', { keyCode: 229 });
    expect(document.activeElement).toBe(field);
    expect([focusAfter('Home'), focusAfter('ArrowDown')]).toEqual(['', next]);
    // Otherwise the next kind of field would share the list with this one.
    field.remove();
  }
});

test('the arrow keys, Home and End leave out the header of a dropdown, which Tab reaches', async () => {
  const { click, boxes, service } = start('<button tavrin-ui-dialog-toggle="getMenu()" mode="dropdown"></button>', {
    getMenu: () => service.createDialog({ title: 'Calculate', template: '<div><button>Sum</button><button>Off</button></div>' }),
  });
  await click();
  // Without a button in the header, the test could not show that the keys leave it out.
  expect(boxes().find('.tavrin-ui-dialog__header button').length).toBeGreaterThan(0);
  const focusAfter = (key: string) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    return document.activeElement!.textContent.trim();
  };
  // Each key starts where the previous one ended: ArrowUp from Sum wraps to Off, and ArrowDown
  // from there wraps to Sum.
  const visited = ['ArrowDown', 'Home', 'ArrowUp', 'ArrowDown', 'End'].map(focusAfter);
  expect(visited).toEqual(['Sum', 'Sum', 'Off', 'Sum', 'Off']);
  // A dispatched Tab does not move the focus by itself in a browser, so the dialog has to do it.
  focusAfter('Tab');
  expect(document.activeElement!.closest('header')).not.toBe(null);
});

test('a context menu opens at the pointer and replaces the menu of the browser', async () => {
  const { element, settle, boxes } = start('<p tavrin-ui-dialog-toggle="getDialog()" context-menu>entry</p>');
  // The toggle reads the position of the pointer from the global event service and not from the
  // contextmenu event, so the pointer has to move first.
  element[0].dispatchEvent(new MouseEvent('mousemove', { bubbles: true, clientX: 300, clientY: 200 }));
  const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  element[0].dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
  await settle(60);
  const { left, top } = boxes()[0].getBoundingClientRect();
  // The toggle puts its invisible anchor 10 px above the pointer, at 190, and the menu begins 5 px
  // below that.
  expect([left, top]).toEqual([300, 195]);
  expect(boxes().is('.tavrin-ui-dialog--has-arrow')).toBe(false);
});

test('an inline dialog is rendered in its element and removed with it', async () => {
  const { element, getModes, settle, release } = start(
    '<div><tavrin-ui-inline-dialog-container dialog="getDialog()"></tavrin-ui-inline-dialog-container></div>',
  );
  await settle();
  expect(getModes()).toEqual(['inline']);
  expect(element.find('.tavrin-ui-dialog').text()).toContain('page');
  release();
  await settle();
  expect(getModes()).toEqual([]);
});

test('an inline dialog that replaces another one with the same key is shown', async () => {
  const { element, scope, digest, settle, closed } = start(
    '<div><main ng-repeat="page in pages"><tavrin-ui-inline-dialog-container dialog="getDialog()" container-key="\'page\'"></tavrin-ui-inline-dialog-container></main></div>',
    { pages: ['one'] },
  );
  await settle();
  // One digest removes the old container element and adds the new one. Both have the key 'page',
  // so the new dialog must not join the container that is closing.
  Object.assign(scope, { pages: ['two'] });
  digest();
  await closed();
  await settle();
  expect(element.find('.tavrin-ui-dialog').text()).toContain('page');
});

test('offers the text of a form whose button is removed', async () => {
  const create = vi.fn();
  const isThere$ = ObservableValue(true);
  const { service, click, boxes, digest } = start(
    '<div><button tav-if="isThere$" tavrin-ui-dialog-toggle="getForm()" mode="modal"></button></div>',
    { isThere$, getForm: () => service.createDialog({ isForm: true, template: '<input>' }) },
    {
      AuthenticationService: { getCurrentUserId: () => 7, isAuthenticated: () => true },
      ToastService: { toasts$: ObservableValue([]), create },
    },
  );
  await click('button');
  const input = boxes().find('input')[0] as HTMLInputElement;
  input.focus();
  input.value = 'Harbour';
  // Assigning a value fires no event, so the typing has to be announced.
  input.dispatchEvent(new Event('input', { bubbles: true }));
  isThere$.setValue(false);
  digest();
  // The offer appears some time after the button has gone, so the check is repeated until it
  // succeeds.
  await vi.waitFor(() => expect(create).toHaveBeenCalledWith(expect.objectContaining({ title: 'LOST_TEXTS' })));
});
