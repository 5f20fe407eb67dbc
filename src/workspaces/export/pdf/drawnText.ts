/** Latin, Greek, Cyrillic and common signs: what the font of our documents has. */
const beyondOurFont = /[^\u0000-\u052f\u1e00-\u22ff\u25a0-\u25ff\ufb00-\ufb06\s]/u;

/** Japanese, Chinese and Korean fonts weigh many megabytes: the browser draws such texts with the fonts of the device. */
export const needsFontOfDevice = (text: string): boolean => beyondOurFont.test(text);

interface TextStyle {
  /** In points, as all measures here. */
  size: number;
  isBold?: boolean;
  color?: string;
  maxWidth: number;
}

export interface DrawnLine {
  image: HTMLCanvasElement;
  width: number;
  height: number;
  /** From the top of the picture. */
  baseline: number;
}

/** Pixels per point: sharp in print. */
const scale = 3;

/** Many of these languages have no blanks at which a line could break. */
function breakLines(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  return text.split('\n').flatMap((paragraph) => {
    const lines = [''];
    for (const { segment } of new Intl.Segmenter(undefined, { granularity: 'grapheme' }).segment(paragraph)) {
      const line = lines[lines.length - 1];
      if (line === '' || measure(line + segment) <= maxWidth) lines[lines.length - 1] = line + segment;
      else {
        // a word that has begun goes to the next line as a whole
        const begun = /[\p{Script=Latin}\p{N}]+$/u.exec(/[\p{Script=Latin}\p{N}]/u.test(segment) ? line : '')?.[0] ?? '';
        const moved = begun.length < line.length ? begun : '';
        lines[lines.length - 1] = line.slice(0, line.length - moved.length);
        lines.push(`${moved}${segment}`.trimStart());
      }
    }
    return lines;
  });
}

export function drawLines(text: string, { size, isBold = false, color = '#000', maxWidth }: TextStyle): DrawnLine[] {
  const font = `${isBold ? 'bold ' : ''}${size * scale}px Roboto, sans-serif`;
  const ruler = document.createElement('canvas').getContext('2d')!;
  ruler.font = font;
  const measure = (line: string) => ruler.measureText(line).width / scale;
  const [height, baseline] = [size * 1.4, size * 1.05];
  return breakLines(text, maxWidth, measure).map((line) => {
    const width = Math.max(1, measure(line));
    const image = document.createElement('canvas');
    image.width = Math.ceil(width * scale);
    image.height = Math.ceil(height * scale);
    const context = image.getContext('2d')!;
    Object.assign(context, { font, fillStyle: color });
    context.fillText(line, 0, baseline * scale);
    return { image, width, height, baseline };
  });
}
