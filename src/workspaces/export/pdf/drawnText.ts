/** Matches characters that are missing in the font of our documents, which has Latin, Greek, Cyrillic and few symbols. */
const beyondOurFont = /[^\u0000-\u052f\u1e00-\u2027\u2030-\u205f\u2070-\u20be\u2150-\u2189\ufb00-\ufb06№™−√∞≈≠≤≥◊\s]/u;

/** The same for the fonts of PDF readers, which replace ours if it cannot be loaded, for example offline. */
const beyondBuiltInFonts = /[^\u0000-\u007f\u00a0-\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/u;

/**
 * Returns a function that checks whether the browser must draw a text with a font of the device. Embedding Japanese, Chinese and Korean
 * fonts would take many megabytes.
 */
export function makeFontTest({ hasOurFont }: { hasOurFont: boolean }): (text: string) => boolean {
  const missing = hasOurFont ? beyondOurFont : beyondBuiltInFonts;
  return (text) => missing.test(text);
}

interface TextStyle {
  /** In points, like all lengths in this file. */
  size: number;
  isBold?: boolean;
  color?: string;
}

interface DrawnLine {
  image: HTMLCanvasElement;
  width: number;
  height: number;
  /** Measured from the top of the image. */
  baseline: number;
}

/** The resolution in pixels per point, high enough for print. */
const scale = 3;

function makeCanvas({ size, isBold = false, color = '#000' }: TextStyle, width = 1, height = 1) {
  const image = document.createElement('canvas');
  Object.assign(image, { width: Math.ceil(width * scale), height: Math.ceil(height * scale) });
  const context = image.getContext('2d')!;
  Object.assign(context, { font: `${isBold ? 'bold ' : ''}${size * scale}px Roboto, sans-serif`, fillStyle: color });
  return { image, context, measure: (line: string) => context.measureText(line).width / scale };
}

/** Breaks a text into lines. Many of these languages have no spaces at which a line could break. */
export function breakLines(text: string, maxWidth: number, style: TextStyle): string[] {
  const { measure } = makeCanvas(style);
  return text.split('\n').flatMap((paragraph) => {
    const lines = [''];
    for (const { segment } of new Intl.Segmenter(undefined, { granularity: 'grapheme' }).segment(paragraph)) {
      const line = lines[lines.length - 1];
      if (line === '' || measure(line + segment) <= maxWidth) lines[lines.length - 1] = line + segment;
      else {
        // keep Latin words and numbers together, by moving the beginning to the next line
        const begun = /[\p{Script=Latin}\p{N}]+$/u.exec(/[\p{Script=Latin}\p{N}]/u.test(segment) ? line : '')?.[0] ?? '';
        const moved = begun.length < line.length ? begun : '';
        lines[lines.length - 1] = line.slice(0, line.length - moved.length);
        lines.push(`${moved}${segment}`.trimStart());
      }
    }
    return lines;
  });
}

export function drawLine(line: string, style: TextStyle): DrawnLine {
  const [height, baseline] = [style.size * 1.4, style.size * 1.05];
  const width = Math.max(1, makeCanvas(style).measure(line));
  const { image, context } = makeCanvas(style, width, height);
  context.fillText(line, 0, baseline * scale);
  return { image, width, height, baseline };
}
