import { uniqueId } from 'lodash-es';

/** Moves a widget's accessible name to the control inside it. Without a name, the control is labelled by the row around it. */
export function nameControl(control: JQLite, widget: JQLite) {
  function moveName() {
    const name = widget.attr('aria-label');
    if (!name) return false;
    widget.removeAttr('aria-label');
    control.attr('aria-label', name).removeAttr('aria-labelledby');
    return true;
  }
  if (moveName()) return;
  // translations may be loaded after linking
  new MutationObserver(moveName).observe(widget[0], { attributeFilter: ['aria-label'] });
  const title = control.closest('.tavrin-ui-list__row').find('.tavrin-ui-list__row__title').first();
  if (title.length === 0 || title.has(control[0]).length > 0) return;
  if (!title.attr('id')) title.attr('id', uniqueId('tavrin-ui-list-row-title-'));
  control.attr('aria-labelledby', title.attr('id')!);
}
