/*
 * Turns entries and their fields into the texts, class names, attributes and styles that a card
 * shows, without touching the DOM. Values are read through `valueOf`, which builds the key from
 * the field's uuid and a suffix, and most missing values end up as an empty string. Titles of
 * cards and of referenced entries share one path, `titleOf`, so that both follow the same
 * configuration. The methods keep no state between calls, but user settings and translations are
 * read at call time, so the same entry can give another text later.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { defaultListIconClassNames } from '../../shared/constants/lists';
import { textTypes } from '../../shared/constants/texts';
import type { Moment } from '../../shared/dateTime';
import { hasFailed } from '../../shared/errorCodes';
import type {
  ElementCategory,
  ElementCategoryName,
  List,
  ListElement,
  ListEntry,
  PredefinedCategory,
  ReferencedEntry,
  Reminder,
  ValueOfPart,
  ValuePart,
} from '../../shared/records';
import { getLabelColors } from '../../shared/utils/colors';
import { isDayDate } from '../../shared/utils/dates/dates';
import { translateFormulaError } from '../../shared/utils/entries/formulaErrors';
import { isOfNotebook } from '../../shared/utils/entries/noteTitle';
import { isTaskDone, type TaskData } from '../../shared/utils/entries/tasks';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { shorten } from '../../shared/utils/text';
import type { QueuedAction } from '../../shell/contracts';
import { getNoteTitle } from './noteTitle';

/**
 * Only 'loaded' yields a background image. 'loading' and 'failed' still count as having an image,
 * so the card keeps its place for it.
 */
type ImageState = 'none' | 'loading' | 'loaded' | 'failed';
type Value = { listElement: ListElement; listEntry: ListEntry };
type Progress = { checked: number; total: number };
type Named = { list?: List | null; listEntry: ListEntry; listElements?: readonly ListElement[] | null };

/** Pure functions that decide what a card shows of its entry. Used by the card's template and its values. */
interface CardDisplay {
  getAttributesForBadgeElement(parameters: {
    list?: List | null;
    listEntry?: ListEntry | null;
    /**
     * A card shown within a field of another entry normally gets no link of its own.
     */
    parentElement?: ListElement | null;
    badgeIsInEditMode: boolean;
  }): Record<string, unknown>;
  getClassNamesForBadgeElement(parameters: {
    listEntryIsSelected: boolean;
    taskCheckboxPosition: string;
    listEntry: ListEntry;
    taskData: TaskData | null;
    /**
     * Null switches off both the general colour class and the one for the category.
     */
    colorfulEntriesCategoryId: number | null;
    queuedActions: readonly QueuedAction[];
    imagePosition: string;
    badgeImageState: ImageState;
    isVirtualOccurrence: boolean;
    oneLine: boolean;
    splitElements: readonly ListElement[];
    /**
     * Only an explicit false marks the card as read-only; undefined leaves it unmarked.
     */
    mayEdit?: boolean;
  }): string[];
  getPrimaryDisplayString(parameters: Named): string;
  getClassNamesForPrimaryDisplayString(parameters: Named): string;
  getClassNamesForSplitElement(parameters: {
    elementcategory: ElementCategory;
    last: boolean;
    now: Moment;
    listEntry: ListEntry;
    listElement: ListElement;
    /**
     * All fields of the list, not just those shown, because the tint is derived from the position
     * among them.
     */
    listElements: readonly ListElement[];
    taskData: TaskData | null;
  }): string[];
  getTextfieldDisplayString(value: Value): string;
  getNumberDisplayString(value: Value): string;
  getFormulaDisplayString(value: Value): string;
  getDateDisplayString(value: Value & { showOnlyTime?: boolean }): string;
  /** The text of the end alone. */
  getEndDateDisplayString(value: Value): string;
  getHierarchyDisplayString(value: Value): string;
  getFilesDisplayString(value: Value): string;
  getSortedCategoryIds(parameters: { listEntry: ListEntry; element: ListElement }): number[];
  getCategoryDisplayString(parameters: { element: ListElement; categoryId: number }): string;
  getCategoryStyles(parameters: { element: ListElement; categoryId: number }): Record<string, string>;
  getReferenceDisplayString(parameters: { reference: ReferencedEntry; listElement: ListElement }): string;
  getReferenceClassNames(parameters: { reference: ReferencedEntry; listElement: ListElement }): string;
  getReferenceIconClassNames(parameters: { reference: ReferencedEntry; listElement: ListElement }): string;
  getDisplayStringForSubTasks(parameters: Value & { taskData: TaskData | null }): string;
  getChecklistsDisplayString(progress: Progress): string;
  getStylesForChecklistsProgress(progress: Progress): { width: string };
  /**
   * Empty unless the image has loaded, so callers must clear a former background themselves.
   */
  getBadgeImageStyles(parameters: { badgeImageSrc: string | null; badgeImageState: ImageState }): { backgroundImage?: string };
  getClassNamesForSynchronizationIndicator(queuedActions: readonly QueuedAction[]): string;
  getReminderClassNames(reminder: Reminder, now: Moment): string[];
  getReminderTitleForAbsoluteReminder(parameters: { reminder: Reminder }): string;
  getReminderForDateElement(parameters: { listElement: ListElement; reminders: readonly Reminder[] }): Reminder | undefined;
  getReminderTitleForDateElement(parameters: { listElement: ListElement; reminders: readonly Reminder[] }): string;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinBadgeDisplay: CardDisplay;
  }
}

