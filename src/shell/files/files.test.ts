import { utils as sheets, write } from '@e965/xlsx';
import { strToU8, zipSync } from 'fflate';
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import '../lazyLoad/index';
import './documents.dialogs';
import './later';
import './spreadsheets.dialogs';

const injector = testInjector({
  modules: ['tavgular', 'tavrin.files', 'tavrin.lazyLoad', 'kelbro.utils'],
  provide: {
    globals: { appType: 'fendra' },
    ErrorDialogService: { openErrorDialog: () => {} },
    TavrinErrorCodes: {},
    utils: { sanitizeHTML: (html: string) => `safe ${html}` },
  },
});

test('reads the formatted texts of a spreadsheet row by row, regardless of its declared size', async () => {
  const sheet = sheets.aoa_to_sheet([['Name', 'Due'], [], ['Tea', { t: 'n', v: 45444, z: 'yyyy-mm-dd' }, null, 'x']], {
    origin: 'B2',
  } as object);
  const book = sheets.book_new();
  sheets.book_append_sheet(book, sheet, 'Orders');
  const service = injector.get('TavrinExcelService');
  const { SheetNames, Sheets } = await service.parseAsWorkbook({ buffer: write(book, { type: 'array' }) });
  expect(SheetNames).toEqual(['Orders']);
  Sheets.Orders['!ref'] = 'A1:XFD1048576';
  expect(await service.getSheetAsTwoDimensionalArray({ sheet: Sheets.Orders })).toEqual([
    ['Name', 'Due'],
    [],
    ['Tea', '2024-06-01', '', 'x'],
  ]);
});

test('converts a document to sanitized HTML or to markdown', async () => {
  const xml = (text: string) => strToU8(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${text}`);
  const packageNames = 'http://schemas.openxmlformats.org/package/2006';
  const officeNames = 'http://schemas.openxmlformats.org/officeDocument/2006';
  const file = zipSync({
    '[Content_Types].xml': xml(`<Types xmlns="${packageNames}/content-types"><Default Extension="xml"
      ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`),
    '_rels/.rels': xml(`<Relationships xmlns="${packageNames}/relationships"><Relationship Id="r1"
      Type="${officeNames}/relationships/officeDocument" Target="word/document.xml"/></Relationships>`),
    'word/document.xml': xml(`<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p>
      <w:r><w:t xml:space="preserve">Dear </w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t>Ada</w:t></w:r></w:p></w:body></w:document>`),
  });
  const arrayBuffer = await new Blob([file as BlobPart]).arrayBuffer();
  const service = injector.get('TavrinWordService');
  await service.preloadDependencies();
  expect((await service.convertToHtml({ arrayBuffer })).value).toBe('safe <p>Dear <strong>Ada</strong></p>');
  expect((await service.convertToMarkdown({ arrayBuffer })).value.trim()).toBe('Dear __Ada__');
});

test('a blob has an object URL while it is shown', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  const blob$ = ObservableValue<Blob | null>(new Blob(['a']));
  const page = draw(injector, '<audio blob-src="blob$"></audio>', { blob$ });
  const audio = page.element[0] as HTMLAudioElement;
  const first = audio.src;
  expect(first).toMatch(/^blob:/);
  blob$.setValue(new Blob(['b']));
  const second = audio.src;
  expect(second).not.toBe(first);
  expect(revoke.mock.calls).toEqual([[first]]);
  blob$.setValue(null);
  expect(audio.hasAttribute('src')).toBe(false);
  blob$.setValue(new Blob(['c']));
  const third = audio.src;
  page.release();
  expect(revoke.mock.calls).toEqual([[first], [second], [third]]);
  revoke.mockRestore();
});
