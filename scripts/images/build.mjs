// `node scripts/images/build.mjs` writes the images from drawings.mjs to public/images.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { ensureChromium } from '../chromium.mjs';
import { pictures } from './drawings.mjs';

const folder = fileURLToPath(new URL('../../public/images', import.meta.url));
const browser = await chromium.launch({ executablePath: ensureChromium() });
const page = await browser.newPage();

const toPng = async (drawing, width) =>
  Buffer.from(
    await page.evaluate(
      async ([source, pixels]) => {
        const image = new Image();
        image.src = `data:image/svg+xml,${encodeURIComponent(source)}`;
        await image.decode();
        const canvas = document.createElement('canvas');
        canvas.width = pixels;
        canvas.height = Math.round((pixels * image.height) / image.width);
        canvas.getContext('2d').drawImage(image, 0, 0, canvas.width, canvas.height);
        return canvas.toDataURL('image/png').split(',')[1];
      },
      [drawing, width],
    ),
    'base64',
  );

for (const [name, [drawing, width]] of Object.entries(pictures)) {
  const file = join(folder, name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, width ? await toPng(drawing, width) : drawing);
}
await browser.close();
console.log(`${Object.keys(pictures).length} pictures`);
