import { type BaseBrush, type Canvas, CircleBrush, PatternBrush, PencilBrush, SprayBrush } from 'fabric';

type Draw = (context: CanvasRenderingContext2D) => void;

/** Creates a brush that paints a repeated pattern in the current colour. */
function makePatternBrush(canvas: Canvas, size: number, draw: Draw) {
  const brush = new PatternBrush(canvas);
  brush.getPatternSrc = () => {
    const tile = Object.assign(document.createElement('canvas'), { width: size, height: size });
    const context = tile.getContext('2d')!;
    Object.assign(context, { strokeStyle: brush.color, fillStyle: brush.color, lineWidth: 5 });
    draw(context);
    return tile;
  };
  return brush;
}

const line =
  (...[x1, y1, x2, y2]: number[]): Draw =>
  (context) => {
    context.beginPath();
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
    context.stroke();
  };

const side = 10;
/** The diagonal of a square that is rotated by 45 degrees. */
const diagonal = side * Math.SQRT2;

export const brushMakers: Readonly<Record<string, (canvas: Canvas) => BaseBrush>> = {
  PencilBrush: (canvas) => new PencilBrush(canvas),
  CircleBrush: (canvas) => new CircleBrush(canvas),
  SprayBrush: (canvas) => new SprayBrush(canvas),
  PatternBrush: (canvas) => new PatternBrush(canvas),
  hline: (canvas) => makePatternBrush(canvas, 10, line(0, 5, 10, 5)),
  vline: (canvas) => makePatternBrush(canvas, 10, line(5, 0, 5, 10)),
  square: (canvas) => makePatternBrush(canvas, side + 2, (context) => context.fillRect(0, 0, side, side)),
  diamond: (canvas) =>
    makePatternBrush(canvas, Math.round(diagonal + 5), (context) => {
      context.translate(diagonal / 2, diagonal / 2);
      context.rotate(Math.PI / 4);
      context.fillRect(-side / 2, -side / 2, side, side);
    }),
};
