import { beforeAll, expect, test, vi } from 'vitest';
import type { Injector } from '../../framework/injectables';
import { draw } from '../../framework/testing';
import { type Moment, moment } from '../../shared/dateTime';
import '../dateControlService';
import { controlInjector } from '../testing/controlKit';

let injector: Injector;
beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/dateTimePicker');
  injector = controlInjector({ TavrinLanguageService: { getSelectedLanguage: () => ({ momentKey: 'en' }) } });
  injector.loadNewModules(['tavrin.controls.dateTimePicker']);
});

function show(tag: string, attributes: string, values: { date?: Moment | null; earliest?: Moment } = {}) {
  const page = draw(injector, `<div><${tag} kelbro-ui-date-time-picker ${attributes}></${tag}></div>`, values);
  const chosen = () =>
    page.element
      .find('[aria-pressed=true]')
      .toArray()
      .map(({ textContent }) => textContent);
  return {
    ...page,
    chosen,
    title: () => page.element.find('.tavrin-date-time-picker__head span').text(),
    pick(label: string) {
      page.element
        .find('button')
        .filter((_: number, { ariaLabel, textContent }: any) => ariaLabel === label || textContent === label)[0]
        .click();
      page.digest();
    },
  };
}

test('a day keeps its time, a time its day, and both follow what is set from outside', () => {
  const day = show('div', 'datetimepicker-format="date" ng-model="date"', { date: moment('2024-01-31T10:30') });
  expect([day.title(), day.chosen()]).toEqual(['January 2024', ['31']]);
  day.pick('DATE_AND_TIME.NEXT_MONTH');
  day.pick('February 29, 2024');
  expect((day.scope.date as Moment).format('YYYY-MM-DD')).toBe('2024-02-29');
  day.scope.date = null;
  day.digest();
  expect(day.chosen()).toEqual([]);
  day.release();

  const time = show('div', 'datetimepicker-format="time" ng-model="date"', { date: moment('2024-01-31T10:30') });
  time.pick('14');
  time.pick(':05');
  expect([(time.scope.date as Moment).format('YYYY-MM-DD HH:mm'), time.chosen()]).toEqual(['2024-01-31 14:05', ['14', ':05']]);
  time.release();
});

test('nothing is offered before the earliest day', () => {
  const { element, chosen, release } = show('div', 'datetimepicker-format="date" min-date="earliest" ng-model="date"', {
    date: moment('2024-01-05'),
    earliest: moment('2024-01-10'),
  });
  const offered = element.find('.tavrin-date-time-picker__days button:not(:disabled)').toArray();
  expect([offered[0].textContent, chosen()]).toEqual(['10', ['10']]);
  release();
});

test('a field is read as it is typed; its month turns when a whole date stands there and nobody types', async () => {
  const { element, scope, title, digest, release } = show('input', 'datetimepicker-format="date" ng-model="date"', {
    date: moment('2024-01-05'),
  });
  const input = element.find('input')[0] as HTMLInputElement;
  expect(input.value).toBe('05.01.2024');
  const type = (text: string) => {
    input.value = text;
    input.dispatchEvent(new Event('input', { bubbles: true }));
    digest();
  };
  type('1.5.2024');
  expect([title(), (scope.date as Moment).format('YYYY-MM-DD')]).toEqual(['January 2024', '2024-05-01']);
  await vi.waitFor(() => expect(title()).toBe('May 2024'));
  expect(input.value).toBe('1.5.2024');
  type('');
  expect(scope.date).toBeNull();
  release();
});

test('without a model it says so and shows nothing', () => {
  const error = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const { element, release } = show('div', '');
  expect([error.mock.calls.length, element.find('button').length]).toEqual([1, 0]);
  release();
});
