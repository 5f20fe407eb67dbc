import { expect, test } from 'vitest';
import { quietTimeOf } from '../../../tests/fixtures/speed';
import { toPlainText, withoutEmphasis } from './plainText';

test.each([
  ['**Bold** and _soft_ with `code`', 'Bold and soft with code'],
  ['# A **head _line_**\n\n- [x] one\n- two\n> three', 'A head line one two three'],
  ['[The plan](https://x.test/a_b_c "Plan") ==now== ~~then~~', 'The plan now then'],
  // characters that are no markup
  ['2 * 3 * 4 = snake_case_name, `a_b_ **c**` \\*here\\*', '2 * 3 * 4 = snake_case_name, a_b_ **c** *here*'],
  ['a == b and c == d, 5. May', 'a == b and c == d, 5. May'],
  ['```js\ncode\n```', 'code'],
  // links to files, and other markup that contains them
  [
    'see <a href="/x" tavrin-inline="y">R&amp;D *plan*.pdf</a><br>or <https://x.test>, 1 < 2 > 0',
    'see R&D plan.pdf or <https://x.test>, 1 < 2 > 0',
  ],
  ['```html\n<b>&amp;</b>\n```\n`<i>`', '<b>&amp;</b> <i>'],
])('markdown: %s', (markdown, expected) => {
  expect(toPlainText(markdown, 'markdown')).toBe(expected);
  expect(toPlainText(markdown, 'plain')).toBe(markdown);
});

test('removes only the marks around words', () => {
  const typed = '1. **until *Friday*** & ~~no~~ `<b>` snake_case 5*3*2 * 3 * https://x.test/_a_?b=**c**';
  expect(withoutEmphasis(typed)).toBe('1. until Friday & no `<b>` snake_case 5*3*2 * 3 * https://x.test/_a_?b=**c**');
});

test('removes the tags from HTML', () => {
  expect(toPlainText('<p>Bread<br>&amp;&nbsp;<b>butter</b></p>', 'html')).toBe('Bread & butter');
});

test('converts a long text quickly', () => {
  const marks = ['*', '_', '`', '[', '**a ', '_a ', '- ', '![', '==a', '<a ', '<!--', '```a\n'];
  const time = quietTimeOf(() => {
    for (const mark of marks) {
      toPlainText(mark.repeat(20_000), 'markdown');
      withoutEmphasis(mark.repeat(20_000));
    }
  });
  expect(time).toBeLessThan(2000);
});
