/*
 * Keeps the zoom factor of a mind map and turns it into card sizes. The handler starts from the
 * factor in the view's settings, steps it within fixed limits and writes it back after a pause,
 * while `scaleCards` puts a given factor into CSS properties.
 */
import { clamp, debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, followChanges, onScopeEnd } from '../../binding/screen';
import type { ViewModel } from '../../workspaces/contracts';
import { MAX_ZOOM, MIN_ZOOM, stepZoom } from './bravinet/zoomController';

const SAVE_DELAY_MS = 500;
export const NODE_WIDTH = 200;

/** Stores the zoom factor in the view's settings, and applies it to the cards. */
export function makeZoomHandler(scope: angular.IScope, view: ViewModel, maySaveView: () => boolean) {
  const stored = view.getSettings().zoomFactor;
  // A missing, zero, negative, NaN or too large value falls back to 1, but a positive one below
  // the minimum is raised to `MIN_ZOOM`.
  const model$ = ObservableValue(typeof stored === 'number' && stored > 0 && stored <= MAX_ZOOM ? Math.max(stored, MIN_ZOOM) : 1);
  const settings$ = followChanges(scope, view, () => view.getSettings());
  const zoomBy = (steps: number) => model$.setValue(clamp(stepZoom(model$.getValue(), steps), MIN_ZOOM, MAX_ZOOM));

  // The permission is checked when the delay has passed, not when the user zooms. Without it the
  // zoom still works, but isn't stored.
  const saveSoon = debounce(() => {
    if (!maySaveView()) return;
    view.extendSettings({ zoomFactor: model$.getValue() });
    void view.save();
  }, SAVE_DELAY_MS);
  // The flush at the end saves a change made within the last half second, and does nothing if no
  // save is waiting.
  onScopeEnd(scope, model$.onChange(saveSoon), saveSoon.flush);

  return {
    model$,
    zoomIn: () => zoomBy(1),
    zoomOut: () => zoomBy(-1),
    badgeConfig$: computed(
      scope,
      [model$, settings$],
      (factor, { maxNumberOfElementsInBadge, badgeImagePosition }) =>
        factor === 1
          ? {
              maxNumberOfElementsInBadge: maxNumberOfElementsInBadge || 1,
              imagePosition: badgeImagePosition || 'right',
              checkboxPosition: 'fixed',
              oneLine: false,
            }
          : { maxNumberOfElementsInBadge: 0, imagePosition: 'none', checkboxPosition: 'none', oneLine: true },
      { distinctUntilChanged: true },
    ),
  };
}

/** Sets the CSS properties by which the style sheet sizes the cards. */
export function scaleCards(viewElement: HTMLElement, factor: number) {
  const sizes = { width: NODE_WIDTH, height: 33, padding: 3, 'font-size': 18, 'line-height': 25, 'root-shift': 15 };
  // Rounds up to whole pixels: 33 at 0.5 becomes 17. The small deduction absorbs floating-point
  // error, since 200 * 1.1 gives 220.00000000000003 and would otherwise become 221.
  for (const [name, size] of Object.entries(sizes)) viewElement.style.setProperty(`--node-${name}`, `${Math.ceil(size * factor - 1e-6)}px`);
  viewElement.classList.toggle('tavrin-mindmap-view--zoomed-out', factor !== 1);
}
