/**
 * The editing area treats unknown elements as blocks and removes them. While a text is edited, they are replaced by elements that
 * it supports. This attribute contains the original element.
 */
const attribute = 'data-stands-for';
const inline = ['mark', 'tt', 'big', 'label'];
const blocks = ['details', 'summary', 'center', 'nav', 'fieldset'];
/** Elements whose content cannot be edited. */
const whole = 'video, audio, svg, area';

function exchange(element: Element, name: string): Element {
  const other = element.ownerDocument.createElement(name);
  for (const { name: key, value } of element.attributes) if (key !== attribute) other.setAttribute(key, value);
  other.append(...element.childNodes);
  element.replaceWith(other);
  return other;
}

/** `toOwnUrl` returns the URL that loads a picture on this page. */
export function insertPlaceholders(root: ParentNode & Node, toOwnUrl: (url: string) => string): void {
  for (const picture of root.querySelectorAll('img')) {
    const given = picture.getAttribute('src') ?? '';
    const url = toOwnUrl(given);
    if (url === given) continue;
    picture.setAttribute(attribute, picture.outerHTML);
    picture.src = url;
  }
  for (const element of root.querySelectorAll(whole)) {
    if (!root.contains(element)) continue;
    const picture = document.createElement('img');
    picture.alt = element.localName;
    if (element.localName === 'svg')
      picture.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(element))}`;
    picture.setAttribute(attribute, element.outerHTML);
    element.replaceWith(picture);
  }
  for (const element of root.querySelectorAll(inline.join())) exchange(element, 'data').setAttribute(attribute, element.localName);
  for (const element of root.querySelectorAll(blocks.join())) exchange(element, 'section').setAttribute(attribute, element.localName);
}

/** Restores the original elements. The markup may be untrusted, and is not sanitized here. */
export function restoreOriginals(html: string): string {
  if (!html.includes(attribute)) return html;
  const template = document.createElement('template');
  template.innerHTML = html;
  for (const element of template.content.querySelectorAll(`[${attribute}]`)) {
    const meant = element.getAttribute(attribute)!;
    if (element.localName === 'img') element.outerHTML = meant;
    else if ([...inline, ...blocks].includes(meant)) exchange(element, meant);
  }
  return template.innerHTML;
}
