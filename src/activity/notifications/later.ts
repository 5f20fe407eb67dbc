// Eagerly loads this folder's modules, leaving out tests and `.dialogs` files.
import.meta.glob(['./*.ts', '!./*.test.ts', '!./*.dialogs.ts'], { eager: true });