/** Fields whose values have a tinted background. */
const categoriesOnTint = new Set<ElementCategoryName>([
  'Textfield',
  'Number',
  'Formula',
  'Link',
  'Checkbox',
  'References',
  'Dependencies',
  'Subentries',
  'Date',
  'Files',
]);

/** Returns the entry's value for the field and suffix. */
export const valueOf = <Part extends ValuePart>(
  { listElement, listEntry }: { listElement: ListElement; listEntry: object },
  suffix: Part,
) => (listEntry as Record<string, ValueOfPart<Part> | null | undefined>)[`${listElement.uuid}_${suffix}`];

/**
 * Undefined if the field doesn't define the category. Callers then show an empty name and ask for
 * label colours without a colour value.
 */
const findCategory = (element: ListElement, categoryId: number): PredefinedCategory | undefined =>
  element.elementData?.predefinedCategories?.find(({ id }) => id === categoryId);

module('tavrin.ui').factory(
  'TavrinBadgeDisplay',
  inject(
    [
      '$filter',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'ControlService',
      'DateControlService',
      'TavrinUrlService',
      'TextfieldControlService',
      'appConfig',
      'tavrinIsOnMobile',
      'utils',
    ],
    (
      $filter,
      $translate,
      AuthenticationService,
      CollectionService,
      ControlService,
      DateControlService,
      TavrinUrlService,
      TextfieldControlService,
      appConfig,
      tavrinIsOnMobile,
      utils,
    ): CardDisplay => {
      const humanize = $filter('dateLocaleHumanized') as (date: unknown, isTimeShown: boolean) => string;

      // Null and undefined stay null, since parsing them would give NaN. Numeric strings are
      // accepted too: '12.50' becomes 12.5. The decimal format is read on each call, so a changed
      // setting applies from the next drawing on.
      const formatNumber = (listElement: ListElement, number: unknown) =>
        getFormattedNumberText({
          listElement,
          number: number === null || number === undefined ? null : Number.parseFloat(String(number)),
          decimalFormat: AuthenticationService.getUserSettings().decimalFormat as number,
        });

      const markdownToPlain = (markdown: string) =>
        TextfieldControlService.convertRichText(markdown, textTypes.MARKDOWN, textTypes.PLAIN, false);
      // Takes the configured title, or '' if there is none, and lets `getNoteTitle` derive the
      // final one for notebooks. Only the references shorten the result.
      function titleOf(named: Named) {
        const title = appConfig.getInContext('tavrinUiBadge.getEntryDisplayString', named) ?? '';
        return isOfNotebook(named.list) ? getNoteTitle(title, named.listEntry, markdownToPlain) : title;
      }
      // Undefined for fields that don't point to another list, so callers need a fallback.
      const childListOf = ({ elementData }: ListElement): Partial<List> | undefined => elementData?.childList as Partial<List> | undefined;

      const display: CardDisplay = {
        getAttributesForBadgeElement({ list, listEntry, parentElement, badgeIsInEditMode }) {
          // With no attributes returned, the loop in `drawFrame` leaves those of the last drawing
          // as they are.
          if (!list || !listEntry) return {};
          const isAccessDenied = Boolean((listEntry as Partial<ReferencedEntry>).ACCESS_DENIED);
          // On mobile and in edit mode there is no link in any case. Otherwise a card without a
          // parent field has one, and a card inside a parent field has one only if access to its
          // entry is denied.
          const hasLink = !tavrinIsOnMobile && !badgeIsInEditMode && (!parentElement || isAccessDenied);
          const href = hasLink
            ? TavrinUrlService.getEntryHref({
                listShortId: list.shortId,
                entryAllId: listEntry.shortId || listEntry.uuid,
                entryName: CollectionService.getDisplayString({ listEntry, list, escapeHtmlAndAngular: false }),
                relativeToCurrentState: true,
              })
            : '';
          // `href` is present even without a link, as '', so that the caller handles the attribute
          // and an earlier link doesn't survive.
          return { href, 'list-entry-uuid': listEntry.uuid, 'list-id': list.id };
        },

        getClassNamesForBadgeElement({
          listEntryIsSelected,
          taskCheckboxPosition,
          listEntry,
          taskData,
          colorfulEntriesCategoryId,
          queuedActions,
          imagePosition,
          badgeImageState,
          isVirtualOccurrence,
          oneLine,
          splitElements,
          mayEdit,
        }) {
          // Each name is paired with a condition of any type, and only truthy ones count. For
          // category 7 both `tavrin-badge--colorful` and `tavrin-badge--colorful--7` are set. For
          // null the second name is still built, ending in "null", but its condition drops it.
          const classNames: [name: string, isOn: unknown][] = [
            ['tavrin-badge-selected', listEntryIsSelected],
            ['tavrin-badge-virtual-occurrence', isVirtualOccurrence],
            ['tavrin-badge-has-fixed-checkbox', taskData && taskCheckboxPosition === 'fixed'],
            ['tavrin-badge-checked', taskData && isTaskDone(listEntry, taskData)],
            ['tavrin-badge--colorful', colorfulEntriesCategoryId],
            [`tavrin-badge--colorful--${colorfulEntriesCategoryId}`, colorfulEntriesCategoryId],
            ['tavrin-badge-unsynchronized', queuedActions.length > 0],
            [`tavrin-badge-image-${imagePosition === 'none' ? 'hidden' : imagePosition}`, true],
            ['tavrin-badge-image-is-available', badgeImageState !== 'none'],
            ['tavrin-badge-for-deprecated-list-entry', listEntry.deprecated_at],
            ['tavrin-badge--one-line', oneLine],
            ['tavrin-badge--read-only', mayEdit === false],
            ['tavrin-badge--only-title', splitElements.length === 0],
          ];
          // The caller passes the names to `classList`, which throws on empty names and on
          // whitespace, so each entry must be exactly one class.
          return classNames.flatMap(([name, isOn]) => (isOn ? name : []));
        },

        getPrimaryDisplayString: titleOf,
        // The fallback keeps the word "undefined" out of the heading's class, which is built from
        // a template string.
        getClassNamesForPrimaryDisplayString: (named) =>
          appConfig.getInContext('tavrinUiBadge.getEntryDisplayStringClassNames', named) ?? '',

        getClassNamesForSplitElement({ elementcategory: { id, name }, last, now, listEntry, listElement, listElements, taskData }) {
          const classNames = [`tavrin-badge-control-${name.toLowerCase()}`];
          if (last) classNames.push('tavrin-last-badge-element');
          if (categoriesOnTint.has(name)) {
            // The number in the class counts the fields of the same category in list order,
            // without the primary one. If the first of three number fields is primary, the others
            // get 0 and 1. Since hidden and empty fields count too, a field keeps its tint
            // whatever the entry contains.
            const ofCategory = listElements.filter((element) => !element.isPrimary && element.elementcategory === id);
            const position = ofCategory.findIndex(({ uuid }) => uuid === listElement.uuid);
            classNames.push('tavrin-badge-element--background', `tavrin-badge-element--background--${position}`);
          }
          if (name === 'Date') {
            // These classes depend on the current time and the task state, so they can become
            // outdated while the entry stays the same.
            classNames.push(...DateControlService.getDateControlClassNames({ now, entry: listEntry, element: listElement, taskData }));
          }
          return classNames;
        },

        getTextfieldDisplayString(value) {
          // fields that the host has made up bring their own text
          if ('fixedText' in value.listElement) return String(value.listElement.fixedText);
          // Text without a stored type is treated as plain. It is converted before it is shortened
          // to 250, so that markup neither uses up the limit nor gets cut in the middle.
          const text: string = valueOf(value, 'text') ?? '';
          if (!text) return '';
          const type = valueOf(value, 'textType') ?? textTypes.PLAIN;
          return shorten(TextfieldControlService.convertRichText(text, type, textTypes.PLAIN, false), 250);
        },
        getNumberDisplayString: (value) => formatNumber(value.listElement, valueOf(value, 'number')),
        getFormulaDisplayString(value) {
          // An error takes precedence over a value that may be stored beside it.
          const error = valueOf(value, 'valueErrorMessage');
          return error ? translateFormulaError($translate.instant, error) : formatNumber(value.listElement, valueOf(value, 'value'));
        },

        getDateDisplayString({ showOnlyTime = false, ...value }) {
          // A missing `hasTime` counts as true unless the date itself is an all-day date. A lone
          // date gets the humanized form; an end, a duration or `showOnlyTime` needs the formatter
          // of `DateControlService`, which can combine them.
          const [date, endDate, duration] = (['date', 'endDate', 'duration'] as const).map((suffix) => valueOf(value, suffix));
          // all-day dates have no time, even if the flag `hasTime` is missing
          const hasTime = valueOf(value, 'hasTime') !== false && !isDayDate(date);
          if (!date) return '';
          if (!endDate && !duration && !showOnlyTime) return humanize(date, hasTime);
          return DateControlService.getDisplayString({ startDate: date, endDate, duration, hasTime, timeOnly: showOnlyTime }) ?? '';
        },
        getEndDateDisplayString(value) {
          const endDate = valueOf(value, 'endDate');
          // Judged by the end itself rather than by the start. The end is then passed on as
          // `startDate`, so it is formatted as a single date and not as a range.
          const hasTime = valueOf(value, 'hasTime') !== false && !isDayDate(endDate);
          return DateControlService.getDisplayString({ startDate: endDate, hasTime }) ?? '';
        },
        getHierarchyDisplayString(value) {
          // `hierarchy` is used only if `value` is null or undefined; an empty `value` gives an
          // empty text.
          const place = valueOf(value, 'value') ?? valueOf(value, 'hierarchy');
          return place ? ControlService.getDisplayStringForHierarchyValue(place as string) : '';
        },
        // Shows the number of files, and '0' if the entry has no value for the field.
        getFilesDisplayString: (value) => String(valueOf(value, 'files')?.length ?? 0),

        getSortedCategoryIds({ listEntry, element }) {
          const places = new Map(element.elementData?.predefinedCategories?.map(({ id }, place) => [id, place]));
          // Ids that the field doesn't define go to the end in their stored order, as the sort is
          // stable. With defined ids 5, 8, 2 and stored ids 2, 99, 5, the places are 2, 3 and 0,
          // which gives 5, 2, 99.
          const placeOf = (id: number) => places.get(id) ?? places.size;
          const ids: number[] = valueOf({ listElement: element, listEntry }, 'categories') ?? [];
          // Sorting works in place, so a copy is needed to leave the entry's own array in its
          // order.
          return [...ids].sort((one, other) => placeOf(one) - placeOf(other));
        },
        getCategoryDisplayString: ({ element, categoryId }) => findCategory(element, categoryId)?.name ?? '',
        // The fixed styles come after the label colours and therefore win over a border or shadow
        // among them.
        getCategoryStyles: ({ element, categoryId }) => ({
          ...getLabelColors(findCategory(element, categoryId)?.colorHex),
          border: 'none',
          maxWidth: '250px',
          boxShadow: 'none',
        }),

        getReferenceDisplayString({ reference, listElement }) {
          // Checked first, so that a denied reference shows the translated notice and its title is
          // never computed.
          if (reference.ACCESS_DENIED) return $translate.instant('ERRORS.FORBIDDEN.NAME');
          // The title is built with the list and fields that the reference belongs to, taken from
          // the referencing field, and not with those of the card.
          const title = titleOf({
            list: childListOf(listElement) as List,
            listEntry: reference as ListEntry,
            listElements: listElement.elementData?.childListElements,
          });
          return shorten(title, 30);
        },
        getReferenceClassNames: ({ reference }) => (reference.deprecated_at ? 'tavrin-badge-control-references-deprecated-listentry' : ''),
        // An empty icon class falls back to the default as well, which `??` would not do.
        getReferenceIconClassNames: ({ reference, listElement }) =>
          reference.ACCESS_DENIED ? 'tvi tvi-no' : childListOf(listElement)?.iconClassNames || defaultListIconClassNames,

        getDisplayStringForSubTasks({ taskData, ...value }) {
          if (!taskData) return '';
          // An entry without references counts as having no subtasks. The result reads like '2/5',
          // with the finished ones first.
          const { done, all } = utils.getTaskProgress({ taskData, listEntries: valueOf(value, 'references_sort') ?? [] });
          return `${done}/${all}`;
        },
        getChecklistsDisplayString: ({ checked, total }) => `${checked}/${total}`,
        // Three of four items give '75%'. The check for a total of 0 avoids a division that would
        // yield 'NaN%'.
        getStylesForChecklistsProgress: ({ checked, total }) => ({ width: `${total ? (checked / total) * 100 : 0}%` }),

        // Stringifying puts the address in quotes and escapes quotes inside it, so that a
        // parenthesis or space can't end the `url()` early.
        getBadgeImageStyles: ({ badgeImageSrc, badgeImageState }) =>
          badgeImageState === 'loaded' ? { backgroundImage: `url(${JSON.stringify(badgeImageSrc)})` } : {},

        // One failed action is enough for the warning icon; otherwise the upload icon is returned,
        // even for an empty list.
        getClassNamesForSynchronizationIndicator: (queuedActions) =>
          queuedActions.some(hasFailed) ? 'fa fa-exclamation-circle' : 'tvi tvi-upload-to-cloud-o',

        getReminderClassNames: (reminder, now) => DateControlService.getReminderClassNames({ reminder, now }),
        getReminderTitleForAbsoluteReminder: ({ reminder }) => DateControlService.getReminderTooltip(reminder),
        // Returns the first match only. Absolute reminders have null as `elementId` and so belong
        // to no field.
        getReminderForDateElement: ({ listElement, reminders }) => reminders.find(({ elementId }) => elementId === listElement.id),
        getReminderTitleForDateElement(parameters) {
          // Called through `display` instead of `this`, so the method also works when it is taken
          // off the object and called alone.
          const reminder = display.getReminderForDateElement(parameters);
          return reminder ? DateControlService.getReminderTooltip(reminder) : '';
        },
      };
      return display;
    },
  ),
);
