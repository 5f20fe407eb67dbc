/** Draws the images of the background catalogue. */

/** Returns a pseudo-random generator that always produces the same numbers for a seed, so that an image never changes. */
function dice(seed: number) {
  let state = seed;
  return (from: number, to: number) => {
    state = (state * 48271) % 2147483647;
    return Math.round(from + (state / 2147483647) * (to - from));
  };
}

const times = <Item>(count: number, make: (index: number) => Item) => Array.from({ length: count }, (_, index) => make(index));

const svg = (width: number, height: number, ground: string, content: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" preserveAspectRatio="xMidYMid slice"><rect width="100%" height="100%" fill="${ground}"/>${content.join('')}</svg>`;

/** Ranges of hills, the nearest the darkest. */
function hills() {
  const colours = ['#c3d3e6', '#9db7d4', '#7395bb', '#4c729d', '#2f5480', '#1d3a5f'];
  const roll = dice(7);
  const ranges = colours.map((colour, index) => {
    const top = 420 + index * 100;
    const heights = times(9, () => top + roll(-90, 90));
    const slopes = heights.slice(1).map((height, index) => {
      const middle = index * 240 + 120;
      return `C${middle} ${heights[index]} ${middle} ${height} ${middle + 120} ${height}`;
    });
    return `<path fill="${colour}" d="M0 1200L0 ${heights[0]}${slopes.join('')}L1920 1200Z"/>`;
  });
  return svg(1920, 1200, '#e6edf4', ['<circle cx="1380" cy="300" r="90" fill="#fbf6ea"/>', ...ranges]);
}

/** A texture of paper fibres that can be tiled. */
function paper() {
  const roll = dice(11);
  const fibres = times(60, () => {
    const [x, y] = [roll(8, 232), roll(8, 232)];
    return `<path d="M${x} ${y}q${roll(-6, 6)} ${roll(-6, 6)} ${roll(-8, 8)} ${roll(-8, 8)}" stroke="#cfc6b6" stroke-width=".7" fill="none"/>`;
  });
  return svg(240, 240, '#f1ede5', fibres);
}

/** Lines of light that lead to the horizon. */
function grid() {
  const across = times(14, (index) => 600 + index * index * 3.6).map((y) => `M0 ${y}H1920`);
  const ahead = times(33, (index) => `M960 600L${(index - 16) * 240 + 960} 1200`);
  const glow = '<path d="M0 600H1920" stroke="#b9f6ff" stroke-width="4"/>';
  return svg(1920, 1200, '#050b14', [
    `<path d="${[...across, ...ahead].join('')}" stroke="#18c8e6" stroke-width="1.5" opacity=".55"/>`,
    glow,
  ]);
}

/** Columns of falling marks. */
function rain() {
  const roll = dice(23);
  const columns = times(80, (column) =>
    times(roll(6, 22), (row) => {
      const [x, y] = [column * 24 + 4, row * 30 + roll(0, 3) * 6 + (column % 7) * 60];
      const shape = ['h12v12', 'v14h8', 'l12 12m0-12l-12 12', 'h12m-6 0v14', 'v14m6-14v14'][roll(0, 4)];
      return `<path d="M${x} ${y}${shape}" opacity="${(0.15 + row / 26).toFixed(2)}"/>`;
    }).join(''),
  );
  return svg(1920, 1200, '#020a04', [`<g stroke="#2fdc6b" stroke-width="2" fill="none">${columns.join('')}</g>`]);
}

/** A turning core of rings on dark red. */
function core() {
  const rings = [120, 180, 250, 330, 430].map(
    (radius, index) =>
      `<circle cx="960" cy="600" r="${radius}" stroke="${index % 2 ? '#f2b632' : '#8fe3ff'}" stroke-width="${14 - index * 2}" stroke-dasharray="${radius / 3} ${radius / (index + 5)}" opacity="${0.8 - index * 0.13}"/>`,
  );
  return svg(1920, 1200, '#2a0608', [`<g fill="none">${rings.join('')}</g>`, '<circle cx="960" cy="600" r="70" fill="#d9f6ff"/>']);
}

export const backgroundPictures = { hills, paper, grid, rain, core };
