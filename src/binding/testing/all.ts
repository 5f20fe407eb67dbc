// Loads everything that the area registers, including the part that is loaded later, and the scrolling and gestures that screens need.
import.meta.glob(['../index.ts', '../**/later.ts', '../../ui/{gestures,gridVirtualizer,scrolling}/later.ts'], { eager: true });
