import { expect, test } from 'vitest';
import { decodeText } from './decodeText';

test('files are decoded with the encodings that spreadsheets use', () => {
  const text = 'Größe;12 €';
  const utf16 = new Uint8Array(Uint16Array.from([...`\uFEFF${text}`], (letter) => letter.charCodeAt(0)).buffer);
  const windows = Uint8Array.from([...text], (letter) => (letter === '€' ? 0x80 : letter.charCodeAt(0)));
  const bytes = {
    utf8: new TextEncoder().encode(text),
    withMark: new TextEncoder().encode(`\uFEFF${text}`),
    utf16,
    bigEndian: utf16.slice().map((_byte, index) => utf16[index ^ 1]),
    windows,
  };
  for (const [encoding, { buffer }] of Object.entries(bytes)) expect([encoding, decodeText(buffer)]).toEqual([encoding, text]);
  expect(decodeText(new ArrayBuffer(0))).toBe('');
});
