/*
 * Runs the picker directive in a real document and checks it through keys, clicks and digests.
 * Each test calls showPicker for a compiled picker with one day focused, then reads the label of
 * the focused element or the bound value. The shared close variable holds the release function of
 * the latest picker, which runs after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type Moment, moment } from '../../shared/dateTime';
import { dialogKit } from '../../ui/testing/dialogs';
import { draw } from '../../ui/testing/kit';
import '../../ui/dialogs';
import '../../ui/shortcuts';
import '../dateControlService';
import 'virtual:tavrin:folder:/src/controls/dateTimePicker';

let close = () => {};
afterEach(() => close());

function showPicker(options: object, start: string) {
  const { injector } = dialogKit({
    AuthenticationService: { getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' }) },
    TavrinLanguageService: { getSelectedLanguage: () => ({ momentKey: 'en' }) },
  });
  // The directive belongs to a lazy module, so its module has to be loaded into the injector
  // before the markup is compiled.
  (injector as unknown as angular.auto.IInjectorService).loadNewModules(['kelbro.ui.controls', 'tavrin.controls.dateTimePicker']);
  const field: { value: Moment; min?: Moment } = { value: moment(start) };
  const markup =
    '<div kelbro-ui-date-time-picker="options" datetimepicker-format="date" min-date="field.min" ng-model="field.value"></div>';
  const { element, digest, release } = draw(injector, markup, { options, field });
  close = release;
  // Buttons start with tabindex -1 and only the cursor's button gets 0, so a date picker yields
  // one element here.
  const tabStops = () => [...element[0].querySelectorAll<HTMLElement>('button:not([tabindex="-1"])')];
  tabStops()[0].focus();
  return {
    field,
    digest,
    tabStops,
    /** Returns the name of the element that has the focus afterwards. */
    press(key: string) {
      // Each key redraws the grid and replaces its buttons, so the focused element is looked up
      // again after the event.
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      return document.activeElement?.ariaLabel;
    },
    pickFocused() {
      // The click reaches the model through $evalAsync, so the value is only current after the
      // digest.
      (document.activeElement as HTMLElement).click();
      digest();
      return field.value.format('YYYY-MM-DD');
    },
  };
}

// January 8, 2024 is a Monday, the first column of the week, so Home stays there.
test('the days are a single Tab stop, and the arrow keys move across months without selecting a day', () => {
  const picker = showPicker({}, '2024-01-31');
  expect(['ArrowRight', 'ArrowDown', 'PageUp', 'Home'].map(picker.press)).toEqual([
    'February 1, 2024',
    'February 8, 2024',
    'January 8, 2024',
    'January 8, 2024',
  ]);
  expect([picker.tabStops().length, picker.field.value.date()]).toEqual([1, 31]);
  expect(picker.pickFocused()).toBe('2024-01-08');
});

test('the view mode "months" selects a month', () => {
  const picker = showPicker({ viewMode: 'months', format: 'YYYY-MM' }, '2024-11-01');
  // The months form three columns, so ArrowDown adds three months: November 2024 becomes February
  // 2025.
  expect(['ArrowDown', 'ArrowLeft'].map(picker.press)).toEqual(['Feb 2025', 'Jan 2025']);
  expect(picker.pickFocused()).toBe('2025-01-01');
});

test('a minimum changes an earlier value, and limits the arrow keys', () => {
  const picker = showPicker({}, '2024-03-05');
  picker.field.min = moment('2024-03-10');
  picker.digest();
  expect(picker.field.value.format('YYYY-MM-DD')).toBe('2024-03-10');
  // A week up would be March 3, which is before the minimum, so the cursor stops at the minimum.
  expect(picker.press('ArrowUp')).toBe('March 10, 2024');
});

test('the mark of the current day follows midnight while the picker is open', () => {
  // The clock is faked before the picker exists, so that an interval started while drawing is a
  // fake one too.
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 23, 59), toFake: ['Date', 'setInterval', 'clearInterval'] });
  showPicker({}, '2024-05-02');
  vi.setSystemTime(new Date(2024, 4, 16, 0, 1));
  vi.advanceTimersByTime(10_000);
  expect([...document.querySelectorAll('.tavrin-date-time-picker__day--today')].map(({ ariaLabel }) => ariaLabel)).toEqual([
    'May 16, 2024',
  ]);
  // The redraw replaces the focused button, and the focus has to return to the cursor's day.
  expect(document.activeElement?.ariaLabel).toBe('May 2, 2024');
  vi.useRealTimers();
});
