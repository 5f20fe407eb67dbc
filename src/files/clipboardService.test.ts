import { expect, test, vi } from 'vitest';
import { clipboardOrigin } from './clipboardService';

const { wasPastedFromMSExcel, wasPastedFromMSWord, wasPastedFromMSOfficeDesktopApp, wasPastedFromVSCode } = clipboardOrigin;

function paste(contents: Record<string, string>) {
  const clipboardData = new DataTransfer();
  for (const [type, text] of Object.entries(contents)) clipboardData.setData(type, text);
  return { clipboardData };
}

test('the source application is detected by the other formats in the clipboard', () => {
  const office = (app: string, type: string) =>
    paste({
      'text/html': `<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:${app}"><meta name=ProgId content=${type}>`,
    });
  const [cells, text, plain] = [office('excel', 'Excel.Sheet'), office('word', 'Word.Document'), paste({ 'text/plain': 'Excel.Sheet' })];
  const tests = [
    wasPastedFromMSExcel,
    wasPastedFromMSWord,
    wasPastedFromMSOfficeDesktopApp,
    (from: typeof plain) => wasPastedFromMSOfficeDesktopApp({ ...from, appName: 'excel' }),
  ];
  expect([cells, text, plain].map((from) => tests.map((isFrom) => isFrom(from)))).toEqual([
    [true, false, true, true],
    [false, true, true, false],
    [false, false, false, false],
  ]);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(wasPastedFromMSOfficeDesktopApp({ ...office('access', ''), appName: 'access' as any })).toBe(true);
  expect(warn).toHaveBeenCalledWith('wasPastedFromMSOfficeDesktopApp: Unexpected app name "access"');
  warn.mockRestore();

  const [code, broken] = ['{"mode": "markdown"}', '{'].map((data) => paste({ 'vscode-editor-data': data }));
  const modes = [undefined, 'markdown', 'plaintext'];
  const results = [code, broken, plain].map((from) => modes.map((mode) => wasPastedFromVSCode({ ...from, mode })));
  expect(results).toEqual([
    [true, true, false],
    [true, false, false],
    [false, false, false],
  ]);
});
