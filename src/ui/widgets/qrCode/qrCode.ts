/*
 * Draws a value on a canvas with a function that is loaded lazily, and again whenever the canvas,
 * the value or the size changes. Until the function is there, only the size of the canvas is set,
 * so that the layout does not jump. Size and value stay observable, while the colours are fixed
 * once.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  value$: Observable<unknown>;
  size$?: Observable<number>;
}

/** Shows a text as a QR code. */
module('kelbro.utils').component('tavrinQrCode', {
  template: '<canvas tav-ref="canvas$"></canvas>',
  controller: inject(
    ['$attrs', '$scope', 'BackgroundsService', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $scope, BackgroundsService, tavgularComponentBindings, tavrinLazyLoad) => {
      const { value$, size$ = ObservableValue(248) } = tavgularComponentBindings<Bindings>($scope, $attrs, { value$: '$', size$: '?$' });
      // Null until the template's `tav-ref` supplies the canvas, so both subscriptions below check
      // for it.
      const canvas$ = ObservableValue<JQuery<HTMLCanvasElement> | null>(null);
      expose($scope, { canvas$, size$ });

      // reserve the space before the code is drawn; setting the size clears the canvas
      const clear = (canvas: HTMLCanvasElement, size: number) => Object.assign(canvas, { width: size, height: size });
      onScopeEnd(
        $scope,
        ObservableValue.when(canvas$, (reference) => reference && clear(reference[0], size$.getValue())),
      );

      tavrinLazyLoad.load('tavrin.qrCode', ['drawQrCode']).then(
        ({ drawQrCode }) => {
          // Read outside the stream, so a later change of the background does not recolour the
          // code.
          const colors = BackgroundsService.isActiveBackgroundDark()
            ? { background: '#000', foreground: '#fff' }
            : { background: '#fff', foreground: '#000' };
          onScopeEnd(
            $scope,
            ObservableValue.stream([canvas$, value$, size$], (reference, text, size) => {
              if (!reference) return;
              const [canvas] = reference;
              // Comes before the check of the text, so that an old code disappears when the text
              // does.
              clear(canvas, size);
              // The value may be of any type, so 12 is drawn as "12". A rejection, as for a text
              // that is too long, is logged, and later values are still drawn.
              if (text) drawQrCode({ canvas, text: String(text), size, ...colors }).catch((error) => console.error(error));
            }),
          );
        },
        (error) => console.error(error),
      );
    },
  ),
});
