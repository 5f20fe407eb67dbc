import { expect, test, vi } from 'vitest';
import { chooseFitting, droppedClass, fitValues, stopFittingValues } from './fitValues';

// category, date, person, note, second category
const values = [
  { width: 50, importance: 5 },
  { width: 60, importance: 7 },
  { width: 20, importance: 8 },
  { width: 10, importance: 0 },
  { width: 50, importance: 5 },
];

test.each([
  [206, [0, 1, 2, 3, 4]],
  [205, [0, 1, 2, 4]],
  [160, [0, 1, 2]],
  [84, [1, 2]],
  [55, [2]],
  [5, []],
])('chooseFitting keeps whole values by importance in %i px', (room, kept) => {
  expect(chooseFitting(values, room).flatMap((stays, index) => (stays ? index : []))).toEqual(kept);
});

test.each([
  ['Anchor', 300, [false, true]],
  ['The anchor of the Solveig, borrowed from the museum', 500, [false, true]],
  ['The anchor of the Solveig, borrowed from the museum', 280, [true, true]],
])('fitValues drops values so that the title "%s" is readable in %i px', async (title, width, dropped) => {
  document.body.innerHTML = `<div class="tavrin-badge--one-line" style="width: ${width}px; font: 10px monospace">
    <div style="display: flex; gap: 8px">
      <b style="flex: 1 1 0; overflow: hidden; white-space: nowrap">${title}</b>
      <div style="display: flex; flex-shrink: 0; gap: 4px; margin: 0 28px 0 auto">
        <i class="tavrin-badge-control-date" style="width: 100px"></i>
        <i class="tavrin-badge-control-textfield" style="width: 135px"></i>
      </div>
    </div>
  </div>`;
  const content = document.body.firstElementChild!.firstElementChild!;
  const isDropped = () => [...content.querySelectorAll('i')].map(({ classList }) => classList.contains(droppedClass));
  fitValues(content);
  await vi.waitFor(() => expect(isDropped()).toEqual(dropped));
  stopFittingValues(content);
  document.body.replaceChildren();
});
