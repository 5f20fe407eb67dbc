/*
 * Checks where a dropdown ends up around its toggle by laying out real elements in a page of fixed
 * size and reading back the inline styles and arrow classes. Each case gives the toggle's corner
 * and, if needed, the dropdown's size and options that override the defaults. The result depends
 * on measured sizes, so the elements have to be in the document before the positioning function
 * runs.
 */
import { afterEach, expect, test } from 'vitest';
import { angular } from '../../framework/angular';
import { kitInjector } from '../testing/kit';
import './dropdownPositioning';

afterEach(() => document.body.replaceChildren());

interface Case {
  toggle: [left: number, top: number];
  box?: [width: number, height: number];
  options?: object;
  /**
   * Compared by name, so styles left out here are not checked. In the first case, top is 100 + 20
   * + 15 = 135, and the 650 free pixels below are cut to the limit of 450.
   */
  place: Record<string, string>;
  /**
   * Sides in the order in which their classes are added, vertical first. If left out, no arrow
   * class may be present.
   */
  arrow?: string;
}

// the page has 1000 by 800 pixels, and the toggle 100 by 20
test.each<Case>([
  { toggle: [100, 100], place: { left: '100px', right: 'auto', top: '135px', bottom: 'auto', maxHeight: '450px' }, arrow: 'top left' },
  { toggle: [800, 700], place: { left: 'auto', right: '100px', top: 'auto', bottom: '115px' }, arrow: 'bottom right' },
  { toggle: [3, 100], options: { showDropdownArrow: false }, place: { left: '5px', top: '125px' } },
  { toggle: [100, 100], options: { coverUpToggleElement: true }, place: { top: '100px' } },
  // there are 300 pixels below and 480 above, so a box of 300 pixels opens above
  { toggle: [100, 480], box: [200, 300], options: { preferredDropdownPositionY: 'bottom' }, place: { top: 'auto' }, arrow: 'bottom left' },
  {
    toggle: [100, 480],
    box: [200, 299],
    options: { preferredDropdownPositionY: 'bottom' },
    place: { top: '515px', maxHeight: '270px' },
    arrow: 'top left',
  },
  { toggle: [100, 100], box: [150, 100], options: { preferredDropdownPositionX: 'left' }, place: { left: '100px' }, arrow: 'top left' },
  { toggle: [100, 100], options: { maxWidthInDropdownMode: 350 }, place: { maxWidth: '350px' }, arrow: 'top left' },
])('for a toggle at $toggle with $options, the dropdown is at $place', ({ toggle, box = [200, 100], options, place, arrow }) => {
  // Fixes the rectangle that the free space is measured against, whatever the size of the browser
  // window.
  const body = { position: 'absolute', margin: '0', left: '0', top: '0', width: '1000px', height: '800px' };
  Object.assign(document.body.style, body);
  const add = ([left, top]: number[], [width, height]: number[]) =>
    angular
      .element('<div></div>')
      .css({ position: 'absolute', left, top, width, height, boxSizing: 'border-box' })
      .appendTo(document.body) as JQLite;
  const dropdownElement = add([0, 0], box);
  kitInjector().get('tavrinUiDialogDropdownPositioning')({
    toggleElement: add(toggle, [100, 20]),
    dropdownElement,
    showDropdownArrow: true,
    coverUpToggleElement: false,
    maxHeightInDropdownMode: 450,
    maxWidthInDropdownMode: null,
    ...options,
  });
  const { style, classList } = dropdownElement[0];
  expect(Object.fromEntries(Object.keys(place).map((name) => [name, style[name as 'left']]))).toEqual(place);
  const sides = [...classList].flatMap((name) => name.match(/(?<=--arrow-).+/) ?? []);
  expect(sides.join(' ')).toBe(arrow ?? '');
  document.body.removeAttribute('style');
});
