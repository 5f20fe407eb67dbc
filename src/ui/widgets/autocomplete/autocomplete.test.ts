/*
 * Types into a real editable field in the browser and checks which suggestions the autocomplete
 * menu shows, where it appears and when it gives the keys back. `start` builds the injector, the
 * field and the autocomplete for one test, and returns helpers that read the menu from the
 * document. What is typed reaches `getSuggestions`, and selecting a row leads through `onSelect`
 * to `write`, which changes the field. The menu is drawn with a delay, so most checks retry until
 * it has caught up. The last test needs no page, because it only calculates positions.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ObservableValue } from '../../../binding/observableValue';
import '../../../framework/styleSheets';
import type { AutocompleteConfiguration, AutocompleteState } from '../../contracts';
import { draw, kitInjector } from '../../testing/kit';
import '../list';
import '../scrollpane';
import './tavrinUiAutocomplete.dialogs';
import { placeMenu } from './placement';

let release = () => {};
// The arrow function looks up `release` when a test ends. Passing `release` itself would register
// the empty function for good.
afterEach(() => release());

const people = ['Ada', 'Alan', 'Anita', 'Barbara'];

/** Suggests people after an "@", and inserts the name of the selected one. */
async function start(more: Partial<AutocompleteConfiguration> = {}, provide = {}) {
  // `provide` is spread last, so a test can add or replace values, as the phone test does.
  const injector = kitInjector({
    globals: { isMobileApp: false },
    mobileAppIsPaused$: ObservableValue(false),
    $sanitize: (html: string) => html.replaceAll(/<script.*?<\/script>/g, ''),
    ...provide,
  });
  const page = draw(
    injector,
    '<div contenteditable="true" style="position: fixed; left: 40px; top: 30px; width: 300px; white-space: pre-wrap"></div>',
  );
  const { element } = page;
  const write = vi.fn((name: string) => void element.text(element.text().replace(/@\w*$/, name)));
  const getSuggestions = ({ text, caretPosition }: AutocompleteState) => {
    // Without an "@" word right before the caret, `query` is undefined. A lone "@" is a query too,
    // and matches everyone.
    const [query] = /@\w*$/.exec(text.slice(0, caretPosition)) ?? [];
    if (!query) return [];
    return people
      .filter((name) => name.toLowerCase().startsWith(query.slice(1)))
      .map((name) => ({ key: name, title: name, characterIndexForPositioning: caretPosition - query.length, onSelect: () => write(name) }));
  };
  const autocomplete = injector.get('TavrinUiAutocomplete')({ element, getSuggestions, ...more });
  release = () => {
    autocomplete.destroy();
    page.release();
  };
  const rows = () => [...document.querySelectorAll<HTMLElement>('.tavrin-ui-autocomplete .tavrin-ui-list__row')];
  await userEvent.click(element[0]);
  return {
    ...page,
    injector,
    write,
    autocomplete,
    // Is null while the menu is closed, despite the type. Tests rely on that.
    menu: () => document.querySelector<HTMLElement>('.tavrin-ui-autocomplete')!,
    rows,
    shows: (names: string[]) => vi.waitFor(() => expect(rows().map((row) => row.textContent!.trim())).toEqual(names)),
    selects: (name: string) =>
      vi.waitFor(() => expect(document.querySelector('.tavrin-ui-list__row--selected')?.textContent?.trim()).toBe(name)),
  };
}

