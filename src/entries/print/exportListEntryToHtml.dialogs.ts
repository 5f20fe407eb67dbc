import { hasRight } from '../../binding/followRight';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, Checklist, Enrichment, List, ListEntry } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { escapeMarkup } from '../../shared/utils/html';
import { block, div, header, storedTitle, tag, tick } from './markup';

const commentsPerPage = 500;

const printChecklist = ({ name, items }: Checklist) =>
  block(
    name,
    div(
      '',
      ...items.map(({ checked, text }) =>
        div('vertical-align-flex', tick(checked), tag('span', { class: 'space-left' }, escapeMarkup(text))),
      ),
    ),
  );

/** Renders an entry as an HTML fragment for the print style sheet. */
lazyModule('tavrin.dialogs').factory(
  'exportListEntryToHtml',
  inject(
    ['$filter', '$q', '$translate', 'ElementsHTMLTemplates', 'TavrinFileService', 'TavrinStore'],
    ($filter, $q, $translate, templates, files, TavrinStore) => {
      async function loadComments({ listId, uuid }: ListEntry) {
        const comments: Activity[] = [];
        for (let skip = 0; ; skip += commentsPerPage) {
          const page = await TavrinStore.entry({ listId, uuid }).loadActivities({
            filter: activityTypes.FILTER.COMMENTS,
            limit: commentsPerPage,
            skip,
          });
          comments.push(...page.activities.filter(({ deprecated_at }) => !deprecated_at));
          if (!page.thereAreMoreResults) return comments;
        }
      }

      /** Visitors of a published list may not read comments. */
      async function loadReadableComments(list: List, listEntry: ListEntry): Promise<Activity[]> {
        return (await hasRight(TavrinStore, list, 'getListActivities')) ? loadComments(listEntry) : [];
      }

      function printEnrichment({ file }: Enrichment) {
        const note = (textId: TextId) => tag('span', {}, escapeMarkup($translate.instant(textId)));
        if (!file) return '';
        if (files.canBePlayedAsAudio(file)) return note('VOICE_MESSAGE');
        if (files.canBeShownAsImage(file)) return tag('img', { src: files.fileUrl(file), alt: '' });
        return files.isVideoFile(file) ? note('VIDEO_MESSAGE') : '';
      }

      function printComment({ userDisplayname, created_at, message, enrichments }: Activity) {
        const time = $filter<(timestamp: string) => string>('dateLocale')(created_at);
        const author = tag('span', {}, tag('b', {}, escapeMarkup(userDisplayname ?? '')), ` (${escapeMarkup(time)}): `);
        const text = tag('span', {}, escapeMarkup(message ?? '').replaceAll('\n', '<br>'));
        return div(
          '',
          author,
          enrichments?.length ? div('margin-bottom margin-top', div('', text), div('', ...enrichments.map(printEnrichment))) : text,
        );
      }

      return ({ list, listEntry, options }) =>
        $q
          .all([
            $q.when(options?.includeComments === false ? [] : loadReadableComments(list, listEntry)),
            $q.when(TavrinStore.elements({ listId: listEntry.listId }).load()),
            $q.when(TavrinStore.whenEcMapReady),
          ])
          .then(async ([comments, elements, ecMap]) => {
            const fields = await Promise.all(
              elements
                .filter(({ isPrimary }) => !isPrimary)
                .map((element) => templates[getElementCategoryName(element, ecMap)]?.({ list, listEntry, element, ecMap, elements }) ?? ''),
            );
            const untitled = `${$translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR')} ${listEntry.id}`;
            return div(
              'print-list-entry',
              div('print-list-entry__element', tag('h1', {}, storedTitle(listEntry.displayString || untitled))),
              ...fields,
              ...(listEntry.checklists ?? []).map(printChecklist),
              comments.length > 0 ? div('', header($translate.instant('ACTIVITIES.COMMENTS')), div('', ...comments.map(printComment))) : '',
            );
          });
    },
  ),
);
