import { expect, test } from 'vitest';
import { writeRowsPdf } from './rowsPdf';

test('writeRowsPdf writes groups, ticked tasks and fields, and breaks pages', async () => {
  const entries = Array.from({ length: 20 }, (_, index) => ({ title: `Task ${index}`, isDone: index === 0, fieldLines: ['Hours: 3'] }));
  const text = await writeRowsPdf('Today', [{ groupTitle: 'Loans' }, ...entries], { normal: null, bold: null }).text();
  expect([...text.matchAll(/\((.*)\) Tj/g)].slice(0, 6).map(([, line]) => line)).toEqual([
    'Today',
    'Loans',
    'x',
    'Task 0',
    'Hours: 3',
    'Task 1',
  ]);
  expect(text.match(/\/Type \/Page\b/g)).toHaveLength(2);
});
