// registers the files of this folder and its subfolders
import.meta.glob(['./*.ts', './*/index.ts', '!./*.test.ts', '!./*.dialogs.ts'], { eager: true });
