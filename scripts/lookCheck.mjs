// node scripts/lookCheck.mjs FOLDER [PAGE…] : draws the reference pages in FOLDER with their own style sheets and with the ones
// that the client is built with, and compares them pixel by pixel. Pairs that differ are kept in .cache/look.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { extname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { build } from 'vite';
import { ensureChromium } from './chromium.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const [folder, ...wanted] = process.argv.slice(2);
if (!folder) throw new Error('Name the folder that holds the reference pages.');

/** The client's sheets as the build delivers them: the start-up ones, then those that come with lazy modules, then the themes. */
async function builtStyles() {
  const entry = 'virtual:look';
  const { output } = await build({
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'look-entry',
        resolveId: (id) => (id === entry ? join(root, 'src/look.ts') : null),
        load: (id) =>
          id.endsWith('/src/look.ts')
            ? "import './framework/styleSheets'; import.meta.glob('/templates/lazy-modules/**/*.css', { eager: true });"
            : null,
      },
    ],
    build: { write: false, copyPublicDir: false, assetsInlineLimit: 0, target: 'es2023', rolldownOptions: { input: entry } },
  });
  const sheets = output.filter((file) => file.fileName.endsWith('.css')).map((file) => file.source);
  const themes = readdirSync(join(root, 'styles/themes')).map((file) => readFileSync(join(root, 'styles/themes', file), 'utf8'));
  return [...sheets, ...themes].join('\n');
}

const types = { '.html': 'text/html', '.css': 'text/css', '.js': 'text/javascript', '.svg': 'image/svg+xml', '.woff2': 'font/woff2' };
const styles = await builtStyles();

/** Serves the folder's files; `ours` puts the client's styles in the place of the folder's. */
function serve(ours) {
  return (route) => {
    const { pathname } = new URL(route.request().url());
    const contentType = types[extname(pathname)] ?? 'application/octet-stream';
    if (ours && extname(pathname) === '.css') return route.fulfill({ contentType, body: pathname === '/tokens.css' ? styles : '' });
    const file = join(ours && pathname.startsWith('/fonts/') ? join(root, 'public') : resolve(folder), pathname);
    return existsSync(file) ? route.fulfill({ contentType, body: readFileSync(file) }) : route.fulfill({ status: 404 });
  };
}

// pictures are scaled before they are drawn, so that two shots of one page are the same
const browser = await chromium.launch({
  executablePath: ensureChromium(),
  args: ['--disable-checker-imaging', '--disable-low-res-tiling', '--num-raster-threads=1'],
});
const openAs = async (ours) => {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 }, reducedMotion: 'reduce' });
  await context.route('http://look.test/**', serve(ours));
  return context.newPage();
};
const [theirs, ours, judge] = [await openAs(false), await openAs(true), await browser.newPage()];

async function shoot(page, address) {
  await page.goto(`http://look.test/${address}`, { waitUntil: 'networkidle' });
  await page.evaluate(() => document.fonts.ready);
  await page.addStyleTag({
    content: '*, *::before, *::after { animation: none !important; transition: none !important; caret-color: transparent !important }',
  });
  return page.screenshot({ fullPage: true });
}

/** The number of pixels that differ, or a sentence when the sizes do. */
const compare = (a, b) =>
  judge.evaluate(
    async (images) => {
      const [first, second] = await Promise.all(
        images.map(async (data) => {
          const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
          const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
          context.drawImage(picture, 0, 0);
          return context.getImageData(0, 0, picture.width, picture.height);
        }),
      );
      if (first.width !== second.width || first.height !== second.height)
        return `${first.width}×${first.height}, now ${second.width}×${second.height}`;
      // the same round corner is not always smoothed to the very same colour
      const differs = (index) =>
        [0, 1, 2].some((channel) => Math.abs(first.data[index * 4 + channel] - second.data[index * 4 + channel]) > 8);
      const box = [Infinity, Infinity, 0, 0];
      let count = 0;
      for (let index = 0; index < first.width * first.height; index++) {
        if (!differs(index)) continue;
        const [left, top] = [index % first.width, Math.floor(index / first.width)];
        box.splice(0, 4, Math.min(box[0], left), Math.min(box[1], top), Math.max(box[2], left), Math.max(box[3], top));
        count++;
      }
      // a few single pixels are the machine's, no rule draws so little
      return count > 16 && `${count} pixels between ${box.slice(0, 2)} and ${box.slice(2)}`;
    },
    [a.toString('base64'), b.toString('base64')],
  );

const variants = { 'dialogs.html': ['form', 'settings', 'menu', 'confirm', 'toasts', 'overlay'], 'phone.html': ['sheet'] };
const differing = join(root, '.cache/look');
rmSync(differing, { recursive: true, force: true });
mkdirSync(differing, { recursive: true });
for (const page of readdirSync(folder).filter((file) => file.endsWith('.html') && (!wanted.length || wanted.includes(file.slice(0, -5))))) {
  for (const theme of ['light', 'dark']) {
    for (const show of ['', ...(variants[page] ?? [])]) {
      const address = `${page}?theme=${theme}${show && `&show=${show}`}`;
      let shots;
      let difference;
      // on a busy machine a picture is sometimes drawn before it is finely scaled, so a difference counts when it stays
      for (let attempt = 0; attempt < 3 && difference !== false; attempt++) {
        shots = [await shoot(theirs, address), await shoot(ours, address)];
        difference = await compare(...shots);
      }
      console.log(`${difference ? 'DIFFERS' : 'same   '}  ${address}  ${difference || ''}`);
      if (!difference) continue;
      process.exitCode = 1;
      const name = address.replace(/\W+/g, '-');
      writeFileSync(join(differing, `${name}-reference.png`), shots[0]);
      writeFileSync(join(differing, `${name}-ours.png`), shots[1]);
    }
  }
}
await browser.close();
