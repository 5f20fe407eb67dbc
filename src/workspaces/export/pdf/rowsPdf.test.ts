import { expect, test } from 'vitest';
import { writeRowsPdf } from './rowsPdf';
import { writePdf } from './writePdf';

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

test('texts with characters that the font lacks are drawn by the browser', async () => {
  const countPictures = async (pdf: Blob) => (await pdf.text()).match(/\/I\d+ Do/g)?.length ?? 0;
  const rows = ['日本語のタスク', '한국어 작업 🙂', 'Задача – Aufgabe'].map((title) => ({ title, fieldLines: [] }));
  expect(await countPictures(writeRowsPdf('Today', rows, { normal: null, bold: null }))).toBe(2);
  // a text without spaces breaks between two characters
  expect(await countPictures(writeRowsPdf('日本語'.repeat(20), [], { normal: null, bold: null }))).toBeGreaterThan(1);

  const columns = [{ header: 'Title', dataKey: 'id', width: 60 }];
  expect(await countPictures(writePdf(columns, [{ id: '日本語のタスク' }, { id: 'Task' }], null))).toBe(1);
});
