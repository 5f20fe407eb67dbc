// Builds public/fonts/tavrin-icons.woff2 and styles/icons.css from icons.json, which maps each icon name of the client to a drawing. This
// is
// either a Lucide icon, or one of our own in drawings/ ("own/…"). Drawings whose names end in "!" are filled.
// Run `npm install --prefix scripts/icons` and then `npm run build --prefix scripts/icons`.
import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The width of lines in a drawing of 24 units. It matches the weight of the text. */
const STROKE = 1.8;
const FIRST_CODE = 0xe000;

const require = createRequire(import.meta.url);
const here = fileURLToPath(new URL('.', import.meta.url));
const kit = await require('canvaskit-wasm')({ locateFile: (file) => join(dirname(require.resolve('canvaskit-wasm')), file) });
const lucide = join(dirname(require.resolve('lucide-static/package.json')), 'icons');
const sets = JSON.parse(readFileSync(join(here, 'icons.json'), 'utf8'));

function toPath(tag, attributes) {
  const number = (key) => Number(attributes[key] ?? 0);
  if (tag === 'path') return attributes.d;
  if (tag === 'line') return `M${attributes.x1} ${attributes.y1}L${attributes.x2} ${attributes.y2}`;
  if (tag === 'polyline') return `M${attributes.points}`;
  if (tag === 'rect') {
    const [x, y, w, h, r] = [number('x'), number('y'), number('width'), number('height'), number('rx') || number('ry')];
    const corner = (dx, dy) => `a${r} ${r} 0 0 1 ${dx} ${dy}`;
    return `M${x + r} ${y}h${w - 2 * r}${corner(r, r)}v${h - 2 * r}${corner(-r, r)}h${2 * r - w}${corner(-r, -r)}v${2 * r - h}${corner(r, -r)}Z`;
  }
  const [x, y, rx, ry] = [number('cx'), number('cy'), number('r') || number('rx'), number('r') || number('ry')];
  return `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`;
}

/** Returns the shapes of a drawing as paths. */
function shapes(name) {
  const file = name.startsWith('own/') ? join(here, 'drawings', `${name.slice(4)}.svg`) : join(lucide, `${name}.svg`);
  const elements = readFileSync(file, 'utf8').matchAll(/<(path|rect|circle|line|ellipse|polyline)\b([^>]*)\/>/g);
  return [...elements].map(([, tag, text]) =>
    toPath(tag, Object.fromEntries([...text.matchAll(/([\w-]+)="([^"]*)"/g)].map(([, key, value]) => [key, value]))),
  );
}

/** Converts a cubic curve into short lines, because the font format does not support it. */
function flatten(points) {
  return Array.from({ length: 12 }, (_, index) => {
    const t = (index + 1) / 12;
    const u = 1 - t;
    const weights = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
    return [null, [0, 1].map((axis) => weights.reduce((sum, weight, at) => sum + weight * points[at][axis], 0))];
  });
}

/** Returns the outlines of a path, each as { start, parts: [control point or null, end point] }. */
function outlines(path) {
  const commands = path.toCmds();
  const all = [];
  let now;
  for (let at = 0; at < commands.length; ) {
    const verb = commands[at++];
    const point = (offset) => [commands[at + offset], commands[at + offset + 1]];
    if (verb === kit.MOVE_VERB) {
      now = { start: point(0), parts: [] };
      all.push(now);
      at += 2;
    } else if (verb === kit.LINE_VERB) {
      now.parts.push([null, point(0)]);
      at += 2;
    } else if (verb === kit.QUAD_VERB || verb === kit.CONIC_VERB) {
      now.parts.push([point(0), point(2)]);
      at += verb === kit.QUAD_VERB ? 4 : 5;
    } else if (verb === kit.CUBIC_VERB) {
      now.parts.push(...flatten([now.parts.at(-1)?.[1] ?? now.start, point(0), point(2), point(4)]));
      at += 6;
    }
  }
  return all.filter((outline) => outline.parts.length > 1);
}

function area(outline) {
  const points = [outline.start, ...outline.parts.flatMap(([control, end]) => (control ? [control, end] : [end]))];
  return points.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = points[(index + 1) % points.length];
    return sum + x * nextY - nextX * y;
  }, 0);
}

function reverse({ start, parts }) {
  const ends = [start, ...parts.map(([, end]) => end)];
  return { start: ends.at(-1), parts: parts.map(([control], index) => [control, ends[index]]).reverse() };
}

