const utf16 = (bytes: Uint8Array): string | undefined => {
  const mark = `${bytes[0]} ${bytes[1]}`;
  return mark === '255 254' ? 'utf-16le' : mark === '254 255' ? 'utf-16be' : undefined;
};

/** Decodes a text file. Spreadsheets also save CSV files as UTF-16, and as Windows-1252, whose accented letters are not valid UTF-8. */
export function decodeText(buffer: ArrayBuffer): string {
  const encoding = utf16(new Uint8Array(buffer, 0, Math.min(buffer.byteLength, 2)));
  if (encoding) return new TextDecoder(encoding).decode(buffer);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(buffer);
  } catch {
    return new TextDecoder('windows-1252').decode(buffer);
  }
}
