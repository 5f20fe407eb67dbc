import { uniqueId } from 'lodash-es';

/** A control without words of its own is called like the row it stands in. */
export function nameAfterRow(control: JQLite) {
  if (control.is('[aria-label], [aria-labelledby]')) return;
  const title = control.closest('.tavrin-ui-list__row').find('.tavrin-ui-list__row__title').first();
  if (title.length === 0 || title.has(control[0]).length > 0) return;
  if (!title.attr('id')) title.attr('id', uniqueId('tavrin-ui-list-row-title-'));
  control.attr('aria-labelledby', title.attr('id')!);
}
