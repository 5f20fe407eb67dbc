// the whole area, for tests; the page starts with `start.ts`
import.meta.glob(['./*.ts', './*/index.ts', './*/later.ts', '!./*.test.ts', '!./*.dialogs.ts'], { eager: true });
