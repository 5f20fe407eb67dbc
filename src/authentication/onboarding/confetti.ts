/*
 * Animates confetti on a canvas of its own and removes the canvas after the last piece is gone.
 * Each frame measures the elapsed time, starts a burst if one is due, moves the pieces, drops
 * those that are finished and draws the rest. Speeds are in pixels per second, so the motion does
 * not depend on the frame rate.
 */
import { random, sample } from 'lodash-es';

const colors = ['#336edd', '#6a6de6', '#ad6bf0', '#e37de4', '#fcabb6'];
const LIFE_SECONDS = 5;
const BURST_SECONDS = 0.1;
/**
 * With 0.1 seconds between them, 20 bursts take two seconds. Pieces of the last burst can live for
 * five more.
 */
const BURSTS = 20;
/** The number of pixels per unit of speed and acceleration. */
const UNIT = 30;
const GRAVITY = 20 * UNIT;

function makeParticle(side: -1 | 1, isNarrow: boolean) {
  // This gives 600 pixels per second in a narrow window and 750 to 1500 otherwise.
  const speed = (isNarrow ? 20 : random(25, 50, true)) * UNIT;
  const direction = Math.PI / 4 + random(-0.4, 0.4, true);
  // The left side is -1, which makes speedX positive, so both sides shoot inwards. speedY is
  // negative because y grows downwards.
  return {
    x: side < 0 ? 0 : innerWidth,
    y: innerHeight / 2,
    speedX: -side * speed * Math.cos(direction),
    speedY: -speed * Math.sin(direction),
    drift: random(-2, 2, true) * UNIT,
    /** The fraction of the speed that remains after a second. */
    drag: (1 - (isNarrow ? 0.1 : 0.05)) ** 30,
    size: random(3, 7, true),
    color: sample(colors) as string,
    isRound: Math.random() < 0.5,
    angle: random(2 * Math.PI, true),
    spin: (sample([-1, 1]) as number) * random(4, 8, true),
    wobble: random(-3, 3, true),
    age: 0,
  };
}
type Particle = ReturnType<typeof makeParticle>;

function move(particle: Particle, seconds: number) {
  // Scales the loss to the length of the step: 0.95 ** 30 is about 0.21 per second, which leaves
  // about 0.975 after 1/60 second.
  const drag = particle.drag ** seconds;
  particle.age += seconds;
  particle.speedX = (particle.speedX + particle.drift * seconds) * drag;
  particle.speedY = (particle.speedY + GRAVITY * seconds) * drag;
  particle.x += particle.speedX * seconds;
  particle.y += particle.speedY * seconds;
  particle.angle += particle.spin * seconds;
}

function draw(context: CanvasRenderingContext2D, { x, y, size, color, isRound, angle, wobble, age }: Particle) {
  // Squeezing the height by a cosine makes the piece seem to tumble. A negative value shows its
  // back.
  const roll = Math.cos(angle * 1.5);
  context.save();
  context.translate(x + Math.sin(wobble * age) * 30, y);
  context.rotate(angle);
  context.scale(1, roll);
  // The back of a piece is slightly paler.
  context.globalAlpha = (1 - age / LIFE_SECONDS) * (roll < 0 ? 0.75 : 1);
  context.fillStyle = color;
  context.beginPath();
  context.roundRect(-size, -size, 2 * size, 2 * size, isRound ? size : 0);
  context.fill();
  context.restore();
}

/** Throws confetti from both edges of the window for two seconds. */
export function runConfettiAnimation() {
  const canvas = Object.assign(document.createElement('canvas'), { className: 'tavrin-onboarding-confetti', ariaHidden: 'true' });
  const context = canvas.getContext('2d');
  if (!context || matchMedia('(prefers-reduced-motion: reduce)').matches) return null;
  let particles: Particle[] = [];
  let [lastTime, untilBurst, bursts, frame] = [performance.now(), 0, 0, 0];

  const step = () => {
    const now = performance.now();
    // A hidden tab gets no frames. Limit the step, so that the animation does not jump afterwards.
    const seconds = Math.min((now - lastTime) / 1000, BURST_SECONDS);
    lastTime = now;
    untilBurst -= seconds;
    if (untilBurst <= 0 && bursts < BURSTS) {
      // Adding keeps the rhythm when a frame is late: from -0.004, the next burst is due after
      // 0.096 seconds.
      untilBurst += BURST_SECONDS;
      bursts += 1;
      const isNarrow = innerWidth <= 700;
      for (let count = isNarrow ? 3 : 10; count > 0; count--) particles.push(makeParticle(-1, isNarrow), makeParticle(1, isNarrow));
    }
    for (const particle of particles) move(particle, seconds);
    // The top edge is not checked, because pieces above the window fall back into it.
    particles = particles.filter(({ x, y, age }) => age < LIFE_SECONDS && x >= 0 && x <= innerWidth && y <= innerHeight);

    const [width, height] = [innerWidth, innerHeight].map((length) => Math.round(length * devicePixelRatio));
    // Setting the size clears a canvas and resets its transform, so this happens only after a
    // change.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
    context.clearRect(0, 0, innerWidth, innerHeight);
    for (const particle of particles) draw(context, particle);
    if (bursts < BURSTS || particles.length > 0) frame = requestAnimationFrame(step);
    else canvas.remove();
  };
  document.body.append(canvas);
  step();

  return {
    destroy() {
      cancelAnimationFrame(frame);
      canvas.remove();
    },
  };
}
