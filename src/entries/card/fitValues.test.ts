import { expect, test, vi } from 'vitest';
import { chooseLooks, fitValues, stopFittingValues } from './fitValues';

test.each([
  [206, 'whole whole whole whole whole'],
  [205, 'whole whole whole dropped whole'],
  [160, 'whole whole whole whole dropped'],
  [84, 'dropped whole whole dropped dropped'],
  // the range shows only a part, so that there is room for the person
  [83, 'dropped shortened whole whole dropped'],
  [60, 'dropped shortened whole dropped dropped'],
  [55, 'dropped shortened dropped whole dropped'],
  [35, 'dropped dropped whole whole dropped'],
  [5, 'dropped dropped dropped dropped dropped'],
])('in %i px, dates and people stay longest, and ranges are shortened before they are left out', (room, looks) => {
  const [label, date, person, note] = [
    { width: 50, importance: 5 },
    { width: 60, shortWidth: 36, importance: 8 },
    { width: 20, importance: 7 },
    { width: 10, importance: 0 },
  ];
  expect(chooseLooks([label, date, person, note, label], room).join(' ')).toBe(looks);
});

test.each([
  ['Anchor', 300, 1, ['', 'dropped']],
  ['Anchor', 300, 0.8, ['', 'dropped']],
  ['The anchor of the Solveig, borrowed from the museum', 500, 1, ['', 'dropped']],
  ['The anchor of the Solveig, borrowed from the museum', 280, 1, ['shortened', 'dropped']],
  ['The anchor of the Solveig, borrowed from the museum', 280, 0.8, ['shortened', 'dropped']],
  ['The anchor of the Solveig, borrowed from the museum', 230, 1, ['dropped', 'dropped']],
])('fitValues keeps the title "%s" readable in %i px, also in a dialog that opens at scale %f', async (title, width, scale, looks) => {
  document.body.innerHTML = `<div class="tavrin-badge--one-line" style="width: ${width}px; scale: ${scale}; font: 10px monospace">
    <div style="display: flex; gap: 8px">
      <b style="flex: 1 1 0; overflow: hidden; white-space: nowrap">${title}</b>
      <div style="display: flex; flex-shrink: 0; gap: 4px; margin: 0 28px 0 auto">
        <i class="tavrin-badge-control-date" style="width: 100px"><u class="tavrin-badge-range-rest" style="display: inline-block; width: 50px"></u></i>
        <i class="tavrin-badge-control-textfield" style="width: 135px"></i>
      </div>
    </div>
  </div>`;
  const content = document.body.firstElementChild!.firstElementChild!;
  const readLooks = () => [...content.querySelectorAll('i')].map(({ className }) => /--(\w+)$/.exec(className)?.[1] ?? '');
  fitValues(content);
  await vi.waitFor(() => expect(readLooks()).toEqual(looks));
  stopFittingValues(content);
  document.body.replaceChildren();
});
