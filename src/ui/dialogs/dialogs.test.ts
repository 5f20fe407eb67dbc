/*
 * Drives the dialog service through real DOM events and checks what becomes of the opened dialogs
 * and of the page behind them. A test creates a kit, opens dialogs directly or as pages of a
 * shared container through pagesOf, and lets pending work finish with settle or closed before it
 * looks. The outcome of a dialog is an empty object while it is open, and then holds either a
 * result, after a submit, or a reason, after a cancel. The tests share one document, so what they
 * add to the body has to be removed between them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { inject } from '../../framework/injectables';
import type { CloseHandler, DialogOptions } from '../contracts';
import { dialogKit } from '../testing/dialogs';
import '../testing/allWidgets';
import '../shortcuts';
import './index';

afterEach(() => {
  // Without this, a frozen performance.now or a silenced console.error would carry over into the
  // tests that follow.
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/** Opens pages of one container that record why they are closed. */
function pagesOf(kit: ReturnType<typeof dialogKit>, containerKey = 'pages') {
  // Requests in the order in which the pages receive them. They are recorded before the answer
  // runs, so a refused request is listed too.
  const asked: string[] = [];
  // The options are spread last, so a caller can replace the container key, as the menu page does,
  // or even the controller.
  const open = (title: string, options: DialogOptions = {}, answer?: CloseHandler) =>
    kit.open({
      title,
      containerKey,
      controller: inject(['$dialog'], ($dialog) =>
        $dialog.setCloseHandler((request) => {
          asked.push(`${title}: ${request.isSubmit ? 'submit' : 'cancel'}, ${request.reasonToClose}`);
          // An answer that calls neither resolve nor reject refuses the request, and the page
          // stays open.
          if (answer) return answer(request);
          // By default a submitted page yields its own title, so a result of 'three' shows whose
          // handler produced it.
          return request.isSubmit ? request.resolve(title) : request.reject();
        }),
      ),
      ...options,
    });
  // The service still lists a container while it is leaving, so its pages are skipped here. Titles
  // therefore disappear before the elements do.
  const getTitles = () =>
    kit.service.openDialogContainers$
      .getValue()
      .flatMap(({ controller }) => (controller.isLeaving() ? [] : controller.allDialogs$.getValue().map(({ title }) => title)));
  return { asked, open, getTitles };
}

test('the controls of a modal dialog submit and cancel it', async () => {
  const { open, settle, closed, boxes } = dialogKit();
  // The answer entry of resolve is injected into the controller by its name; the cast to '$log'
  // matters only to the type checker. Submitting passes the injected 42 on as the result.
  const options = {
    title: 'New workspace',
    resolve: { answer: () => 42 },
    controller: inject(['$dialog', 'answer' as '$log'], ($dialog, answer) =>
      $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit ? resolve(answer) : reject())),
    ),
  };
  const first = open(options);
  await settle();
  expect(boxes().text()).toContain('New workspace');
  expect(boxes().attr('role')).toBe('dialog');
  boxes().find('.tavrin-button-primary').trigger('click');
  await closed();
  expect(first.outcome).toEqual({ result: 42 });
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);

  // The same options object is used again to show that a closed dialog does not prevent an equal
  // one from opening.
  const second = open(options);
  await settle();
  boxes().find('.tavrin-ui-dialog__header__left button').trigger('click');
  await settle();
  expect(second.outcome).toEqual({ reason: 'cancel button clicked' });
});

