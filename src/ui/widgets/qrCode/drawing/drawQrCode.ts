import { toCanvas } from 'qrcode';
import { inject } from '../../../../framework/injectables';
import { lazyModule } from '../../../../framework/modules';

interface Options {
  canvas: HTMLCanvasElement;
  text: string;
  /** The side of the square in pixels. */
  size: number;
  background: string;
  foreground: string;
}

declare module '../../../../framework/injectables' {
  interface Injectables {
    /** Draws the code over the whole canvas. A text that is too long for one rejects. */
    drawQrCode: (options: Options) => Promise<unknown>;
  }
}

lazyModule('tavrin.qrCode').factory(
  'drawQrCode',
  inject([], () => ({ canvas, text, size, background, foreground }: Options) => {
    const color = { light: background, dark: foreground };
    // a quarter of the code may be lost, as under a smudge
    return toCanvas(canvas, text, { width: size, errorCorrectionLevel: 'H', color });
  }),
);
