// Everything that the area registers, also what comes with the second part.
import.meta.glob(['../index.ts', '../**/later.ts'], { eager: true });
