/*
 * Importing this module adds the complete Lucide font to the page, with a rule for each icon's
 * class.
 */
import codePoints from 'lucide-static/font/codepoints.json';
import fontUrl from 'lucide-static/font/lucide.woff2?url';

const sheet = new CSSStyleSheet();
// A code of 57344 becomes the escape \e000.
sheet.replaceSync(
  [
    `@font-face { font-family: "Tavrin Whole Icons"; src: url("${new URL(fontUrl, document.baseURI).href}") format("woff2"); font-display: block; }`,
    '.fa[class*="lucide-"] { font-family: "Tavrin Whole Icons"; }',
    ...Object.entries(codePoints).map(([name, code]) => `.lucide-${name}::before { content: "\\${code.toString(16)}"; }`),
  ].join('\n'),
);
document.adoptedStyleSheets.push(sheet);