/** Converts every line into an outline. All have the same direction, so that the font combines them. */
function glyph(name) {
  const filled = name.endsWith('!');
  const point = ([x, y]) => `${((x * 1000) / 24).toFixed(1)} ${(1000 - (y * 1000) / 24).toFixed(1)}`;
  const draw = (path) => {
    const all = outlines(path);
    const largest = [...all].sort((a, b) => Math.abs(area(b)) - Math.abs(area(a)))[0];
    const turned = largest && area(largest) < 0 ? all.map(reverse) : all;
    const parts = (outline) => outline.parts.map(([control, end]) => (control ? `Q${point(control)} ${point(end)}` : `L${point(end)}`));
    return turned.map((outline) => `M${point(outline.start)}${parts(outline).join('')}Z`).join('');
  };
  return shapes(name.replace('!', ''))
    .map((shape) => {
      const path = kit.Path.MakeFromSVGString(shape);
      const line = path.makeStroked({ width: STROKE, cap: kit.StrokeCap.Round, join: kit.StrokeJoin.Round, precision: 8 });
      return draw(line) + (filled ? draw(path) : '');
    })
    .join('');
}

const names = [...new Set(Object.values(sets).flatMap(Object.values))].sort();
const code = (name) => (FIRST_CODE + names.indexOf(name)).toString(16);
const glyphs = names.map(
  (name) =>
    `<glyph glyph-name="${name.replace('!', '-filled').replace('/', '-')}" unicode="&#x${code(name)};" horiz-adv-x="1000" d="${glyph(name)}"/>`,
);
const font = `<svg xmlns="http://www.w3.org/2000/svg"><defs><font id="tavrin-icons" horiz-adv-x="1000"><font-face font-family="Tavrin Icons" units-per-em="1000" ascent="1000" descent="0"/><missing-glyph horiz-adv-x="0"/>${glyphs.join('')}</font></defs></svg>`;
const woff2 = await require('wawoff2').compress(Buffer.from(require('svg2ttf')(font, { ts: 0 }).buffer));
writeFileSync(join(here, '../../public/fonts/tavrin-icons.woff2'), woff2);

// the names of the product's icons, for the page that shows all of them
const productIcons = Object.entries(sets.tvi).map(([icon, name]) => `<glyph glyph-name="${icon}" unicode="&#x${code(name)};"/>`);
writeFileSync(
  join(here, '../../public/fonts/tavrin.svg'),
  `<svg xmlns="http://www.w3.org/2000/svg"><defs><font id="tavrin">\n${productIcons.join('\n')}\n</font></defs></svg>\n`,
);

const rules = (prefix) =>
  Object.entries(sets[prefix])
    .map(([icon, name]) => `.${prefix}-${icon}::before { content: "\\${code(name)}"; content: "\\${code(name)}" / ""; }`)
    .join('\n');
writeFileSync(
  join(here, '../../styles/icons.css'),
  `/* The icon font, built by scripts/icons/build.mjs: change scripts/icons/icons.json, not this file.
   Drawings: Lucide (ISC licence) and our own. Icons have the colour of their text. Their size is the font size, by default 16 px.
   The second \`content\` has an empty alternative text, so that screen readers read the title of an icon button instead. */
@font-face { font-family: "Tavrin Icons"; src: url("/fonts/tavrin-icons.woff2") format("woff2"); font-display: block; }
:root { --glyph-check: "\\${code('check')}"; }   /* drawn inside checkboxes */
.tvi, .fa {
  font-family: "Tavrin Icons"; font-style: normal; font-weight: 400; font-size: 16px; line-height: 1; letter-spacing: 0; text-transform: none;
  display: inline-block; flex: none; width: 1em; height: 1em; text-align: center; vertical-align: -.15em;
  -webkit-font-smoothing: antialiased; -moz-osx-font-smoothing: grayscale;
}
.fa-fw { width: 1.25em; }
.fa-spin { animation: tavrin-spin .9s linear infinite; }
@keyframes tavrin-spin { to { transform: rotate(360deg); } }

/* icons of the product */
${rules('tvi')}

/* icons that users can select for their lists, and general icons */
${rules('fa')}
`,
);
console.log(`${names.length} drawings, ${Object.values(sets).reduce((sum, set) => sum + Object.keys(set).length, 0)} names`);
