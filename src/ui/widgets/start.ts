// what the page starts with: the files beside this one and the folders below, without those that come later
import.meta.glob(['./*.ts', './*/index.ts', '!./index.ts', '!./*.test.ts', '!./*.dialogs.ts'], { eager: true });
