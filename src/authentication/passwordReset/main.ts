// by glob, since globs are evaluated before plain imports: the dialog registers on the module that the first one declares
import.meta.glob('./declaration.ts', { eager: true });
import.meta.glob('./passwordResetInitDialog.ts', { eager: true });
