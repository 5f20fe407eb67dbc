import { toCanvas } from 'qrcode';
import { inject } from '../../../../framework/injectables';
import { lazyModule } from '../../../../framework/modules';

interface Options {
  canvas: HTMLCanvasElement;
  text: string;
  /** The width and height in pixels. */
  size: number;
  background: string;
  foreground: string;
}

declare module '../../../../framework/injectables' {
  interface Injectables {
    /** Draws the code on the whole canvas. Rejects if the text is too long. */
    drawQrCode: (options: Options) => Promise<unknown>;
  }
}

lazyModule('tavrin.qrCode').factory(
  'drawQrCode',
  inject([], () => ({ canvas, text, size, background, foreground }: Options) => {
    const color = { light: background, dark: foreground };
    // the code remains readable if a quarter of it is damaged
    return toCanvas(canvas, text, { width: size, errorCorrectionLevel: 'H', color });
  }),
);
