/*
 * Builds the DOM elements that show a cell's value in the grid without an editor. The returned
 * function finds the category of the field, picks the matching drawer, and gets back a box whose
 * class depends on the kind of value. Most drawers read parts of the entry and pass their text
 * through `drawText`, which shortens and highlights it. A text that is not saved yet takes
 * precedence over the stored value, or is added to it for fields that hold names. Task data is
 * kept between calls, because dates and subentries of the same list need the same result.
 */
import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import { getUserPictureSource, getUserTintClass } from '../../binding/utils/userPicture';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import { textTypes } from '../../shared/constants/texts';
import type { ElementCategoryName, FileRecord, List, User } from '../../shared/records';
import { getLabelColors } from '../../shared/utils/colors';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, type ValuePart } from '../../shared/utils/entries/entryValue';
import { translateFormulaError } from '../../shared/utils/entries/formulaErrors';
import { formatSubentryPath, getDisplayStringForHierarchyValue } from '../../shared/utils/entries/subentryPaths';
import { getTaskProgress } from '../../shared/utils/entries/tasks';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import type { CellValue, DrawCellValue } from '../contracts';
import { isSearched } from './clipboardValues';

/**
 * Limits the previews, not the count next to them: a cell with 12 files gets 10 previews and the
 * number 12.
 */
const MOST_FILES = 10;
/** No column is wide enough for more characters, and a long text would slow down the layout of every frame. */
const MOST_CHARACTERS = 500;

const read = <Part extends ValuePart>({ listEntry, listElement }: CellValue, part: Part) => getEntryValue(listEntry, listElement, part);
/**
 * The outermost element of a drawn value. `kind` completes the class name that the styles depend
 * on, so it can't be renamed here alone.
 */
const box = (kind: string, ...content: (Node | string)[]) =>
  drawElement('div', `tavrin-cell-value tavrin-collection-control-${kind}`, ...content);

