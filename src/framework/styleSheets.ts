// The general sheets come first, then the kit, then the screens: a screen may change what the kit draws.
// All by glob, since globs are evaluated before plain imports.
import.meta.glob('/styles/index.css', { eager: true });
import.meta.glob('/templates/tavrinUi/**/*.css', { eager: true });
import.meta.glob(['/templates/**/*.css', '!/templates/tavrinUi/**', '!/templates/lazy-modules/**'], { eager: true });
