// The sheets that are always there: tokens and base, the kit, and those under `templates/` that belong to no template.
// A screen's own sheet comes with its template, after these, and so may override them.
import '../../styles/index.css';
import 'virtual:tavrin:generalSheets';
