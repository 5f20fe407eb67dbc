/*
 * Checks that words with partial formatting stay whole, blocks and list items get lines of their
 * own, cells are separated by a space, and line breaks in the source count inside pre.
 */
import { expect, test } from 'vitest';
import { htmlToLines } from './htmlToLines';

test.each([
  ['<div>un<b>believ</b>able<br></div>\n<div><br></div><div>R&amp;D &lt;b&gt;</div>', 'unbelievable\n\nR&D <b>'],
  ['<ol><li>Boat<ul><li>Oars</li></ul></li><li>Map</li></ol>1 < 2', 'Boat\nOars\nMap\n1 < 2'],
  ['<p class="x">a\n b</p><pre><code>if x:\n  y</code></pre><table><tr><td>1</td><td>2</td></tr></table>', 'a b\nif x:\n  y\n1 2'],
])('the lines of %j are %j', (html, lines) => {
  expect(htmlToLines(html)).toBe(lines);
});
