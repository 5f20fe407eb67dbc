const hexadecimal = (value: number) => `0x${value.toString(16)}`;

/** The length of a sequence and the mask for its data bits, depending on the first byte. */
const sequences = [
  { from: 0, to: 127, length: 1, mask: 0x7f },
  { from: 192, to: 223, length: 2, mask: 0x1f },
  { from: 224, to: 239, length: 3, mask: 0x0f },
  { from: 240, to: 247, length: 4, mask: 0x07 },
];

/** Decodes UTF-8 on phones whose web view has no `TextDecoder`. */
export function decodeUtf8(bytes: Uint8Array): string {
  const pieces: string[] = [];
  for (let index = 0; index < bytes.length; ) {
    const first = bytes[index];
    const sequence = sequences.find(({ from, to }) => first >= from && first <= to);
    if (!sequence) throw new Error(`UTF-8 decode: unknown multibyte start ${hexadecimal(first)} at index ${index}`);
    const { length, mask } = sequence;
    if (index + length > bytes.length) throw new Error(`UTF-8 decode: incomplete ${length}-byte sequence`);
    const codePoint = bytes.subarray(index + 1, index + length).reduce((value, byte) => value * 64 + (byte & 0x3f), first & mask);
    if (codePoint > 0x10ffff) throw new Error(`UTF-8 decode: code point ${hexadecimal(codePoint)} exceeds UTF-16 reach`);
    pieces.push(String.fromCodePoint(codePoint));
    index += length;
  }
  return pieces.join('');
}