test.each([
  ['escape key pressed', () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
  [
    'state change',
    (kit: ReturnType<typeof dialogKit>) =>
      kit.injector.get('$rootScope').$emit('$stateChangeStart', { name: 'list' }, {}, { name: 'index' }, {}),
  ],
])('a dialog that is still loading does not open after the user has left: %s', async (reason, leave) => {
  const kit = dialogKit();
  kit.injector.get('$templateCache').put('/test/form', '<p>form</p>');
  // Replaced each time the later function runs, so it ends the most recent loading only.
  let finishLoading = (_value?: unknown) => {};
  const later = () =>
    new Promise((resolve) => {
      finishLoading = resolve;
    });
  // The content comes from the template cache, so the unresolved later promise is what keeps the
  // dialog loading.
  const form = { template: undefined, templateUrl: '/test/form', resolve: { later } };
  const left = kit.open(form);
  await kit.settle();
  leave(kit);
  // Loading ends only after the user has left. A dialog that had merely noted the cancellation too
  // late would show up during the following wait.
  finishLoading();
  await kit.settle(100);
  expect([left.outcome, kit.boxes().length]).toEqual([{ reason }, 0]);
  // The abandoned attempt must not block the next one. This call creates a new promise, which the
  // second finishLoading call resolves.
  kit.open(form);
  await kit.settle();
  finishLoading();
  await vi.waitFor(() => expect(kit.boxes().length).toBe(1));
});

test('a page can change the title by which screen readers name the dialog', async () => {
  const { open, settle, boxes } = dialogKit();
  let rename = (_title: string) => {};
  const controller = inject(['$dialog'], ($dialog) => {
    // The method is detached from $dialog and called on its own, so it must not depend on its this
    // value.
    rename = $dialog.setTitle;
  });
  // With the header hidden, the title is expected in the aria-label, which has to follow later
  // changes.
  open({ title: 'Boiler', showHeader: false, controller });
  await settle();
  expect(boxes().attr('aria-label')).toBe('Boiler');
  rename('Boiler room');
  await settle();
  expect(boxes().attr('aria-label')).toBe('Boiler room');
});

test('validates the options before opening a dialog', async () => {
  const { service, settle } = dialogKit();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Options that fail validation throw synchronously, while a toggleElement that matches nothing,
  // like the empty array below, rejects the promise returned by open. Callers need to handle both.
  expect(() => service.createDialog({ mode: 'window' as 'modal' }).open()).toThrow('mode did not pass custom check');
  expect(() => service.createDialog({ mode: 'dropdown' }).open()).toThrow('toggleElement');
  const failure = vi.fn();
  service
    .createDialog({ mode: 'dropdown', toggleElement: [] as any })
    .open()
    .catch(failure);
  await settle();
  expect(failure).toHaveBeenCalledWith(new Error('toggleElement could not be found.'));
  expect(document.querySelector('tavrin-ui-dialog')).toBe(null);
});

test('cancelling the first page cancels all pages from the top; pages that refuse stay open', async () => {
  const kit = dialogKit();
  const { open, asked, getTitles } = pagesOf(kit);
  const first = open('one');
  await kit.settle();
  // This handler does nothing, which counts as a refusal.
  open('two', {}, () => {});
  open('three');
  await kit.settle();
  expect(getTitles()).toEqual(['one', 'two', 'three']);
  first.cancel('enough');
  await kit.settle();
  // The request to the lowest page reaches the highest first, with the same reason. The refusal of
  // 'two' does not stop the request from reaching 'one', which closes beneath it.
  expect(asked).toEqual(['three: cancel, enough', 'two: cancel, enough', 'one: cancel, enough']);
  expect(getTitles()).toEqual(['two']);
  expect(first.outcome).toEqual({ reason: 'enough' });
});

test('while a page is closing, further requests are ignored', async () => {
  const kit = dialogKit();
  const { open, asked } = pagesOf(kit);
  let save = () => {};
  const saving = new Promise<void>((resolve) => {
    save = resolve;
  });
  // The handler returns a promise that stays pending until save is called, so the page is closing,
  // with a spinner, for all that time.
  const page = open('form', {}, ({ resolve }) => saving.then(() => resolve('saved')));
  await kit.settle();
  page.submit('first');
  await kit.settle();
  page.submit('second');
  page.cancel('third');
  expect(kit.boxes().find('.tvi-spinner').length).toBe(1);
  save();
  await kit.settle();
  // The later submit and cancel are dropped rather than queued: the handler ran once, and the
  // result is that of the first request.
  expect(asked).toEqual(['form: submit, first']);
  expect(page.outcome).toEqual({ result: 'saved' });
});

test('a new details page replaces the previous ones beside the master page, and closing the last one closes the master page', async () => {
  const kit = dialogKit();
  const { open, asked, getTitles } = pagesOf(kit);
  const master = open('master', { useAsMaster: true });
  await kit.settle();
  open('members');
  open('member');
  await kit.settle();
  // Details pages give way from the top, so 'member' is asked before 'members', while the master
  // page is not asked at all.
  const fields = open('fields', { useAsDetails: true });
  await kit.settle();
  expect(asked).toEqual(['member: cancel, replaced details dialogs', 'members: cancel, replaced details dialogs']);
  expect(getTitles()).toEqual(['master', 'fields']);
  expect(kit.boxes().find('.tavrin-ui-dialog__master > [dialog-id]').length).toBe(1);
  open('field');
  await kit.settle();
  // clicking the highlighted row returns to its page
  fields.submit('toggle button clicked');
  await kit.settle();
  // With this reason, submitting a page that lies below another closes the page above it and
  // leaves the page itself open.
  expect(getTitles()).toEqual(['master', 'fields']);
  // Now 'fields' is the top page, so the submit closes it with its own result. The master page is
  // left without details and is cancelled with the same reason, so it gets no result.
  fields.submit('done');
  await kit.settle();
  expect(fields.outcome).toEqual({ result: 'fields' });
  expect(master.outcome).toEqual({ reason: 'done' });
});

test('a details page that refuses to close stays below the new one; on small screens a master page is a normal one', async () => {
  const kit = dialogKit();
  const wide = pagesOf(kit);
  wide.open('master', { useAsMaster: true });
  await kit.settle();
  // Refuses every request, including the one caused by the details page opened next.
  wide.open('draft', {}, () => {});
  await kit.settle();
  wide.open('fields', { useAsDetails: true });
  await kit.settle();
  expect(wide.getTitles()).toEqual(['master', 'draft', 'fields']);

  const small = dialogKit({}, { width: 600, height: 800 });
  pagesOf(small).open('master', { useAsMaster: true });
  await small.settle();
  // At a width of 600 the useAsMaster option has no effect on the container, which reports no
  // master page.
  expect(small.service.openDialogContainers$.getValue()[0].controller.masterDialog$.getValue()).toBe(undefined);
});

test('the last page of a wizard submits all pages, and a page that is added too late opens in a new container', async () => {
  const kit = dialogKit();
  const { open, asked, getTitles } = pagesOf(kit);
  const pages = [];
  for (const title of ['one', 'two', 'three']) {
    pages.push(open(title, { isWizard: true }));
    await kit.settle();
  }
  // Only the handler of the last page is asked. Its result, 'three', becomes the outcome of the
  // two pages before it as well, without their handlers running.
  pages[2].submit('finish');
  await kit.settle();
  expect(pages.map(({ outcome }) => outcome)).toEqual(Array(3).fill({ result: 'three' }));
  expect(asked).toEqual(['three: submit, finish']);

  // the container is still being closed
  expect(document.querySelectorAll('tavrin-ui-dialog').length).toBe(1);
  // The key is the same, but the container is already leaving, so the page must not join it and
  // vanish with it. After closed, the one remaining element is the new container.
  const late = open('late');
  await kit.closed();
  expect(getTitles()).toEqual(['late']);
  expect(document.querySelectorAll('tavrin-ui-dialog').length).toBe(1);
  late.cancel('bye');
  await kit.settle();
  expect(late.outcome).toEqual({ reason: 'bye' });
});

test('a wizard whose last page is cancelled, and then saved when the user is asked, ends with the result of that page', async () => {
  const kit = dialogKit();
  const { open, getTitles } = pagesOf(kit);
  const pages = [open('kind', { isWizard: true })];
  await kit.settle();
  pages.push(open('discarded', { isWizard: true }));
  await kit.settle();
  // Cancelling the top page of a wizard goes back one step: 'kind' stays open and its outcome
  // stays undecided.
  pages[1].cancel('escape');
  await kit.settle();
  expect(getTitles()).toEqual(['kind']);

  pages.push(
    open('saved', { isWizard: true }, async ({ resolve }) => {
      // Resolves later than the call, as a handler does that first waits for the user's reply.
      await Promise.resolve();
      resolve('question');
    }),
  );
  await kit.settle();
  pages[2].cancel('escape');
  await kit.closed();
  // What counts is how the handler answers, not how it was asked: the cancel request ends in
  // resolve, so the wizard is submitted. 'kind' receives 'question' too, while 'discarded' keeps
  // the reason it was closed with earlier.
  expect(pages.map(({ outcome }) => outcome)).toEqual([{ result: 'question' }, { reason: 'escape' }, { result: 'question' }]);
  expect(getTitles()).toEqual([]);
});

test('the back button submits a page with settings, and cancels a page with an action', async () => {
  const kit = dialogKit();
  const { open, asked, getTitles } = pagesOf(kit);
  open('settings');
  await kit.settle();
  for (const [title, options] of Object.entries({ choice: {}, role: { isAction: true } })) {
    open(title, options);
    await kit.settle();
    kit.boxes().find('.tvi-scroll-left').trigger('click');
    await kit.settle();
  }
  // Taking the entries out with splice empties the record, so the check at the end sees only what
  // happened to 'group'.
  expect(asked.splice(0)).toEqual(['choice: submit, back button clicked', 'role: cancel, back button clicked']);
  expect(getTitles()).toEqual(['settings']);

  const group = open('group', { isAction: true });
  await kit.settle();
  // Although submit is called, the page is an action, and this reason turns the request into a
  // cancel.
  group.submit('toggle button clicked');
  await kit.settle();
  expect(asked).toEqual(['group: cancel, toggle button clicked']);
});

test('a click outside does not close a form with typed text, nor the pages below it', async () => {
  const kit = dialogKit();
  const { open, getTitles } = pagesOf(kit);
  const clickOutside = async () => {
    // ignore clicks just after the dialog has opened
    await kit.settle(500);
    // The whole press is imitated, because a click event alone would lack the mousedown and
    // mouseup that come before it in a browser.
    for (const type of ['mousedown', 'mouseup', 'click']) document.body.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    await kit.closed();
    return getTitles();
  };
  const type = (text: string) => {
    const field = kit.boxes().find('input:last').last()[0] as HTMLInputElement;
    field.focus();
    field.value = text;
    // Setting the value from a script fires no event, so the input event has to be sent by hand.
    field.dispatchEvent(new Event('input', { bubbles: true }));
  };
  open('hub', { isForm: false });
  await kit.settle();
  open('field', { isForm: true, template: '<input value="Notes">' });
  await kit.settle();
  type('Minutes');
  // 'Minutes' differs from the initial 'Notes', so the form stays, and so does 'hub' below it,
  // although that page is no form itself.
  expect(await clickOutside()).toEqual(['hub', 'field']);
  // nothing has changed
  type('Notes');
  expect(await clickOutside()).toEqual([]);

  // the page has already asked the user or keeps the text, or the text was only a search
  open('asks', { isForm: true, template: '<input>' }, async ({ reject }) => {
    await Promise.resolve();
    reject();
  });
  await kit.settle();
  type('text');
  expect(await clickOutside()).toEqual([]);
  open('keeps', { isForm: true, template: '<input>' }, ({ rejectWithoutQuestion }) => rejectWithoutQuestion());
  await kit.settle();
  type('text');
  expect(await clickOutside()).toEqual([]);
  open('search', { isForm: true, template: '<input role="searchbox">' });
  await kit.settle();
  type('text');
  expect(await clickOutside()).toEqual([]);
});

test('a second click while a dialog loads does not open it twice', async () => {
  const kit = dialogKit();
  kit.injector.get('$templateCache').put('/test/form', '<p>form</p>');
  const form = {
    template: undefined,
    templateUrl: '/test/form',
    title: 'New workspace',
    resolve: { later: () => new Promise((load) => setTimeout(load, 50)) },
  };
  // All three calls happen before anything has loaded. The second equals the first and is
  // cancelled as if a toggle button had been clicked again; the third differs in its title and
  // opens.
  const [first, second, other] = [kit.open(form), kit.open(form), kit.open({ ...form, title: 'New list' })];
  await kit.settle(100);
  expect(kit.boxes().length).toBe(2);
  expect([first.outcome, second.outcome]).toEqual([{}, { reason: 'toggle button clicked' }]);
  for (const dialog of [first, other]) dialog.cancel();
  await kit.closed();
  kit.open(form);
  await kit.settle(100);
  expect(kit.boxes().length).toBe(1);
  // the next step of a fast user may look the same
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  kit.open(form);
  await kit.settle(100);
  expect(kit.boxes().length).toBe(2);
});

test('Escape closes one dialog at a time, and global shortcuts still work', async () => {
  const kit = dialogKit();
  const events = kit.injector.get('TavrinGlobalEventService');
  // A list behind the dialogs holds the keys at first. Open dialogs take plain keys such as x from
  // it, but Ctrl+K still gets through, and access returns once the last dialog is gone.
  events.requestExclusiveKeyListenerAccess('list');
  const { open, getTitles } = pagesOf(kit);
  open('one');
  await kit.settle();
  open('two');
  open('menu', { containerKey: 'menu' });
  await kit.settle();
  const key = (options: KeyboardEventInit) => new KeyboardEvent('keydown', options);
  expect(events.hasKeyListenerAccess('list', key({ key: 'x' }))).toBe(false);
  expect(events.hasKeyListenerAccess('list', key({ key: 'k', keyCode: 75, ctrlKey: true }))).toBe(true);
  // The titles left after each Escape: first the menu closes, being the latest container, then
  // 'two', then 'one'.
  for (const rest of [['one', 'two'], ['one'], []]) {
    kit.press('Escape', 27);
    await kit.closed();
    expect(getTitles()).toEqual(rest);
  }
  expect(events.hasKeyListenerAccess('list', key({ key: 'x' }))).toBe(true);
});

test('nothing behind a modal dialog can be used except toasts, and the focus is restored', async () => {
  const kit = dialogKit();
  document.body.innerHTML =
    '<main><button>Open</button><div><div class="tavrin-ui-toasts-container"><button>Undo</button></div></div></main>';
  const [opener, undo] = document.querySelectorAll('button');
  // Tries to focus the element and then puts the focus back, so that one check does not influence
  // the next.
  const canFocus = (element: HTMLElement) => {
    const { activeElement } = document;
    element.focus();
    const isFocused = document.activeElement === element;
    (activeElement as HTMLElement).focus();
    return isFocused;
  };
  opener.focus();
  const form = kit.open({ template: '<input><button>Ask</button>' });
  await kit.settle();
  const ask = kit.boxes().find('button:contains("Ask")')[0];
  expect(kit.boxes()[0].contains(document.activeElement)).toBe(true);
  // The toast button lies inside the same main element as the opener, so the page cannot be
  // blocked as a whole; the path to the toasts must stay usable.
  expect([opener, undo, ask].map(canFocus)).toEqual([false, true, true]);

  ask.focus();
  const question = kit.open({ mode: 'alert' });
  await kit.settle();
  expect([opener, undo, ask].map(canFocus)).toEqual([false, true, false]);
  // the lower dialog closes first, and the page remains covered
  form.cancel();
  await kit.closed();
  // The alert is still open, so closing the form must not release the page that both dialogs
  // cover.
  expect(canFocus(opener)).toBe(false);
  question.cancel();
  await kit.settle();
  expect([opener, undo].map(canFocus)).toEqual([true, true]);
});

test('the focus is restored, and the caller has the result, before the next key after Escape', async () => {
  const { open, settle, press, closed } = dialogKit();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  // The outcome is taken out while still empty and read again below, which works because the same
  // object is filled in later.
  const { outcome } = open();
  await settle();
  expect(document.activeElement).not.toBe(field);
  press('Escape', 27);
  // browsers may handle input before timers
  for (let turn = 0; turn < 50; turn += 1) await null;
  expect(document.activeElement).toBe(field);
  expect(outcome.reason).toBe('escape key pressed');
  await closed();
});

test('a closing dialog cannot take the focus again, for example by a delayed autofocus', async () => {
  const kit = dialogKit();
  document.body.innerHTML = '<input>';
  const field = document.querySelector('input')!;
  const dialog = kit.open({ template: '<textarea></textarea>' });
  await kit.settle();
  let focused: Element | null = null;
  // The observer runs as soon as the leave class is set, which is the earliest moment of closing
  // at which a delayed autofocus could strike.
  new MutationObserver((_, observer) => {
    const own = document.querySelector<HTMLElement>('.tavrin-ui-dialog-window--leave textarea');
    if (!own) return;
    observer.disconnect();
    field.focus();
    own.focus();
    focused = document.activeElement;
  }).observe(document.body, { subtree: true, attributes: true });
  dialog.submit();
  await kit.closed();
  expect(focused).toBe(field);
});

test('clicks pass through a closing dialog to the page, except for the second half of a double click', async () => {
  const kit = dialogKit();
  // The button fills the window, so the element found at a point is the button unless a dialog
  // covers it.
  document.body.innerHTML = '<button style="position: fixed; inset: 0">Page</button>';
  const button = document.querySelector('button')!;
  const clicked = vi.fn();
  button.addEventListener('click', clicked);
  const dialog = kit.open();
  await kit.settle();
  const atPoint = () => document.elementFromPoint(5, 5);
  const reached: unknown[] = [atPoint() === button];
  new MutationObserver((_, observer) => {
    if (!document.querySelector('.tavrin-ui-dialog-window--leave')) return;
    observer.disconnect();
    reached.push(atPoint() === button);
    // The detail of a mouse event is its click count: 1 for a single click, 2 for the second half
    // of a double click. The total of clicks that reached the button is recorded after each press.
    const click = (detail: number) => {
      for (const type of ['mousedown', 'mouseup', 'click']) button.dispatchEvent(new MouseEvent(type, { bubbles: true, detail }));
      reached.push(clicked.mock.calls.length);
    };
    // mouseup of the press that closed the dialog
    click(1);
    button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    click(2);
    click(1);
  }).observe(document.body, { subtree: true, attributes: true });
  dialog.submit();
  await kit.closed();
  // The dialog covers the button while open, false, and no longer when leaving, true. The first
  // click comes before any new pointerdown and is swallowed, 0; after the pointerdown the second
  // half of a double click is swallowed as well, 0; the plain click arrives, 1.
  expect(reached).toEqual([false, true, 0, 0, 1]);
});

test('a confirmation can still be used when a dialog opens below it', async () => {
  const kit = dialogKit();
  const question = kit.open({ mode: 'alert' });
  await kit.settle();
  kit.open();
  await kit.settle();
  const areInert = () => [...document.querySelectorAll<HTMLElement>('tavrin-ui-dialog')].map(({ inert }) => inert);
  // In document order the alert comes first. The dialog opened after it is the inert one, so being
  // newer does not put it on top.
  expect(areInert()).toEqual([false, true]);
  question.cancel();
  await kit.closed();
  expect(areInert()).toEqual([false]);
});

test('pages keep typed text and the focus', async () => {
  const kit = dialogKit();
  const { open } = pagesOf(kit);
  open('one', { template: '<input>' });
  await kit.settle();
  const field = kit.boxes().find('input').val('Winter')[0] as HTMLInputElement;
  field.focus();
  const next = open('two');
  await kit.settle();
  expect(document.activeElement).not.toBe(field);
  expect(kit.boxes().text()).toContain('two');
  next.cancel();
  await kit.settle();
  // Comparing the element itself shows that the page was kept while covered, not rendered anew,
  // which would have lost the typed text.
  expect(document.activeElement).toBe(field);
  expect(field.value).toBe('Winter');
});

test('a page that is still sliding out is removed when another one opens', async () => {
  const kit = dialogKit();
  const { open } = pagesOf(kit);
  open('one');
  await kit.settle();
  const openFilter = () => open('two', { template: '<p class="filter">Dairy</p>' });
  const filter = openFilter();
  await kit.settle();
  filter.cancel();
  // A wait of 0 ends while the cancelled page is still in the document, so the next page opens
  // during the slide.
  await kit.settle(0);
  openFilter();
  await kit.settle(0);
  expect(kit.boxes().find('.filter')).toHaveLength(1);
});

test('a page that is still sliding out cannot take the focus or receive keys', async () => {
  const kit = dialogKit();
  const { open } = pagesOf(kit);
  const first = open('one');
  await kit.settle();
  const search = open('two', { template: '<input tavrin-ui-input>' });
  await kit.settle();
  search.cancel();
  await kit.settle(0);
  // Focusing the input of the leaving page must have no effect; if it requested exclusive keys
  // now, that request could outlive the dialog and would show in the last check.
  document.querySelector<HTMLElement>('.tavrin-ui-dialog__page--leaving input')!.focus();
  first.cancel();
  await kit.closed();
  expect(kit.injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(false);
});

test('a click outside closes the top dialog, but not right after it has opened', async () => {
  const kit = dialogKit();
  document.body.innerHTML = '<p>page</p><p keep-dialogs-open-on-click>toast</p>';
  const [page, toast] = document.querySelectorAll('p');
  const click = async (element: Element) => {
    for (const type of ['mousedown', 'mouseup', 'click']) element.dispatchEvent(new MouseEvent(type, { bubbles: true, detail: 1 }));
    await kit.settle();
  };
  // With the clock stopped at 1000, the dialogs open and receive the first click at the same
  // moment, so it is ignored. At 1600 they have been open for 600 ms, and a click counts.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000);
  const lower = kit.open();
  await kit.settle();
  const upper = kit.open({ mode: 'overlay' });
  await kit.settle();
  await click(page);
  expect(upper.outcome).toEqual({});
  clock.mockReturnValue(1600);
  // Enough time has passed here, so it is the attribute on the toast that keeps the dialog open.
  await click(toast);
  expect(upper.outcome).toEqual({});
  await click(page);
  expect(upper.outcome).toEqual({ reason: 'click outside' });
  expect(lower.outcome).toEqual({});
});

test('navigation closes a dialog unless it is configured otherwise', async () => {
  const kit = dialogKit();
  // Returns false for a change to 'list', so this dialog survives both navigations below.
  const stays = kit.open({ shouldCloseOnStateChange: ({ toState }) => toState.name !== 'list' });
  const goes = kit.open();
  await kit.settle();
  const $rootScope = kit.injector.get('$rootScope');
  // The custom option in the last argument keeps even a dialog with default settings open. The
  // second event lacks it and closes that dialog.
  $rootScope.$emit('$stateChangeStart', { name: 'list' }, { v: 'view' }, { name: 'list' }, {}, { custom: { keepsDialogsOpen: true } });
  await kit.settle();
  expect(goes.outcome, 'the screen has completed its URL').toEqual({});
  $rootScope.$emit('$stateChangeStart', { name: 'list' }, {}, { name: 'index' }, {});
  await kit.settle();
  expect(stays.outcome).toEqual({});
  expect(goes.outcome).toEqual({ reason: 'state change' });
});
