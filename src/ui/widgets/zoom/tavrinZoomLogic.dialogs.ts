/*
 * Keeps the scale, origin and translation of some content in one observable and computes their
 * next values. Zooming moves the origin to the pointer and corrects the translation, so the
 * content does not jump; panning changes the translation alone.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Transformation } from '../../contracts';

const smallest = 0.1;
const largest = 30;
const sensitivity = 17;

/** Enlarges content so that what is under the pointer stays there. */
lazyModule('tavrin.dialogs').factory(
  'TavrinZoomLogic',
  inject([], () => ({ getPosition }) => {
    const transformation$ = ObservableValue<Transformation>({ originX: 0, originY: 0, translateX: 0, translateY: 0, scale: 1 });
    const change = (changes: Partial<Transformation>) => transformation$.setValue({ ...transformation$.getValue(), ...changes });

    return {
      transformation$,
      // The origin can stay, because at scale 1 it does not affect the position.
      reset: () => change({ translateX: 0, translateY: 0, scale: 1 }),

      zoom({ deltaScale, x, y }) {
        // This must be the box as currently drawn, with the transformation applied, because the
        // pointer's offset is divided by the scale below.
        const { left, top } = getPosition();
        const { originX, originY, translateX, translateY, scale } = transformation$.getValue();
        /** The content is scaled around the pointer from now on; the translation makes up for the new origin. */
        const translate = (pointer: number, origin: number, translation: number) =>
          scale >= smallest && scale <= largest && pointer !== origin
            ? translation + (pointer - origin * scale) * (1 - 1 / scale)
            : translation;
        // With scale 2, origin 100 and the pointer 300 from the left edge, the origin becomes 150
        // and the translation grows by (300 - 200) * (1 - 1/2) = 50. The left edge stays at -100
        // either way.
        transformation$.setValue({
          originX: (x - left) / scale,
          originY: (y - top) / scale,
          translateX: translate(x - left, originX, translateX),
          translateY: translate(y - top, originY, translateY),
          scale: Math.min(Math.max(scale + (deltaScale * scale) / sensitivity, smallest), largest),
        });
      },

      // The arguments are distances to add, not origins.
      panBy({ originX, originY }) {
        const { translateX, translateY } = transformation$.getValue();
        change({ translateX: translateX + originX, translateY: translateY + originY });
      },
      panTo: ({ originX, originY, scale }) => change({ translateX: originX, translateY: originY, scale }),
      isZoomedIn: () => transformation$.getValue().scale > 1,
      isZoomedOut: () => transformation$.getValue().scale < 1,
    };
  }),
);
