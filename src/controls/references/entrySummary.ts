/*
 * Turns an entry into two texts: a one-line summary of its field values, and a tooltip with one
 * line for each known fact about its creation and last change. Translations, templates and the
 * category map are looked up once per factory call and shared by both functions, which keep no
 * other state.
 */
import { labelled } from '../../binding/utils/labelled';
import type { Injector } from '../../framework/injectables';
import type { ListElement, ListEntry } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { shorten } from '../../shared/utils/text';

/** Returns a summary that distinguishes entries with the same title in the selection dialog. */
export function makeEntrySummary($injector: Injector) {
  const $translate = $injector.get('$translate');
  const textTemplates = $injector.get('ElementsTextTemplates');
  const ecMap = $injector.get('TavrinStore').getEcMap();
  const humanize = $injector.get('$filter')<(date: string) => string>('dateLocaleHumanized');
  // Gives an array so that a missing value disappears when spread, instead of leaving a label with
  // nothing after it.
  const line = (textId: TextId, value: string | null | undefined) => (value ? [labelled($translate.instant(textId), value)] : []);

  return {
    getSummary(listEntry: ListEntry, elements: readonly ListElement[]) {
      const values = elements.flatMap((element) => {
        const category = ecMap[element.elementcategory];
        // The primary element, static categories and categories without a template end up with no
        // text, and `flatMap` then drops them through the empty array.
        const text = element.isPrimary || category.isStatic ? '' : textTemplates[category.name]?.({ element, listEntry });
        return text ? labelled(shorten(element.name, 50), shorten(text, 75)) : [];
      });
      return shorten(values.join(' '), 300);
    },

    // Equal timestamps count as never changed, so such an entry gets two lines at most.
    getTooltip: ({ created_at, created_by_displayname, updated_at, updated_by_displayname }: ListEntry) =>
      [
        ...line('ELEMENTCATEGORIES.CREATED_AT', humanize(created_at)),
        ...line('ELEMENTCATEGORIES.CREATED_BY', created_by_displayname),
        ...(updated_at === created_at
          ? []
          : [
              ...line('ELEMENTCATEGORIES.UPDATED_AT', humanize(updated_at)),
              ...line('ELEMENTCATEGORIES.UPDATED_BY', updated_by_displayname),
            ]),
      ].join('\n'),
  };
}