lazyModule('tavrin.controls.grid').factory(
  'drawCellValue',
  inject(
    [
      '$filter',
      '$translate',
      'AuthenticationService',
      'CellTexts',
      'CollectionService',
      'DateControlService',
      'highlightMultipleFilter',
      'KelbroUiCategoryConfig',
      'ReminderService',
      'TavrinFileService',
      'TavrinStore',
      'TextfieldControlService',
      'utils',
    ],
    (
      $filter,
      $translate,
      AuthenticationService,
      CellTexts,
      CollectionService,
      DateControlService,
      highlightMultiple,
      KelbroUiCategoryConfig,
      ReminderService,
      TavrinFileService,
      TavrinStore,
      TextfieldControlService,
      utils,
    ): DrawCellValue => {
      type FormatDate = (date: string | null | undefined) => string;
      const [dateLocale, dateLocaleHumanized] = ['dateLocale', 'dateLocaleHumanized'].map((name) => $filter<FormatDate>(name));

      // Returns a span for a single line of text. Missing or empty highlights lead to plain text
      // content, without any parsing of markup.
      function drawText({ highlights }: CellValue, text: string, className = '') {
        const span = drawElement('span', `tavrin-one-line-ellipsis ${className}`);
        // The text is cut before it is highlighted. Cutting afterwards could split a tag or an
        // escaped character, and the added markup would count towards the limit.
        const shown = text.slice(0, MOST_CHARACTERS);
        // `highlightMultiple` escapes the text before it adds the highlights.
        if (highlights?.length) span.innerHTML = highlightMultiple(shown, highlights);
        else span.textContent = shown;
        return span;
      }

      // An undefined number is passed on as null, so the formatter has one case for an empty
      // value. The user's decimal format is read on every call, so a changed setting applies to
      // the next cell drawn.
      function drawNumber(value: CellValue, number: number | null | undefined) {
        const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat ?? decimalFormats.DECIMAL_POINT);
        return drawText(value, getFormattedNumberText({ listElement: value.listElement, number: number ?? null, decimalFormat }));
      }

      // Holds the result for the last list only. Drawing cells of two lists in turn would
      // calculate it anew each time.
      let lastTaskData: { list: List; listElements: unknown; taskData: ReturnType<typeof utils.getTaskData> } | undefined;
      function getTaskData(list: List) {
        const listElements = CollectionService.getElements();
        // Both are compared by identity: another list object or another elements object leads to a
        // new calculation, while further cells with the same two objects reuse the result.
        if (lastTaskData?.list !== list || lastTaskData.listElements !== listElements) {
          const taskData = utils.getTaskData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()) });
          lastTaskData = { list, listElements, taskData };
        }
        return lastTaskData.taskData;
      }

      function drawPerson(value: CellValue, user: User) {
        const initials = user.initials || '??';
        const profile = drawElement('span', `tavrin-user-profile ${getUserTintClass(user)}`);
        // The id makes it possible to drag the image to another cell.
        profile.setAttribute('user-id', String(user.id));
        // This is falsy if the user has no image or does not prefer it, and the initials are shown
        // instead.
        const source = user.imageLink && user.isImagePreferred && getUserPictureSource(user, 20, TavrinFileService.imageUrl);
        if (source) {
          const picture = Object.assign(drawElement('img', 'picture'), { alt: '', src: source });
          // A picture that fails to load is replaced by the initials, the same content that a user
          // without a picture gets.
          picture.addEventListener('error', () => picture.replaceWith(initials));
          profile.append(picture);
        } else profile.append(initials);
        return drawElement('span', 'tavrin-person-item tavrin-user-dnd-source-container', profile, drawText(value, user.displayname ?? ''));
      }

      function drawFile({ list }: CellValue, file: FileRecord) {
        const preview = drawElement('span', 'tavrin-collection-control-files-preview-icon');
        preview.title = file.fileName;
        // The icon is created even if a thumbnail is shown, since the error handler below needs it
        // as a replacement.
        const icon = drawIcon(TavrinFileService.getIconForFile(file));
        if (TavrinFileService.canBeShownAsImage(file) && TavrinFileService.hasThumbnail(file)) {
          const src = TavrinFileService.imageUrl({ fileId: file.shortId, listId: list.id, width: 44, height: 44, relative: true });
          // An image is draggable by default in browsers, so this has to be switched off
          // explicitly.
          const picture = Object.assign(drawElement('img', ''), { alt: '', draggable: false, src });
          picture.addEventListener('error', () => picture.replaceWith(icon));
          preview.append(picture);
        } else preview.append(icon);
        return preview;
      }

      // Shared by references, dependencies and subentries, which differ in the list used for the
      // titles. The nodes in `before` are placed ahead of the items.
      function drawReferences(value: CellValue, list: Partial<List> | undefined, ...before: Node[]) {
        const references = read(value, 'references_sort') ?? [];
        // The first reference decides for the whole cell: if access to it is denied, only an icon
        // and the number of references are drawn, with the reason as a tooltip.
        if (references[0]?.ACCESS_DENIED) {
          const denied = drawElement('span', 'tavrin-color-muted', drawIcon('tvi tvi-no'), ` ${references.length}`);
          denied.title = $translate.instant('CONTROLS.REFERENCES.ERRORS.ACCESS_DENIED');
          return box('references-multiple-passive', denied);
        }
        const items = references.map(({ displayString, id, deprecated_at }) => {
          const options = { list, maxLength: 30, escapeHtmlAndAngular: false };
          const title = CollectionService.getDisplayStringContainer(displayString ?? '', id, options).displayString;
          return drawElement(
            'span',
            `tavrin-reference-item ${deprecated_at ? 'tavrin-reference-item-for-deprecated-listentry' : ''}`,
            title,
          );
        });
        return box('references-multiple-passive', ...before, ...items);
      }

      // Returns a drawer for one of the entry's own times. The text and the tooltip show the same
      // time through two different filters.
      const drawTimestamp = (key: 'created_at' | 'updated_at' | 'deprecated_at') => (value: CellValue) =>
        Object.assign(box('static', drawText(value, dateLocaleHumanized(value.listEntry[key]))), {
          title: dateLocale(value.listEntry[key]),
        });
      const drawAuthor = (key: `${'created' | 'updated' | 'deprecated'}_by_displayname`) => (value: CellValue) =>
        box('static', drawText(value, value.listEntry[key] ?? ''));

      // The `Record` type makes the compiler demand a drawer for each category name, so a new
      // category can't be added to the type without one here.
      const drawers: Record<ElementCategoryName, DrawCellValue> = {
        Textfield(value) {
          const { list, listElement, listEntry } = value;
          const type = read(value, 'textType') ?? textTypes.PLAIN;
          const stored = read(value, 'text') ?? '';
          // Formatted text is converted to plain text first, because `drawText` would otherwise
          // show its markup as characters.
          const text = type === textTypes.PLAIN ? stored : TextfieldControlService.convertRichText(stored, type, textTypes.PLAIN, false);
          // Only the primary field goes on to the display string, which may be a default title and
          // then gets a class of its own.
          if (!listElement.isPrimary) return box('textfield-passive', drawText(value, text));
          const title = CollectionService.getDisplayStringContainer(text, listEntry.id, {
            list,
            escapeHtmlAndAngular: false,
          });
          const className = `tavrin-displaystring ${title.isDefault ? 'tavrin-displaystring-default' : ''}`;
          return box('textfield-passive', drawText(value, title.displayString, className));
        },
        Number: (value) => box('number-passive', drawNumber(value, read(value, 'number'))),
        Formula(value) {
          const message = read(value, 'valueErrorMessage');
          // An error message takes the place of the result, so a value stored next to it is not
          // drawn.
          if (!message) return box('formula', drawNumber(value, read(value, 'value')));
          const error = translateFormulaError($translate.instant, message);
          return Object.assign(box('formula', drawElement('em', 'tavrin-one-line-ellipsis text-danger', error)), { title: error });
        },
        Link: (value) => box('link-passive', drawText(value, read(value, 'link') ?? '', 'tavrin-link')),
        // This text goes straight into the box, so it is neither shortened nor highlighted.
        Hierarchy: (value) => box('hierarchy', getDisplayStringForHierarchyValue(read(value, 'hierarchy'))),

        Date(value) {
          const { list, listElement: element, listEntry: entry } = value;
          const startDate = read(value, 'date');
          // Without a start date the cell stays empty, even if an end date or a duration is
          // stored. The calls below can rely on a start date.
          if (!startDate) return box('date-passive');
          const parts = { endDate: read(value, 'endDate'), duration: read(value, 'duration'), hasTime: read(value, 'hasTime') === true };
          const content = box('date-passive', drawText(value, DateControlService.getDisplayString({ startDate, ...parts }) ?? ''));
          content.classList.add(...DateControlService.getDateControlClassNames({ entry, element, taskData: getTaskData(list) }));
          // Only the first reminder of the entry for this field is shown, however many there are.
          const [reminder] = ReminderService.getReminders({ elementId: element.id, listId: list.id, entryIds: [entry.id] });
          if (reminder) {
            const sign = drawElement('span', 'tavrin-collection-control-date-reminder', drawIcon('tvi tvi-due-date'));
            content.append(Object.assign(sign, { title: DateControlService.getReminderTooltip(reminder) }));
          }
          return content;
        },

        Checkbox(value) {
          const mark = drawElement('span', 'tavrin-cell-checkbox');
          Object.assign(mark, {
            role: 'checkbox',
            ariaChecked: String(read(value, 'checked') === true),
            ariaLabel: value.listElement.name,
          });
          return box('checkbox', mark);
        },

        Categories(value) {
          const ids = read(value, 'categories') ?? [];
          // The chips follow the order of the predefined categories, not that of the stored ids:
          // with A, B and C defined and C, A stored, A comes before C. An id without a definition
          // is skipped.
          const chosen = (value.listElement.elementData.predefinedCategories ?? []).filter(({ id }) => ids.includes(id));
          const chips = chosen.map(({ name, colorHex }) => {
            const chip = drawElement('span', 'tavrin-category-item', drawText(value, name));
            Object.assign(chip.style, getLabelColors(colorHex || KelbroUiCategoryConfig.backgroundColorActiveDefault));
            return chip;
          });
          return box('category-list', ...chips);
        },

        Persons: (value) => box('persons-multiple-passive', ...(read(value, 'persons_sort') ?? []).map((user) => drawPerson(value, user))),

        Files(value) {
          // Empty records are removed first, so they count neither towards the previews nor
          // towards the total.
          const files = (read(value, 'filesData') ?? []).filter(Boolean);
          if (files.length === 0) return box('files-container');
          const previews = files.slice(0, MOST_FILES).map((file) => drawFile(value, file));
          return box(
            'files-container',
            drawElement('span', 'tavrin-collection-control-files-container-filenames-sum', ...previews),
            drawElement('span', 'tavrin-collection-control-files-sum-count', String(files.length)),
          );
        },

        // Titles are made with the list that the field refers to, whereas dependencies and
        // subentries use the list of the entry itself.
        References: (value) => drawReferences(value, value.listElement.elementData.childList),
        Dependencies: (value) => drawReferences(value, value.list),
        Subentries(value) {
          const before: Node[] = [];
          const path = read(value, 'path');
          if (value.listElement.elementData.showPath && path)
            before.push(drawElement('span', 'tavrin-color-muted', formatSubentryPath(path)));
          const listEntries = read(value, 'references_sort') ?? [];
          const { done, all } = getTaskProgress({ taskData: getTaskData(value.list), listEntries });
          // Progress is left out if there are no tasks among the subentries. With two of five
          // tasks done, the text is "2/5".
          if (all > 0) before.push(drawElement('span', 'tavrin-color-primary', drawIcon('tvi tvi-checklist'), ` ${done}/${all}`));
          return drawReferences(value, value.list, ...before);
        },

        Created_at: drawTimestamp('created_at'),
        Updated_at: drawTimestamp('updated_at'),
        Deprecated_at: drawTimestamp('deprecated_at'),
        Created_by: drawAuthor('created_by_displayname'),
        Updated_by: drawAuthor('updated_by_displayname'),
        Deprecated_by: drawAuthor('deprecated_by_displayname'),
      };

      // A text that is still pending is drawn without a mark. Otherwise it gets a warning icon and
      // a tooltip saying that it was not saved.
      function drawUnsaved(value: CellValue, text: string) {
        if (CellTexts.isPending(value)) return drawText(value, text);
        const marked = drawElement('span', 'tavrin-cell-unsaved', drawText(value, text), drawIcon('tvi tvi-warning'));
        return Object.assign(marked, { title: $translate.instant('CONTROLS.CELL_NOT_SAVED') });
      }

      return (value) => {
        const categoryName = getElementCategoryName(value.listElement, TavrinStore.getEcMap());
        // The comparison with undefined matters: an empty string is an unsaved text as well, for
        // example after a cell was cleared, and must not bring back the stored value.
        if (value.unsaved !== undefined) {
          const unsaved = drawUnsaved(value, value.unsaved);
          if (!isSearched(categoryName)) return box('unsaved', unsaved);
          // Here the text does not stand for the whole value, so the stored names are drawn first
          // and the text is appended to their box. Each searched category has a drawer, so no
          // check is needed before the call.
          const names = drawers[categoryName](value);
          names.append(unsaved);
          names.classList.add('tavrin-cell-value--with-unsaved');
          return names;
        }
        // Category names come from data at runtime, where the types can't vouch for them. An
        // unknown one is logged and gives an empty box, so the remaining cells can still be drawn.
        if (categoryName in drawers) return drawers[categoryName](value);
        console.error(` No static view for ${categoryName} from element ${value.listElement.name}`);
        return box('static');
      };
    },
  ),
);
