import { drawElement, drawIcon } from '../../../binding/utils/drawElement';

export function setLabel(button: HTMLElement, label: string) {
  button.title = label;
  button.setAttribute('aria-label', label);
}

export function drawNodeButton(className: string, icon: string, label: string, onClick: () => void) {
  const button = drawElement('button', `mindmap-not-dragscrollable ${className} no-select`, drawIcon(`tvi tvi-${icon}`));
  button.type = 'button';
  setLabel(button, label);
  button.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    onClick();
  });
  return button;
}

/** Puts buttons and creators at the end of a node that faces away from its parent. */
export function setSide(element: HTMLElement, offsetX: number) {
  element.classList.toggle('right', offsetX > 0);
  element.classList.toggle('left', offsetX <= 0);
}
