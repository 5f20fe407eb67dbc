import { round } from 'lodash-es';
import { Event, type EventBus } from './events';

export const ZOOM_STEP = 0.05;
export const MAX_ZOOM = 1;
export const MIN_ZOOM = 0.25;
export const DEFAULT_ZOOM = 1;

/** Rounds the factor. Otherwise repeated steps would drift past the lowest factor. */
export const stepZoom = (factor: number, steps: number) => round(factor + steps * ZOOM_STEP, 2);

/** Nothing else changes the zoom factor. */
export class ZoomController {
  zoomFactor = DEFAULT_ZOOM;

  constructor(private readonly eventBus: EventBus) {
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => this.zoomTo(DEFAULT_ZOOM));
    eventBus.subscribe(Event.SET_ZOOM, (factor) => this.zoomTo(factor));
  }

  /** Ignores a factor outside the limits. */
  zoomTo(factor: number) {
    if (factor >= MIN_ZOOM && factor <= MAX_ZOOM) {
      this.zoomFactor = factor;
      this.eventBus.publish(Event.ZOOM_CHANGED, factor);
    }
    return this.zoomFactor;
  }
  zoomIn() {
    return this.zoomTo(stepZoom(this.zoomFactor, 1));
  }
  zoomOut() {
    return this.zoomTo(stepZoom(this.zoomFactor, -1));
  }
}