test('suggestions match the text, can be selected with the arrow keys, and receive the keys while the menu is open', async () => {
  const onToggle = vi.fn();
  const { element, shows, selects, write, injector, menu, autocomplete } = await start({ onToggle });
  const events = injector.get('TavrinGlobalEventService');
  await userEvent.keyboard('hi @a');
  await shows(['Ada', 'Alan', 'Anita']);
  await vi.waitFor(() => expect(events.hasKeyListenerAccess('tavrin-ui-autocomplete')).toBe(true));
  const { left, top } = menu().getBoundingClientRect();
  expect(top).toBeGreaterThan(45);
  await selects('Ada');
  // Going up from the first row wraps to the last one, so the two steps down afterwards lead
  // through Ada to Alan.
  await userEvent.keyboard('{ArrowUp}');
  await selects('Anita');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await selects('Alan');
  await userEvent.keyboard('n');
  await shows(['Anita']);
  expect(menu().getBoundingClientRect().left).toBe(left);

  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(element.text()).toBe('hi Anita'));
  expect([write.mock.calls, menu(), autocomplete.isOpen$.getValue()]).toEqual([[['Anita']], null, false]);
  await vi.waitFor(() => expect(events.isExclusiveKeyListenerAccessRequested()).toBe(false));
  // Exactly two calls: narrowing the list from three names to one does not count as opening again.
  expect(onToggle.mock.calls).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('a click selects a suggestion and keeps the focus; Escape and leaving the field close the menu', async () => {
  const { element, shows, rows, menu } = await start();
  await userEvent.keyboard('@b');
  await shows(['Barbara']);
  await userEvent.click(rows()[0]);
  await vi.waitFor(() => expect(element.text()).toBe('Barbara'));
  expect(document.activeElement).toBe(element[0]);

  for (const leave of [() => userEvent.keyboard('{Escape}'), () => element[0].blur()]) {
    element.text('');
    element[0].focus();
    await userEvent.keyboard('@a');
    await vi.waitFor(() => expect(menu()).toBeTruthy());
    // The next check does not retry, so the menu has to be gone as soon as the action is done.
    await leave();
    expect(menu()).toBeNull();
  }
});

test('shows at most ten suggestions with sanitized HTML; rejects a suggestion without a title', async () => {
  const suggestion = { onSelect: () => {}, titleHtml: '<b>x</b><script>1</script>', subtitle: '<i>y</i>' };
  const { shows, rows, injector } = await start({ getSuggestions: () => Array.from({ length: 12 }, (_, key) => ({ key, ...suggestion })) });
  await userEvent.keyboard('a');
  // Ten of the twelve remain. Each reads "xy", title and subtitle joined, because the script is
  // removed together with its content.
  await shows(Array(10).fill('xy'));
  expect(rows()[0].innerHTML).toContain('<b>x</b>');
  expect(rows()[0].innerHTML).not.toContain('script');

  const element = angular.element('<p>');
  const broken = injector.get('TavrinUiAutocomplete')({ element, getSuggestions: () => [{ key: 1, onSelect() {} }] });
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // `triggerHandler` runs the listeners synchronously, so the error reaches `toThrow`. With
  // simulated typing it would not.
  expect(() => element.triggerHandler('input')).toThrow('Either title or titleHtml have to be set');
  error.mockRestore();
  // `release` only knows the autocomplete made by `start`.
  broken.destroy();
});

test('on a phone the menu is above the given element, and no row is selected', async () => {
  const bar = draw(kitInjector(), '<div style="position: fixed; top: 500px; height: 40px"></div>');
  const { shows, menu } = await start({ getMobileOffsetBottomAnchor: () => bar.element }, { tavrinIsOnMobilePhone: true });
  await userEvent.keyboard('@a');
  await shows(['Ada', 'Alan', 'Anita']);
  await vi.waitFor(() => expect(menu().getBoundingClientRect().bottom).toBe(500));
  expect(document.querySelector('.tavrin-ui-list__row--selected')).toBeNull();

  // the text has got another line
  bar.element.css({ top: '480px' });
  // The menu must follow the bar from 500 to 480 while it is open, so measuring the anchor once is
  // not enough.
  await userEvent.keyboard('l');
  await vi.waitFor(() => expect(menu().getBoundingClientRect().bottom).toBe(480));
  await userEvent.keyboard('{Backspace}');

  // not all rows fit, and the first ones, which are the best suggestions, must be visible
  menu().style.maxHeight = '40px';
  // Leaves a lone "@", which brings all four people back.
  await userEvent.keyboard('{Backspace}');
  await shows(people);
  // Waits for a second frame, so that scrolling that happens after drawing would be noticed.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  expect(menu().scrollTop).toBe(0);
  bar.release();
});

test('the menu stays within the window', () => {
  const app = { width: 1000, height: 800 };
  expect(placeMenu({ left: 100, top: 100 }, app)).toMatchObject({ left: 100, top: 120, bottom: 'auto' });
  // Only 80 pixels would remain below 720, so the menu opens upwards. `bottom` counts from the
  // lower edge of the window: 800 - 700 + 5 = 105.
  expect(placeMenu({ left: 900, top: 700 }, app)).toMatchObject({ left: 735, top: 'auto', bottom: 105 });
  // there is room below for some of the rows
  expect(placeMenu({ left: 100, top: 640 }, app)).toMatchObject({ top: 660, maxHeight: 135 });
});
