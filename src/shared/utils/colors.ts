type Channels = [red: number, green: number, blue: number];

const channel = '(25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]?\\d)';
const alpha = '(?:\\s*,\\s*([01]|0?\\.\\d+))?';
const functional = new RegExp(`^rgba?\\(\\s*${channel}\\s*,\\s*${channel}\\s*,\\s*${channel}${alpha}\\s*\\)$`, 'i');

const toHex = (value: number) => value.toString(16).padStart(2, '0');
const toChannels = (texts: string[], radix = 10) => texts.map((text) => Number.parseInt(text, radix)) as Channels;

/** Expands "#abc" and "abc" to "#aabbcc". */
function expand(color: string): string {
  const short = /^#?([\da-f])([\da-f])([\da-f])$/i.exec(color);
  return short ? `#${short[1].repeat(2)}${short[2].repeat(2)}${short[3].repeat(2)}` : color;
}

/** Returns black for light colours and white for all others, including names of colours. */
export function getTextColorOn(color: string | null | undefined): string {
  const text = expand((color ?? '').trim());
  const digits = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})/i.exec(text);
  const channels = digits ? toChannels(digits.slice(1), 16) : toChannels(functional.exec(text)?.slice(1, 4) ?? []);
  // The relative luminance according to WCAG. Up to 0.183, white text has a contrast of at least 4.5 : 1.
  const [red, green, blue] = channels.map((value) => (value <= 10 ? value / 3294 : ((value / 255 + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.183 ? '#000' : '#fff';
}

/** Returns the style of a label with this background colour. */
export const getLabelColors = (color: string | null | undefined) => ({
  backgroundColor: color ?? '',
  color: color ? getTextColorOn(color) : '',
});

function shift(color: string, step: number): string {
  const shifted = (channels: Channels) => channels.map((value) => Math.min(255, Math.max(0, value + step)));
  const text = expand(color.trim());

  const match = functional.exec(text);
  if (match) {
    const channels = shifted(toChannels(match.slice(1, 4))).join(', ');
    return match[4] === undefined ? `rgb(${channels})` : `rgba(${channels}, ${match[4]})`;
  }
  const digits = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})/i.exec(text);
  // colour names and other formats cannot be converted, but are valid
  return digits
    ? `#${shifted(toChannels(digits.slice(1), 16))
        .map(toHex)
        .join('')}`
    : text;
}

/** `ratio` ranges from 0 (no change) to 1 (white). */
export const getLighterColor = (color: string, ratio: number): string => shift(color, Math.round(256 * ratio));
export const getDarkerColor = (color: string, ratio: number): string => shift(color, -Math.round(256 * ratio));

export function getTransparentColor(color: string, opacity = 1): string {
  const bounded = Math.min(1, Math.max(0, opacity));
  // the digits after the sixth are the opacity, which is replaced
  if (color.startsWith('#')) return expand(color).slice(0, 7) + toHex(Math.round(255 * bounded));
  const match = functional.exec(color.trim());
  const channels = match ? toChannels(match.slice(1, 4)) : [0, 0, 0];
  return `rgba(${channels.join(', ')}, ${bounded})`;
}

function readChannels(color: string): Channels {
  const match = /^\s*rgb\s*\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)\s*$/i.exec(color);
  if (!match) throw new Error(`Expected a colour of the form "rgb(1, 2, 3)". Got ${color}`);
  return toChannels(match.slice(1));
}

/** `percentage` ranges from 0 (`from`) to 1 (`to`). */
export function getColorBetween({ from, to, percentage }: { from: string; to: string; percentage: number }): string {
  const target = readChannels(to);
  return `rgb(${readChannels(from)
    .map((value, index) => Math.round(value + (target[index] - value) * percentage))
    .join(', ')})`;
}
