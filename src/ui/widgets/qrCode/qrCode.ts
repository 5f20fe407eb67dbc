import type { ObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  value$: Observable<unknown>;
  size$?: Observable<number>;
}

/** A text as a code for the camera of a phone. */
module('kelbro.utils').component('tavrinQrCode', {
  template: '<canvas tav-ref="canvas$"></canvas>',
  controller: inject(
    ['$attrs', '$scope', 'BackgroundsService', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $scope, BackgroundsService, tavgularComponentBindings, tavrinLazyLoad) => {
      const { value$, size$ = ObservableValue(248) } = tavgularComponentBindings<Bindings>($scope, $attrs, { value$: '$', size$: '?$' });
      const canvas$ = ObservableValue<JQuery<HTMLCanvasElement> | null>(null);
      expose($scope, { canvas$, size$ });

      // the place is there before the code is; a canvas that gets a size is blank
      const clear = (canvas: HTMLCanvasElement, size: number) => Object.assign(canvas, { width: size, height: size });
      onScopeEnd(
        $scope,
        ObservableValue.when(canvas$, (reference) => reference && clear(reference[0], size$.getValue())),
      );

      tavrinLazyLoad.load('tavrin.qrCode', ['drawQrCode']).then(
        ({ drawQrCode }) => {
          const colors = BackgroundsService.isActiveBackgroundDark()
            ? { background: '#000', foreground: '#fff' }
            : { background: '#fff', foreground: '#000' };
          onScopeEnd(
            $scope,
            ObservableValue.stream([canvas$, value$, size$], (reference, text, size) => {
              if (!reference) return;
              const [canvas] = reference;
              clear(canvas, size);
              if (text) drawQrCode({ canvas, text: String(text), size, ...colors }).catch((error) => console.error(error));
            }),
          );
        },
        (error) => console.error(error),
      );
    },
  ),
});
