import { useOwnFileUrls } from '../../binding/utils/imageUrl';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import { textTypes } from '../../shared/constants/texts';
import type { FileRecord, FilterTerm, List, ListElement, ListEntry } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getTextColorOn } from '../../shared/utils/colors';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { isTaskDone } from '../../shared/utils/entries/tasks';
import { escapeMarkup } from '../../shared/utils/html';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import type { PrintedValue } from '../contracts';
import { loadAllEntries } from '../loadAllEntries';
import { block, bullets, div, header, tag, tick } from './markup';

const largestImage = 400;
const indent = 25;
const isFollowable = (link: string) => /^(https?:\/\/|mailto:|tel:)/i.test(link);
const isColor = (color: string | undefined) => /^#[0-9a-f]{3,8}$/i.test(color ?? '');

/**
 * Functions that render a field for printing, by element category. They return nothing for empty fields. All values are input of
 * other users and are shown in a frame of our own origin, so they must be escaped.
 */
lazyModule('tavrin.dialogs').factory(
  'ElementsHTMLTemplates',
  inject(
    [
      '$filter',
      '$translate',
      'AuthenticationService',
      'ControlService',
      'DateControlService',
      'TavrinFileService',
      'TavrinStore',
      'TavrinUrlService',
      'TextfieldControlService',
      'appConfig',
      'utils',
    ],
    (
      $filter,
      $translate,
      AuthenticationService,
      ControlService,
      DateControlService,
      files,
      TavrinStore,
      TavrinUrlService,
      texts,
      appConfig,
      utils,
    ) => {
      /** Returns a function that renders the task checkbox and the title of an entry in the list. */
      function describeEntriesOf(list: List, listElements: readonly ListElement[], ecMap: PrintedValue['ecMap']) {
        const taskData = utils.getTaskData({ list, listElements, elementcategories: Object.values(ecMap) });
        return (listEntry: ListEntry) => {
          const box =
            taskData &&
            tag('i', { style: 'margin-right: 6px;', class: `tvi tvi-box-sub${isTaskDone(listEntry, taskData) ? '-checked' : ''}` });
          const name = utils.sanitizeHTML(appConfig.getInContext('renderEntryAsHtmlForPrint', { listEntry }) ?? '');
          return (box ?? '') + (name || `${escapeMarkup($translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR'))} ${listEntry.id}`);
        };
      }

      const loadByUuid = async (listId: number, uuids: string[]) =>
        uuids.length > 0 ? TavrinStore.entries({ listId }).loadViaUUID({ uuids }) : [];
      const referencedUuids = ({ listEntry, element }: PrintedValue) =>
        (getEntryValue(listEntry, element, 'references_sort') ?? []).map(({ uuid }) => uuid);
      const only = (term: FilterTerm) => ({ AND: { TERMS: [term] } });

      function printNumber(element: ListElement, number: number) {
        if (Number.isNaN(number)) return '';
        const decimalFormat = AuthenticationService.getUserSettings().decimalFormat as number;
        return block(element.name, tag('span', {}, escapeMarkup(getFormattedNumberText({ listElement: element, number, decimalFormat }))));
      }

      function printFile(file: FileRecord, listId: number) {
        const name = div('', tag('i', { class: files.getIconForFile(file) }), ' ', escapeMarkup(file.fileName));
        if (!files.canBeShownAsImage(file) || !files.hasThumbnail(file)) return name;
        const { width, height } = file.metadata ?? {};
        const factor = width && height && Math.min(largestImage / width, largestImage / height, 1);
        const size: Record<string, number> = factor ? { width: Math.round(width * factor), height: Math.round(height * factor) } : {};
        return name + tag('img', { src: files.imageUrl({ fileId: file.shortId, listId: file.listId ?? listId }), alt: '', ...size });
      }

      return {
        async Textfield({ listEntry, element }: PrintedValue) {
          const text = getEntryValue(listEntry, element, 'text');
          if (!text) return '';
          const type = getEntryValue(listEntry, element, 'textType') ?? textTypes.PLAIN;
          if (type === textTypes.MARKDOWN) await texts.loadMarkdown(text);
          const html =
            type === textTypes.PLAIN
              ? $filter<(text: string) => string>('replaceUrlsWithLinks')(text).replaceAll('\n', '<br>')
              : texts.convertRichText(text, type, textTypes.HTML);
          return block(
            element.name,
            div('print-list-entry__element-value', useOwnFileUrls(TavrinUrlService, utils.sanitizeHTML(html))),
            'textfield',
          );
        },
        Date({ listEntry, element }: PrintedValue) {
          const startDate = getEntryValue(listEntry, element, 'date');
          if (!startDate) return '';
          const shown = DateControlService.getDisplayString({
            startDate,
            endDate: getEntryValue(listEntry, element, 'endDate'),
            duration: getEntryValue(listEntry, element, 'duration'),
            hasTime: getEntryValue(listEntry, element, 'hasTime'),
          });
          return block(element.name, div('', escapeMarkup(shown ?? '')));
        },
        Categories({ listEntry, element }: PrintedValue) {
          const items = (getEntryValue(listEntry, element, 'categories') ?? [])
            .flatMap((id) => element.elementData?.predefinedCategories?.find((category) => category.id === id) ?? [])
            .map(({ name, colorHex }) => {
              const style = isColor(colorHex) ? `background-color: ${colorHex}; color: ${getTextColorOn(colorHex)};` : '';
              return tag('li', { class: 'print-list-entry__category-item space-right', style }, escapeMarkup(name));
            });
          return items.length > 0 ? block(element.name, tag('ul', { class: 'print-list-entry__category-list' }, ...items)) : '';
        },
        Persons({ listEntry, element }: PrintedValue) {
          const names = (getEntryValue(listEntry, element, 'persons_sort') ?? []).map(({ displayname }) => escapeMarkup(displayname ?? ''));
          return names.length > 0 ? block(element.name, bullets(names)) : '';
        },
        Checkbox: ({ listEntry, element }: PrintedValue) =>
          block(element.name, div('', tick(getEntryValue(listEntry, element, 'checked')))),
        Link({ listEntry, element }: PrintedValue) {
          const link = getEntryValue(listEntry, element, 'link');
          if (!link) return '';
          return block(element.name, div('', isFollowable(link) ? tag('a', { href: link }, escapeMarkup(link)) : escapeMarkup(link)));
        },
        Hierarchy({ listEntry, element }: PrintedValue) {
          const place = getEntryValue(listEntry, element, 'hierarchy');
          return div(
            '',
            header(element.name),
            div('', escapeMarkup(place ? ControlService.getDisplayStringForHierarchyValue(place) : '-')),
          );
        },
        Number({ listEntry, element }: PrintedValue) {
          const number = Number.parseFloat(String(getEntryValue(listEntry, element, 'number')));
          return printNumber(element, element.elementData?.format?.name === 'integer' ? Math.trunc(number) : number);
        },
        Formula: ({ listEntry, element }: PrintedValue) =>
          printNumber(element, Number.parseFloat(String(getEntryValue(listEntry, element, 'value')))),
        Files({ list, listEntry, element }: PrintedValue) {
          const items = (getEntryValue(listEntry, element, 'filesData') ?? []).map((file) => printFile(file, list.id));
          return items.length > 0 ? block(element.name, bullets(items), 'files') : '';
        },

        async References(value: PrintedValue) {
          const { element, ecMap } = value;
          const childList = element.elementData?.childList as List | undefined;
          const uuids = referencedUuids(value);
          if (!childList || uuids.length === 0) return '';
          const [entries, fields] = await Promise.all([
            loadByUuid(childList.id, uuids),
            TavrinStore.elements({ listId: childList.id }).load(),
          ]);
          return block(element.name, bullets(entries.map(describeEntriesOf(childList, fields, ecMap))));
        },
        async Subentries({ list, listEntry, element, elements, ecMap }: PrintedValue) {
          const term = { elementId: element.id, modus: filterTermModi.EQUALS, ancestorUuid: listEntry.uuid, includeAncestor: false };
          const entries = await loadAllEntries(TavrinStore.entries({ listId: list.id }), {
            filter: only(term),
            orderBy: [{ elementId: element.id, direction: 'asc' }],
          });
          const describe = describeEntriesOf(list, elements, ecMap);
          const depthOf = (entry: ListEntry) => (getEntryValue(entry, element, 'path') ?? '').split('.').length;
          const items = entries.map((entry) =>
            tag('li', { style: `margin-left: ${indent * Math.max(0, depthOf(entry) - depthOf(listEntry) - 1)}px;` }, describe(entry)),
          );
          return items.length > 0 ? block(element.name, tag('ul', {}, ...items)) : '';
        },
        async Dependencies(value: PrintedValue) {
          const { list, listEntry, element, elements, ecMap } = value;
          const term = { elementId: element.id, modus: filterTermModi.CONTAINS, filterReferences: [listEntry.uuid] };
          const [previous, next] = await Promise.all([
            loadByUuid(list.id, referencedUuids(value)),
            loadAllEntries(TavrinStore.entries({ listId: list.id }), { filter: only(term) }),
          ]);
          const part = (textId: TextId, entries: ListEntry[]) =>
            entries.length > 0
              ? tag('p', {}, escapeMarkup($translate.instant(textId))) + bullets(entries.map(describeEntriesOf(list, elements, ecMap)))
              : '';
          const parts = part('DEPENDENCIES.PREVIOUS', previous) + part('DEPENDENCIES.NEXT', next);
          return parts && block(element.name, div('', parts));
        },
      };
    },
  ),
);
