// by glob, since globs are evaluated before plain imports: the files register on the module that the first one declares
import.meta.glob('./declaration.ts', { eager: true });
import.meta.glob(['./*.ts', '!./lazyModule.ts', '!./*.test.ts'], { eager: true });
import.meta.glob('/templates/debug/*.css', { eager: true });
