import { expect, test } from 'vitest';
import { writeRowsPdf } from './rowsPdf';
import { writePdf } from './writePdf';

test('writeRowsPdf writes groups, ticked tasks and fields, and breaks pages', async () => {
  const entries = Array.from({ length: 18 }, (_, index) => ({ title: `Task ${index}`, isDone: index === 0, fieldLines: ['Hours: 3'] }));
  const fonts = { normal: null, bold: null };
  const text = await writeRowsPdf('Today', [{ groupTitle: 'Loans' }, ...entries], fonts).text();
  expect([...text.matchAll(/\((.*)\) Tj/g)].slice(0, 6).map(([, line]) => line)).toEqual([
    'Today',
    'Loans',
    'x',
    'Task 0',
    'Hours: 3',
    'Task 1',
  ]);
  expect(text.match(/\/Type \/Page\b/g)).toHaveLength(2);
  expect((await writeRowsPdf('Today', entries, fonts, 'compact').text()).match(/\/Type \/Page\b/g)).toHaveLength(1);
});

test('texts with characters that the font lacks are drawn by the browser', async () => {
  const countPictures = async (pdf: Blob) => (await pdf.text()).match(/\/I\d+ Do/g)?.length ?? 0;
  const drawn = ['日本語のタスク', '한국어 작업 🙂', 'Here → there', 'Задача', 'Łukasz Şahin'];
  const rows = [...drawn, '“Größe” – 5 €'].map((title) => ({ title, fieldLines: [] }));
  expect(await countPictures(writeRowsPdf('Today', rows, { normal: null, bold: null }))).toBe(drawn.length);
  // a text without spaces breaks between two characters
  expect(await countPictures(writeRowsPdf('日本語'.repeat(20), [], { normal: null, bold: null }))).toBeGreaterThan(1);

  const columns = [{ header: 'Title', dataKey: 'id', width: 60 }];
  expect(await countPictures(writePdf(columns, [{ id: '日本語のタスク' }, { id: 'Task' }], null))).toBe(1);
});

test('each page of a wide table begins with the columns that identify its rows', async () => {
  const fields = Array.from({ length: 12 }, (_, index) => ({ header: `F${index}`, dataKey: `f${index}`, width: 35 }));
  const columns = [
    { header: 'Id', dataKey: 'id', width: 20, repeats: true },
    ...fields,
    { header: 'Title', dataKey: 'title', width: 50, repeats: true },
  ];
  const text = await writePdf(columns, [{ id: 7, title: 'Compass' }], null).text();
  const headers = [...text.matchAll(/\((Id|Title|F\d+)\) Tj/g)].map(([, header]) => header);
  expect(headers.join(' ')).toBe('Id Title F0 F1 F2 F3 F4 Id Title F5 F6 F7 F8 F9 Id Title F10 F11');
});

test('rows that are longer than a page keep all words in every table, and leave no page empty', async () => {
  const write = (word: string, count: number) => Array.from({ length: count }, (_, index) => `${word}${index}`).join(' ');
  const fields = Array.from({ length: 10 }, (_, index) => ({ header: `F${index}`, dataKey: `f${index}`, width: 35 }));
  // more lines than three pages have
  const lines = write('line', 150).replaceAll(' ', '\n');
  const texts = { f0: lines, f8: lines.replaceAll('line', 'late'), f9: write('word', 3000), f3: '日本\n'.repeat(150).trim() };
  const pdf = await writePdf([{ header: 'Id', dataKey: 'id', width: 20, repeats: true }, ...fields], [{ id: 7, ...texts }], null).text();
  const pages = pdf.split(/\/Type \/Page\b/).slice(1);
  const printed = pages.map((page) => [...page.matchAll(/\((.*)\) Tj/g)].flatMap(([, line]) => line.split(' ')));
  const words = [...texts.f0.split('\n'), ...texts.f8.split('\n'), ...texts.f9.split(' ')];
  expect(printed.flat().filter((word) => /^(line|late|word)\d/.test(word))).toEqual(words);
  expect(pdf.match(/\/I\d+ Do/g)).toHaveLength(150);
  // four pages with the first lines, as many with the others, and the words on wide lines
  expect(pages.length).toBeLessThan(14);
  expect(Math.min(...printed.map((page) => page.length))).toBeGreaterThan(15);
});
