// Loads everything that the area registers, including the part that is loaded later.
import.meta.glob(['../index.ts', '../**/later.ts'], { eager: true });
