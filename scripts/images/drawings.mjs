// All images of the client as code, made of a few shapes in the colours of the themes.

const light = { ground: '#f3f0eb', sheet: '#ffffff', line: '#d2cdc7', soft: '#e6e2dd', text: '#8b857f', ink: '#2f55ab' };
const dark = { ground: '#191d27', sheet: '#262b37', line: '#444a58', soft: '#303541', text: '#7a808e', ink: '#95b4f2' };
const colours = {
  leaf: '#3d814f',
  clay: '#a86233',
  petrol: '#257d90',
  violet: '#8463b8',
  rose: '#b85075',
  ochre: '#946c25',
  ink: '#4972c0',
};
const { leaf, clay, petrol, violet, rose, ochre } = colours;

const svg = (width, height, content) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" fill="none">${content}</svg>`;
const box = (x, y, width, height, radius, fill, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${more}/>`;
const line = (d, stroke, width = 1.5, more = '') =>
  `<path d="${d}" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" ${more}/>`;
const dot = (x, y, radius, fill) => `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`;
/** Draws a line of text as a bar. */
const words = (x, y, length, theme) => box(x, y, length, 5, 2.5, theme.line);
const times = (count, make) => Array.from({ length: count }, (_, index) => make(index)).join('');

// ---- editions: a mark of two strokes and a golden dot

const marks = {
  fendra: { colour: '#2f55ab', d: 'M8 17.5V9.8c0-2 1.3-3.3 3.3-3.3h5.2M8 12.3h6', dot: [16, 17] },
  pemmo: { colour: '#2d7a48', d: 'M6.8 12.6l3.4 3.4 7-8', dot: [17, 17] },
  corvano: { colour: '#21738a', d: 'M6.5 7.5h6M9.5 12.3h6', dot: [16.5, 17] },
  murmo: { colour: '#7a57b3', d: 'M7 17.3V9.5C7 8 8 7 9.5 7h5C16 7 17 8 17 9.5v1.7c0 1.5-1 2.5-2.5 2.5h-4z', dot: [16.8, 17.5] },
  quillory: { colour: '#8c6420', d: 'M7.5 7.5h9M7.5 12.2h9M7.5 17h4', dot: [16, 17] },
  quessa: { colour: '#b04a70', d: 'M8.5 9.3c.3-1.8 1.7-2.9 3.5-2.9 2 0 3.5 1.3 3.5 3.1 0 2.3-3.5 2.5-3.5 4.7', dot: [12, 18] },
  selvaro: { colour: '#a05a2c', d: 'M7 7.5h3.5M13.5 7.5H17M7 12.3h7M7 17h3', dot: [16, 17] },
};
const mark = ({ d, dot: [x, y] }, stroke) => line(d, stroke, 2.6) + dot(x, y, 1.6, '#f3c98b');
const edition = (name) => svg(24, 24, mark(marks[name], marks[name].colour).replace('#f3c98b', '#d9983f'));
const editionWithBackground = (name) => svg(24, 24, box(0, 0, 24, 24, 7, marks[name].colour) + mark(marks[name], '#ffffff'));

// ---- empty states: two sheets of paper, with a hint of the missing content on the upper one

const onPaper = {
  entries:
    '<rect x="33" y="19" width="7" height="7" rx="2" stroke="#8e8881" stroke-width="1.4"/><path d="M45 22.5h24M33 33.5h34M33 40.5h20"/>',
  lists: times(
    3,
    (row) =>
      `<circle cx="36" cy="${20.5 + row * 10}" r="2" fill="${[leaf, clay, petrol][row]}" stroke="none"/><path d="M43 ${20.5 + row * 10}h${[26, 20, 24][row]}"/>`,
  ),
  workspaces: times(
    4,
    (tile) =>
      `<rect x="${33 + (tile % 2) * 20}" y="${17.5 + Math.floor(tile / 2) * 13.5}" width="17" height="10.5" rx="2.5" stroke-width="1.5"/>`,
  ),
  dashboards: `<path d="M34 43h37"/>${times(4, (bar) => box(36 + bar * 8.5, [32, 25, 29, 19][bar], 5.5, 43 - [32, 25, 29, 19][bar], 1.5, [petrol, leaf, ochre, violet][bar], 'fill-opacity=".75" stroke="none"'))}`,
  automations: `<path d="M54 17l-9 14h8l-2 12 10-15h-8z" stroke="${ochre}" stroke-width="1.8"/>`,
  'automation-activities': `<path d="M46 30.5a7.5 7.5 0 1 1-15 0 7.5 7.5 0 0 1 15 0M38.5 26.5v4l2.5 1.5" stroke="#8e8881" stroke-width="1.6"/><path d="M53 24h18M53 31h14M53 38h16"/>`,
  webhooks: `<path d="M41 35.5l7.5-11M58 24.5l7 11M43 38.5h19" stroke-width="1.8"/><g stroke="none">${dot(38.5, 38.5, 4, petrol)}${dot(53.5, 21.5, 4, clay)}${dot(67, 38.5, 4, leaf)}</g>`,
};
const placeholder = (resource, paper) =>
  svg(
    88,
    64,
    `<g transform="rotate(-7 30 34)">${box(8.5, 16.5, 50, 34, 5, '#a39b8f', 'fill-opacity=".16" stroke="#a39b8f" stroke-opacity=".5"')}</g>
    <g transform="rotate(5 54 32)">${box(26.5, 11.5, 52, 38, 5, paper, 'stroke="#a39b8f" stroke-opacity=".7"')}
    <g stroke="#c9c2b8" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round">${onPaper[resource]}</g></g>`,
  );

// ---- the views of a list

const card = (x, y, width, theme, colour) =>
  box(x, y, width, 26, 5, theme.sheet, `stroke="${theme.soft}"`) +
  words(x + 9, y + 10.5, width * 0.4, theme) +
  (colour ? box(x + width - 30, y + 9, 21, 8, 3, colour) : '');
const node = (x, y, width, theme, colour) =>
  box(x, y, width, 22, 6, colour ?? theme.sheet, `stroke="${colour ?? theme.line}"`) +
  box(x + 9, y + 8.5, width - 18, 5, 2.5, colour ? '#ffffff' : theme.line);
const sheet = (theme) => box(24, 22, 272, 178, 9, theme.sheet, `stroke="${theme.soft}"`);

const views = {
  list: (theme) => times(5, (row) => card(28, 22 + row * 33, 264, theme, [leaf, null, violet, clay, petrol][row])),
  kanban: (theme) =>
    times(3, (column) => {
      const x = 26 + column * 92;
      const cards = [3, 4, 2][column];
      return (
        dot(x + 5, 27, 4, [petrol, ochre, leaf][column]) +
        words(x + 14, 24.5, 36, theme) +
        times(cards, (row) => card(x, 42 + row * 32, 84, theme, row % 2 ? null : [rose, petrol, leaf][(row + column) % 3]))
      );
    }),
  calendar: (theme) =>
    sheet(theme) +
    line(`${times(6, (column) => `M${62.9 + column * 38.9} 42V200`)}${times(4, (row) => `M24 ${42 + row * 40}H296`)}`, theme.soft, 1) +
    times(7, (day) => words(32 + day * 38.9, 30, 14, theme)) +
    [
      [1, 0, 2, petrol],
      [4, 0, 1, rose],
      [2, 1, 3, leaf],
      [0, 2, 1, ochre],
      [3, 2, 2, violet],
      [5, 3, 1, clay],
      [1, 3, 2, petrol],
    ]
      .map(([day, week, length, colour]) => box(27 + day * 38.9, 60 + week * 40, length * 38.9 - 6, 11, 3, colour))
      .join(''),
  table: (theme) =>
    sheet(theme) +
    `<path d="M24 48V31a9 9 0 0 1 9-9h254a9 9 0 0 1 9 9v17z" fill="${theme.ground}"/>` +
    line(`M112 22V200M180 22V200M240 22V200${times(6, (row) => `M24 ${48 + row * 25}H296`)}`, theme.soft, 1) +
    times(4, (column) => words([34, 122, 190, 250][column], 32, 30, theme)) +
    times(
      6,
      (row) =>
        words(34, 58 + row * 25, [58, 44, 62, 38, 52, 48][row], theme) +
        box(122, 56 + row * 25, 34, 9, 3, [leaf, petrol, rose, leaf, ochre, violet][row]) +
        words(190, 58 + row * 25, 28, theme) +
        dot(262, 60.5 + row * 25, 5, [clay, violet, petrol, clay, leaf, rose][row]),
    ),
  'mind-map': (theme) =>
    line(
      'M160 104C120 104 130 50 92 50M160 104C120 104 130 104 92 104M160 104C120 104 130 158 92 158M160 104C200 104 190 64 228 64M160 104C200 104 190 144 228 144',
      theme.line,
      2,
    ) +
    node(120, 90, 80, theme, colours.ink) +
    times(3, (row) => node(28, 39 + row * 54, 64, theme)) +
    times(2, (row) => node(228, 53 + row * 80, 64, theme)),
  hierarchy: (theme) =>
    line('M160 50V76M64 102V76H256V102M160 76V102M64 124V156M256 124V140H226V156M256 140H286V156', theme.line, 2) +
    node(122, 28, 76, theme, colours.ink) +
    times(3, (column) => node(30 + column * 96, 102, 68, theme)) +
    node(38, 156, 52, theme) +
    node(202, 156, 44, theme) +
    node(254, 156, 44, theme),
  gantt: (theme) =>
    sheet(theme) +
    line(`M104 22V200${times(4, (column) => `M${142 + column * 38} 22V200`)}`, theme.soft, 1) +
    times(6, (row) => words(34, 42 + row * 25, [52, 40, 56, 44, 50, 36][row], theme)) +
    [
      [110, 62, petrol],
      [140, 50, leaf],
      [164, 76, ochre],
      [196, 40, violet],
      [214, 66, rose],
      [250, 36, clay],
    ]
      .map(([x, length, colour], row) => box(x, 39 + row * 25, length, 11, 4, colour))
      .join('') +
    line('M172 44.5h6v14M190 69.5h8v12', theme.text, 1.2),
  wiki: (theme) =>
    times(6, (row) => words(row % 3 ? 40 : 28, 30 + row * 20, [54, 40, 46, 50, 36, 42][row], theme)) +
    box(110, 22, 186, 178, 9, theme.sheet, `stroke="${theme.soft}"`) +
    box(126, 38, 84, 9, 4, theme.text) +
    times(4, (row) => words(126, 62 + row * 13, [150, 142, 154, 88][row], theme)) +
    box(126, 120, 154, 62, 6, theme.ground) +
    line('M132 174l34-32 22 18 26-28 60 42', petrol, 2.5),
  files: (theme) =>
    times(8, (tile) => {
      const [x, y] = [28 + (tile % 4) * 67, 24 + Math.floor(tile / 4) * 86];
      const colour = [petrol, rose, ochre, leaf, violet, clay, petrol, leaf][tile];
      const picture =
        tile % 3
          ? line(`M${x + 20} ${y + 18}h22M${x + 20} ${y + 27}h22M${x + 20} ${y + 36}h13`, colour, 3)
          : line(`M${x + 12} ${y + 40}l13-15 9 9 7-8 9 14`, colour, 3);
      return box(x, y, 62, 52, 7, theme.sheet, `stroke="${theme.soft}"`) + picture + words(x + 8, y + 62, 44, theme);
    }),
  forms: (theme) =>
    box(74, 18, 172, 182, 10, theme.sheet, `stroke="${theme.soft}"`) +
    box(92, 34, 74, 9, 4, theme.text) +
    times(
      3,
      (row) =>
        words(92, 58 + row * 34, [40, 54, 34][row], theme) + box(92, 68 + row * 34, 136, 16, 5, theme.ground, `stroke="${theme.line}"`),
    ) +
    box(92, 166, 58, 20, 6, colours.ink) +
    box(104, 173.5, 34, 5, 2.5, '#ffffff'),
};
const view = (name, theme) => svg(320, 200, box(0, 0, 320, 200, 12, theme.ground) + views[name](theme));

// ---- larger scenes

const person = (x, y, radius, skin, hair, shirt) =>
  `<g transform="translate(${x} ${y}) scale(${radius / 20})"><clipPath id="p${x}-${y}"><circle r="20"/></clipPath><g clip-path="url(#p${x}-${y})">${dot(0, 0, 20, '#e8dccb')}${box(-15, 9, 30, 20, 12, shirt)}${dot(0, -2, 9, skin)}<path d="M-10-2c-1-8 4-12 10-12s11 4 10 12c-3-1-5-4-6-6-3 3-9 5-14 6" fill="${hair}"/></g></g>`;

const teamspace = (theme) =>
  svg(
    480,
    240,
    box(0, 0, 480, 240, 14, theme.ground) +
      box(36, 34, 188, 110, 10, theme.sheet, `stroke="${theme.soft}"`) +
      times(5, (bar) =>
        box(58 + bar * 30, 122 - [34, 52, 42, 66, 56][bar], 18, [34, 52, 42, 66, 56][bar], 4, [petrol, leaf, ochre, violet, rose][bar]),
      ) +
      box(244, 34, 200, 172, 10, theme.sheet, `stroke="${theme.soft}"`) +
      times(
        4,
        (row) =>
          line(`M262 ${60 + row * 38}h0`, theme.line, 1) +
          box(262, 52 + row * 38, 14, 14, 4, row < 2 ? leaf : theme.ground, `stroke="${row < 2 ? leaf : theme.line}"`) +
          words(288, 56.5 + row * 38, [96, 74, 108, 82][row], theme) +
          dot(422, 59 + row * 38, 8, [clay, violet, petrol, rose][row]),
      ) +
      [
        ['#e9b896', '#5a3324', petrol],
        ['#8a5a3c', '#1f1a17', ochre],
        ['#f0c6a4', '#2c2a33', rose],
        ['#d9a27c', '#7a4a24', leaf],
      ]
        .map((looks, at) => person(58 + at * 46, 182, 20, ...looks))
        .join(''),
  );

/** Images on the features page have their own background, so that one image works in both themes. */
const feature = (content) => svg(320, 200, box(0, 0, 320, 200, 14, light.ground) + content);
const features = {
  'get-perspective': feature(
    box(30, 36, 150, 128, 9, light.sheet, `stroke="${light.soft}"`) +
      times(4, (row) => words(46, 54 + row * 26, [92, 70, 104, 60][row], light)) +
      box(150, 62, 142, 108, 9, light.sheet, `stroke="${light.line}"`) +
      times(4, (bar) => box(170 + bar * 28, 152 - [30, 54, 42, 66][bar], 17, [30, 54, 42, 66][bar], 4, [petrol, leaf, ochre, violet][bar])),
  ),
  'jump-to-tavrin': feature(
    box(46, 44, 96, 62, 9, light.sheet, `stroke="${light.soft}"`) +
      words(60, 62, 56, light) +
      words(60, 76, 40, light) +
      line('M152 82c34 4 46 14 50 38m-11-9 11 10 9-12', colours.ink, 4) +
      `<g transform="translate(170 126) scale(2.4)">${box(0, 0, 24, 24, 7, marks.fendra.colour)}${mark(marks.fendra, '#ffffff')}</g>`,
  ),
  notifications: feature(
    times(
      3,
      (row) =>
        box(74 + row * 12, 34 + row * 46, 190, 38, 9, light.sheet, `stroke="${light.soft}"`) +
        dot(95 + row * 12, 53 + row * 46, 9, [petrol, rose, leaf][row]) +
        words(114 + row * 12, 44 + row * 46, [92, 78, 104][row], light) +
        words(114 + row * 12, 56 + row * 46, [64, 96, 50][row], light),
    ) +
      dot(74, 34, 12, marks.fendra.colour) +
      line('M71.5 31.5 74.5 29v10', '#ffffff', 2.4),
  ),
  'quick-add': feature(
    box(40, 72, 240, 52, 11, light.sheet, `stroke="${marks.fendra.colour}" stroke-width="2.5"`) +
      line('M64 90v16M56 98h16', marks.fendra.colour, 3.2) +
      box(88, 95, 112, 6, 3, light.text) +
      line('M208 88v20', marks.fendra.colour, 2.2) +
      box(234, 86, 30, 24, 6, light.ground, `stroke="${light.line}"`) +
      line('M256 93v6h-13m4-4-4 4 4 4', light.text, 2),
  ),
  'stay-focused': feature(
    times(
      3,
      (row) =>
        `<g opacity="${row === 1 ? 1 : 0.45}">${box(row === 1 ? 54 : 70, 30 + row * 50, row === 1 ? 212 : 180, 40, 9, light.sheet, `stroke="${row === 1 ? marks.fendra.colour : light.soft}" stroke-width="${row === 1 ? 2.5 : 1}"`)}${box(row === 1 ? 70 : 84, 42 + row * 50, 16, 16, 4, light.sheet, `stroke="${light.text}" stroke-width="1.8"`)}${words(row === 1 ? 98 : 112, 47.5 + row * 50, row === 1 ? 120 : 88, light)}</g>`,
    ),
  ),
  'work-offline': feature(
    line('M112 116a26 26 0 0 1 4-51 38 38 0 0 1 72-6 30 30 0 0 1 14 57z', light.text, 3.5, `fill="${light.sheet}"`) +
      line('M104 46 214 132', light.ground, 12) +
      line('M104 46 214 132', clay, 4) +
      box(92, 146, 136, 30, 8, light.sheet, `stroke="${light.soft}"`) +
      box(104, 154, 14, 14, 4, leaf) +
      line('m107.5 161 2.5 2.6 5-5.4', '#ffffff', 2) +
      words(128, 158.5, 78, light),
  ),
};

/** Shown among the icons of the navigation, so it has their style, and takes its colour from the current theme. */
const switcher = svg(
  20,
  20,
  '<style>rect{stroke:#515560}@media (prefers-color-scheme:dark){rect{stroke:#b4b7bf}}</style>' +
    times(4, (at) => box(3.25 + (at % 2) * 7.75, 3.25 + Math.floor(at / 2) * 7.75, 5.75, 5.75, 1, 'none', 'stroke-width="1.4"')),
);

/** Maps each path under /images to its drawing. Images delivered as PNG also have a width in pixels. */
export const pictures = {
  'icon.png': [editionWithBackground('fendra'), 256],
  'tavrin-app-selection-icon.svg': [switcher],
  ...Object.fromEntries(
    Object.keys(marks).flatMap((name) => [
      [`apps/${name}/icon.png`, [edition(name), 96]],
      [`apps/${name}/icon-with-background.png`, [editionWithBackground(name), 96]],
    ]),
  ),
  ...Object.fromEntries(Object.entries(features).map(([name, drawing]) => [`features/${name}.svg`, [drawing]])),
  ...Object.fromEntries(
    Object.entries({ light, dark }).flatMap(([name, theme]) => [
      ...Object.keys(onPaper).map((resource) => [
        `${name}/${resource}-placeholder.png`,
        [placeholder(resource, theme === light ? '#ffffff' : '#ece9e4'), 176],
      ]),
      ...Object.keys(views).map((type) => [`list-views/${name}/${type}-view.png`, [view(type, theme), 640]]),
      [`user-views/${name}/teamspace.png`, [teamspace(theme), 960]],
    ]),
  ),
};
