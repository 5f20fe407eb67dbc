import { escapeMarkup, unescapeHtml } from '../../shared/utils/html';

/** Builds an element. Attribute values are escaped, but `content` must already be markup. */
export const tag = (name: string, attributes: Record<string, string | number>, ...content: string[]) =>
  `<${name}${Object.entries(attributes)
    .map(([key, value]) => ` ${key}="${escapeMarkup(String(value))}"`)
    .join('')}>${name === 'img' ? '' : `${content.join('')}</${name}>`}`;

export const div = (className: string, ...content: string[]) => tag('div', className ? { class: className } : {}, ...content);
export const bullets = (items: string[]) => tag('ul', {}, ...items.map((item) => tag('li', {}, item)));
export const tick = (isChecked: unknown) => tag('i', { class: isChecked ? 'fa fa-check-circle' : 'fa fa-circle-thin' });

/** Stored titles may be escaped or not. Both are printed as the user reads them. */
export const storedTitle = (text: string | null | undefined) => escapeMarkup(unescapeHtml(text ?? ''));

export const header = (name: string) =>
  div('print-list-entry__element-header', div('print-list-entry__element-header__title', escapeMarkup(name)));

export const block = (name: string, value: string, modifier?: string) =>
  div(`print-list-entry__element${modifier ? ` print-list-entry__element--${modifier}` : ''}`, header(name), value);
