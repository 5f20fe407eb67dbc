interface Size {
  width: number;
  height: number;
}

const startsWith = (bytes: Buffer, text: string, offset = 0) => bytes.toString('latin1', offset, offset + text.length) === text;

/** Skips from segment to segment, up to the one that starts a frame. */
function readJpeg(bytes: Buffer): Size | null {
  for (let place = 2; place + 9 < bytes.length && bytes[place] === 0xff; place += 2 + bytes.readUInt16BE(place + 2)) {
    const marker = bytes[place + 1];
    const beginsFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (beginsFrame) return { height: bytes.readUInt16BE(place + 5), width: bytes.readUInt16BE(place + 7) };
  }
  return null;
}

function readWebp(bytes: Buffer): Size | null {
  if (startsWith(bytes, 'VP8X', 12)) return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 };
  if (startsWith(bytes, 'VP8 ', 12)) return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff };
  if (!startsWith(bytes, 'VP8L', 12)) return null;
  const bits = bytes.readUInt32LE(21);
  return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
}

function readSvg(bytes: Buffer): Size | null {
  const tag = /<svg\b[^>]*>/.exec(bytes.toString('utf8', 0, 4096))?.[0];
  if (!tag) return null;
  const attribute = (name: string) => Number(new RegExp(`\\s${name}="([\\d.]+)(?:px)?"`).exec(tag)?.[1]);
  const box = /\sviewBox="[\d.-]+[ ,]+[\d.-]+[ ,]+([\d.]+)[ ,]+([\d.]+)"/.exec(tag) ?? [];
  return { width: attribute('width') || Number(box[1] ?? 0), height: attribute('height') || Number(box[2] ?? 0) };
}

/** Returns the size of an image, based on its content instead of its name and type. Null if browsers cannot show it. */
export function readImageSize(content: Uint8Array): Size | null {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.byteLength);
  try {
    if (startsWith(bytes, '\x89PNG\r\n')) return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
    if (startsWith(bytes, 'GIF8')) return { width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) };
    if (startsWith(bytes, '\xff\xd8')) return readJpeg(bytes);
    if (startsWith(bytes, 'RIFF') && startsWith(bytes, 'WEBP', 8)) return readWebp(bytes);
    return readSvg(bytes);
  } catch {
    return null; // the file ends within its header
  }
}
