// The style sheets that are always loaded: tokens, base styles, shared components, and sheets in `templates/` without a template. The style
// sheet of a screen is loaded later with its template, so it can override them.
import '../../styles/index.css';
import 'virtual:tavrin:generalSheets';
