import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { moment } from '../../shared/dateTime';
import '../../shell/lazyLoad';
import '../csvService.dialogs';

const serviceFor = (isMobileApp = false) =>
  testInjector({
    modules: ['kelbro.utils', 'tavrin.lazyLoad'],
    provide: {
      globals: { appType: 'fendra', isMobileApp },
      tavrinIsInLegacyBrowser: false,
      $translate: { instant: (id: string) => id },
      TavrinErrorCodes: {},
    },
  }).get('TavrinCSVService');

test('tables are parsed with any delimiter and quotes, with and without a worker', async () => {
  /** Rows as text, with a vertical bar between the fields. */
  const cases: [text: string, rows: string[], delimiter?: string | null][] = [
    ['a;b\r\nc;"d;e"', ['a|b', 'c|d;e'], null],
    ['"line\nbreak","say ""hi""",""\n', ['line\nbreak|say "hi"|']],
    ['a,b\n\nc,d\n', ['a|b', 'c|d'], ','],
    ['a\tb\rc\td', ['a|b', 'c|d']],
    ['a:b c\nd', ['a|b c', 'd'], ':'],
    ['a "b c"', ['a|b c'], ' '],
    ['one\ntwo', ['one', 'two']],
    ['\uFEFFÄpfel,1', ['Äpfel|1']],
    ['Budget\n12,50\n1,250,000\n8', ['Budget', '12,50', '1,250,000', '8']],
    ['\r\nName\r\nMiller, Anna\r\nCher', ['Name', 'Miller, Anna', 'Cher']],
    ['Name, Price\nMilk, 2\nBread', ['Name| Price', 'Milk| 2', 'Bread']],
    ['Stock\nName,Price\nMilk,2', ['Stock', 'Name|Price', 'Milk|2']],
    ['', []],
  ];
  const decode = vi.spyOn(TextDecoder.prototype, 'decode');
  async function read(isMobileApp: boolean, [text, rows, delimiter]: (typeof cases)[number]) {
    for (const input of [text, new File([text], 'table.csv')]) {
      const { data, errors } = await serviceFor(isMobileApp).parse(input, { delimiter });
      expect([data.map((row) => row.join('|')), errors], text).toEqual([rows, []]);
    }
  }
  for (const each of cases.slice(0, 2)) await read(false, each);
  expect(decode).not.toHaveBeenCalled();
  for (const each of cases) await read(true, each);
  expect(decode).toHaveBeenCalledTimes(cases.length);
  decode.mockRestore();

  const { parse } = serviceFor();
  expect((await parse(new Blob([new Uint8Array([0xc4, 0x2c, 0x31])]), { encoding: 'windows-1252' })).data).toEqual([['Ä', '1']]);
  expect((await parse('a;b\nc;d\n\n', { skipEmptyLines: false })).data).toEqual([['a', 'b'], ['c', 'd'], [''], ['']]);
  expect((await parse('a,"b\nc,d')).errors).toMatchObject([{ type: 'Quotes' }]);
  await expect(parse(new Blob(['a']), { encoding: 'unknown' })).rejects.toThrow('encoding');
});

test('the output of the writer can be parsed again', async () => {
  const { stringify, parse, makeCSVBlob } = serviceFor();
  const table = {
    fields: ['Name', 'Note;s'],
    data: [
      ['a;b', 'say "hi"'],
      ['line\nbreak', null],
      [' blanks ', 1],
    ],
  };
  const text = await stringify(table, { delimiter: ';', header: true, newline: '\n' });
  expect(text).toBe('Name;"Note;s"\n"a;b";"say ""hi"""\n"line\nbreak";\n" blanks ";1');
  expect((await parse(text, { delimiter: ';' })).data.slice(1)).toEqual([
    ['a;b', 'say "hi"'],
    ['line\nbreak', ''],
    [' blanks ', '1'],
  ]);
  const blob = makeCSVBlob('a;b');
  expect([blob.type, [...new Uint8Array(await blob.arrayBuffer())]]).toEqual([
    'text/csv;charset=utf-8',
    [0xef, 0xbb, 0xbf, 0x61, 0x3b, 0x62],
  ]);
});

test("offers several delimiters, and selects the one that spreadsheets in the user's region expect", () => {
  const { getParseDelimiters, getExportDelimiters, getDefaultExportDelimiter } = serviceFor();
  expect(getParseDelimiters().map(({ delimiter }) => delimiter)).toEqual([null, ',', ';', ':', ' ', '\t']);
  expect(getExportDelimiters()).toEqual(getParseDelimiters().slice(1));
  const guess = vi.spyOn(moment.tz, 'guess');
  const defaults = ['Europe/Berlin', 'America/New_York'].map((zone) => {
    guess.mockReturnValue(zone);
    return getDefaultExportDelimiter().delimiter;
  });
  expect(defaults).toEqual([';', ',']);
  guess.mockRestore();
});
