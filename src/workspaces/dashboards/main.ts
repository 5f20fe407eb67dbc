// by glob, since globs are evaluated before plain imports: the dialogs register on the module that the first one declares
import.meta.glob('./declaration.ts', { eager: true });
import.meta.glob('./createDashboardViewDialog.ts', { eager: true });
