import { IntlMessageFormat } from 'intl-messageformat';
import { expect, test } from 'vitest';
import { compileMessage } from './messageFormat';

const ownTexts = Object.values(import.meta.glob('/localization/en/*.json', { eager: true, import: 'default' })).flatMap((texts) =>
  Object.values(texts as Record<string, string>),
);

/** Returns a value for every name that the texts contain. */
const values = (number: number) => new Proxy({}, { has: () => true, get: () => number });

/** Returns the formatted text of both implementations, or that they throw. */
function read(text: string, language: string, given: object) {
  const attempt = (write: () => unknown) => {
    try {
      return String(write());
    } catch {
      return null;
    }
  };
  return [
    attempt(() => compileMessage(text, language)(given as Record<string, unknown>)),
    attempt(() => new IntlMessageFormat(text, language, undefined, { ignoreTag: true }).format(given as any)),
  ];
}

test('formats all texts of the client like the standard implementation', () => {
  const written = ownTexts.filter((text) => /[{}']/.test(text));
  expect(written.length).toBeGreaterThan(100);
  for (const text of written) {
    for (const number of [0, 1, 2, 1234.5]) {
      const [own, standard] = read(text, 'en', values(number));
      expect({ text, own }).toEqual({ text, own: standard });
      expect(own).not.toBe(null);
    }
  }
});

test.each([
  "It''s {name}, isn't it? '{name}' and '{it''s}' and '{open",
  '<b>{ name }</b> 5 # } { name , select , ada {she} other {#}}',
  '{count, plural, =0 {none} one {# day} few {# dni} many {# dní} other {# days}}',
  "{count, plural, offset:1 =1 {only {name}} one {{name} and # other} other {{name}, '#' and # others}}",
  '{count, selectordinal, one {#st} two {#nd} few {#rd} other {#th}}',
  '{count, plural, one {{name, select, ada {her day} other {a day}}} other {{name, select, ada {her # days} other {# days}}}}',
  '{count, number} {count, number, integer} {part, number, percent}',
  '{day, date} {day, date, short} {day, date, full} {day, time} {day, time, short}',
  '{nothing}{missing}',
  '{nothing}|{no}|{yes}',
  '{count, plural, one {# day}',
  '{count, plural, one {# day}}',
  '{name, unknown}',
  '{}',
  '{name',
])('"%s"', (text) => {
  const day = new Date(2024, 1, 29, 15, 4, 5);
  for (const language of ['en', 'de', 'cs', 'ja']) {
    for (const count of [0, 1, 2, 3, 21, 1234567.891]) {
      const given = { count, part: 0.256, name: count % 2 ? 'ada' : 'R&D', day, nothing: null, no: false, yes: 'yes' };
      const [own, standard] = read(text, language, given);
      expect([language, count, own]).toEqual([language, count, standard]);
    }
  }
});
