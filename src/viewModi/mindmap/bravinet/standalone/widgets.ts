/**
 * This folder has what a page of its own needs around the canvas: toolbar, inspector, status bar, help and document dialogs.
 * The mind map view builds none of it.
 */
import '/templates/lazy-modules/tavrin.viewModi.mindmap/bravinet-standalone.css';
import { drawElement, drawIcon } from '../../../../binding/utils/drawElement';
import { withId } from '../page';

export function drawButton(id: string, label: string, onClick: () => unknown, icon?: string | null) {
  const button = drawElement('button', 'tavrin-ui-text-button ui-corner-all', ...(icon ? [drawIcon(icon)] : []), label);
  button.addEventListener('click', onClick);
  return Object.assign(button, { type: 'button' }, id && { id });
}

export function drawCheckbox(id: string, label: string, onChange: (isChecked: boolean) => unknown) {
  const input = Object.assign(withId(id, drawElement('input', '')), { type: 'checkbox' });
  input.addEventListener('change', () => onChange(input.checked));
  return { input, element: drawElement('label', '', input, label) };
}

export const drawButtonSet = (...controls: HTMLElement[]) => drawElement('span', 'buttonset', ...controls);

/** Makes a modal dialog that can be opened once. It is removed from the page when it closes. */
export function makeDialog(className: string, title: string, content: HTMLElement[], closeLabel = 'Close') {
  const element = drawElement('dialog', `bravinet-dialog ${className}`, drawElement('h2', '', title), ...content);
  element.append(drawButton('', closeLabel, () => element.close()));
  element.setAttribute('aria-label', title);
  element.addEventListener('close', () => element.remove());
  return { element, open: () => document.body.appendChild(element).showModal(), close: () => element.close() };
}

export const fade = (element: HTMLElement, direction: 'in' | 'out', duration: number) =>
  element.animate({ opacity: direction === 'in' ? [0, 1] : [1, 0] }, duration);

/** Returns the box in page coordinates. */
export function getPageBox(element: Element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { left: left + window.scrollX, top: top + window.scrollY, width, height };
}

export const toPixels = (lengths: Record<string, number>) =>
  Object.fromEntries(Object.entries(lengths).map(([name, length]) => [name, `${length}px`]));
