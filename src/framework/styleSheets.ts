// A later sheet may change what an earlier one draws: first the general ones, then rows, of which most of the kit is made,
// then the kit, then the screens. All by glob, since globs are evaluated before plain imports.
import.meta.glob('/styles/index.css', { eager: true });
import.meta.glob('/templates/tavrinUi/tavrin-ui-list.css', { eager: true });
import.meta.glob(['/templates/tavrinUi/**/*.css', '!/templates/tavrinUi/tavrin-ui-list.css'], { eager: true });
import.meta.glob(['/templates/**/*.css', '!/templates/tavrinUi/**', '!/templates/lazy-modules/**', '!/templates/debug/**'], {
  eager: true,
});
