// what this folder registers: the files beside this one and the folders below
import.meta.glob(['./*.ts', './*/index.ts', '!./*.test.ts', '!./*.dialogs.ts', '!./widgets/index.ts'], { eager: true });
import.meta.glob(['./widgets/*.ts', './widgets/*/index.ts', '!./widgets/index.ts', '!./widgets/*.test.ts'], { eager: true });
