import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { textEllipsis } from '../../shared/constants/texts';

const lengthOf = (node: Node) => (node instanceof Comment ? 0 : (node.textContent?.length ?? 0));

/** Removes the given number of characters from the end, and one more for the ellipsis. */
function cut(node: Node, excess: number): void {
  let left = excess;
  for (const child of [...node.childNodes].reverse()) {
    const length = lengthOf(child);
    if (length <= left) {
      child.remove();
      left -= length;
      continue;
    }
    // do not split surrogate pairs, because half of one is displayed as a box
    if (child instanceof Text) child.data = child.data.slice(0, length - left - 1).replace(/[\ud800-\udbff]$/, '') + textEllipsis;
    else cut(child, left);
    return;
  }
}

module('kelbro.utils').filter(
  'shortenHtml',
  inject(['$sce'], ($sce) => (html: unknown, limit?: unknown) => {
    // content of a template element neither loads files nor runs scripts
    const template = document.createElement('template');
    template.innerHTML = $sce.getTrustedHtml(html) ?? '';
    const excess = lengthOf(template.content) - (Number.isFinite(limit) ? (limit as number) : 500);
    if (excess > 0) cut(template.content, excess);
    return template.innerHTML;
  }),
);
