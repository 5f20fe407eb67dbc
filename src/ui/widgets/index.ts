// every widget, for tests; the client starts with those that its first screen shows
import.meta.glob(['./*.ts', './*/index.ts', './*/later.ts', '!./*.test.ts'], { eager: true });
