/** The elements and attributes that are allowed in users' markup. */

const toTable = (rows: Record<string, string>) =>
  Object.entries(rows).flatMap(([tags, attributes]) => tags.split(' ').map((tag) => [tag, attributes.split(' ').filter(Boolean)] as const));

/**
 * HTML elements for formatted text, links, tables, pictures and media. One key may hold several
 * tags that share a list, so `'td th'` yields a row for `td` and one for `th`. A tag with an empty
 * list is still allowed, but keeps only the names in `everywhere`, such as `class`. Names must be
 * in lower case, because `filterMarkup` in `sanitizer.ts` lowers tag and attribute names before it
 * looks them up. A tag in none of the tables, such as `iframe`, ends up as visible text.
 */
const text = toTable({
  a: 'target rel href title',
  abbr: 'title',
  area: 'shape coords href alt',
  audio: 'autoplay controls crossorigin loop muted preload src',
  'bdi bdo': 'dir',
  blockquote: 'cite',
  'col colgroup': 'align valign span width',
  'del ins': 'datetime',
  details: 'open',
  font: 'color size face',
  img: 'src alt title width height',
  table: 'width border align valign',
  'tbody tfoot thead': 'align valign',
  'td th': 'width rowspan colspan align valign',
  tr: 'rowspan align valign',
  video: 'autoplay controls crossorigin loop muted playsinline poster preload src height width',
  'address article aside b big br caption center cite code dd div dl dt em figcaption figure footer h1 h2 h3 h4 h5 h6 header hr i li mark nav ol p pre s section small span sub summary sup strong strike tt u ul':
    '',
});

/** Leaves out "style" elements, because their rules would apply to the whole page. */
const vectorGraphics = toTable({
  a: 'href id style systemlanguage transform',
  'animatemotion animatetransform': 'id style systemlanguage',
  circle: 'cx cy id pathlength r style systemlanguage transform',
  clippath: 'clippathunits id style systemlanguage transform',
  'defs g switch': 'id style systemlanguage transform',
  'desc metadata title': 'id style',
  ellipse: 'cx cy id pathlength rx ry style systemlanguage transform',
  filter: 'filterunits height href id primitiveunits style width x y',
  image: 'height href id preserveaspectratio style systemlanguage transform width x y',
  line: 'id pathlength style systemlanguage transform x1 x2 y1 y2',
  lineargradient: 'gradienttransform gradientunits href id spreadmethod style x1 x2 y1 y2',
  marker: 'id markerheight markerunits markerwidth preserveaspectratio refx refy style viewbox',
  mask: 'height id maskcontentunits maskunits style systemlanguage width x y',
  mpath: 'href id style',
  path: 'id pathlength style systemlanguage transform d',
  pattern: 'height href id patterncontentunits patterntransform patternunits preserveaspectratio style systemlanguage viewbox width x y',
  'polygon polyline': 'id pathlength points style systemlanguage transform',
  radialgradient: 'cx cy fx fy gradienttransform gradientunits href id r spreadmethod style',
  rect: 'height id pathlength rx ry style systemlanguage transform width x y',
  stop: 'id offset style',
  svg: 'height id preserveaspectratio style systemlanguage transform viewbox width x y zoomandpan',
  symbol: 'id preserveaspectratio style viewbox',
  'text tspan': 'dx dy id lengthadjust rotate style systemlanguage textlength transform x y',
  textpath: 'href id lengthadjust method startoffset style systemlanguage textlength transform',
  view: 'id preserveaspectratio style viewbox zoomandpan',
});

/** "tavrin-inline" marks links in rich text that are shown as embedded content. */
const ownAdditions = toTable({ a: 'tavrin-inline', ol: 'start', 'legend fieldset label': '' });

/** The source lines of rendered Markdown, and attributes that are allowed on every element. */
const everywhere = ['class', 'style', 'data-start-line', 'data-end-line', 'title'];

/** Maps each tag to its attributes. */
export const allowedAttributes = new Map<string, Set<string>>();
// Merges the three tables, because a tag can be in more than one: `a` is in all of them and `ol`
// in two. A later row only adds names, so it can't take an attribute away. The map doesn't tell
// HTML from SVG: `a` gets `id` and `transform` from the SVG table, so links in ordinary text may
// keep them too. `sanitizer.ts` copies the names into DOMPurify's configuration once, when it is
// loaded, so the map must be complete by then.
for (const [tag, attributes] of [...text, ...vectorGraphics, ...ownAdditions]) {
  // The first row of a tag starts from the five shared names, and a later row from what the tag
  // has so far. For `ol`, the first row gives just these five, and the second adds `start`. For
  // `a`, the first row gives eight, since `title` is already a shared name and the set drops the
  // duplicate. The SVG row then adds `id`, `systemlanguage` and `transform`, and the last row
  // `tavrin-inline`, which makes twelve.
  allowedAttributes.set(tag, new Set([...(allowedAttributes.get(tag) ?? everywhere), ...attributes]));
}

/**
 * The CSS properties that are allowed for an element's own text and box. None of them can move it away, except offsets of a relative
 * position.
 */
export const allowedProperties = new Set(
  (
    'top left bottom color width height margin min-width margin-top margin-left margin-right padding-left vertical-align ' +
    'background-color border-color border-style border-width border-top-width border-right-style border-right-width border-bottom-width ' +
    'background background-image background-position background-repeat background-size ' +
    'border border-top border-right border-bottom border-left border-top-color border-right-color border-bottom-color border-left-color ' +
    'border-top-style border-bottom-style border-left-style border-left-width border-radius border-collapse border-spacing box-sizing ' +
    'caption-side clear direction display empty-cells float font font-family font-feature-settings font-size font-stretch font-style ' +
    'font-variant font-weight hyphens letter-spacing line-height list-style list-style-position list-style-type margin-bottom ' +
    'max-height max-width min-height opacity orphans overflow-wrap padding padding-top padding-right padding-bottom table-layout ' +
    'tab-size text-align text-align-last text-decoration text-decoration-color text-decoration-line text-decoration-style text-indent ' +
    'text-overflow text-transform unicode-bidi white-space widows word-break word-spacing word-wrap ' +
    'fill fill-opacity fill-rule stroke stroke-dasharray stroke-dashoffset stroke-linecap stroke-linejoin stroke-opacity stroke-width ' +
    'stop-color stop-opacity text-anchor'
  ).split(' '),
);
