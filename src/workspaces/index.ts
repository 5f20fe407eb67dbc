// registers the files beside this one and the folders below
import.meta.glob(['./*.ts', './*/index.ts', '!./*.test.ts', '!./*.dialogs.ts'], { eager: true });
