/*
 * Shows an entry as a wiki page and lets users edit its title and text. What is shown derives from
 * a local copy of the selected entry, combined with the fields and settings bound from outside.
 * The text is handled by makeWikiDocument, which receives callbacks for loading, saving and
 * uploading, while the title has its own handlers for inline editing. Both write through the same
 * update function to TavrinStore. Other field values are partly exposed to the template and partly
 * drawn directly into the element, which has to exist by then.
 */
import { partition } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { hasRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry, TextType } from '../../shared/records';
import { entryTextPlace, getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { escapeMarkup, unescapeHtml } from '../../shared/utils/html';
import { toPlainText } from '../../shared/utils/plainText';
import type { TextKey } from '../../shared/utils/texts/textPlace';
import type { ViewModel } from '../../workspaces/contracts';
import type { WikiGroup, WikiText, WikiViewSettings } from './contracts';
import { makeWikiDocument, type WikiKeys } from './wikiDocument';

/**
 * The names must agree with the table passed to tavgularComponentBindings below.
 */
interface Bindings {
  view: ViewModel;
  keys: WikiKeys;
  settings$: Observable<WikiViewSettings>;
  list$: Observable<List>;
  /**
   * Can become undefined while the page is still on screen. The controller works with its own
   * listEntry$ instead.
   */
  listEntry$: Observable<ListEntry | undefined>;
  /**
   * The field that holds the text of the page. Without it, the page is empty and its key is an
   * empty string.
   */
  element$: Observable<ListElement | undefined>;
  elements$: Observable<ListElement[]>;
  navHeaderEntries$: Observable<ListEntry[]>;
  canUpdateListEntries$: Observable<boolean>;
  groups$: Observable<WikiGroup[]>;
  showNavigation$: Observable<boolean>;
}

/** Returns a text like "Created yesterday 16:20 by Ada". Only contains facts whose fields are visible in the view. */
function describeStamp($injector: Injector, listEntry: ListEntry, kind: 'created' | 'updated', shownNames: string[]) {
  // A hidden field and an empty display name have the same effect: the person is left out.
  const name = shownNames.includes(`${kind}_by`) ? listEntry[`${kind}_by_displayname`] : undefined;
  const hasDate = shownNames.includes(`${kind}_at`);
  if (!hasDate && !name) return '';
  const humanize = $injector.get('$filter')<(timestamp: string, isTimeShown: boolean) => string>('dateLocaleHumanized');
  // Chooses the translation that fits the known facts. A creation with date and person, for
  // example, uses the key ending in "CREATED_DATE_AND_PERSON".
  const facts = hasDate && name ? 'DATE_AND_PERSON' : hasDate ? 'DATE' : 'PERSON';
  const values = { name, relative_date: humanize(listEntry[`${kind}_at`], true) };
  return $injector.get('$translate').instant(`WIKI_VIEW.ENTRY_VIEW.INFO.${kind.toUpperCase()}_${facts}`, values);
}

/** Shows the page of an entry. */
lazyModule('tavrin.viewModi.wiki').component('tavrinWikiEntry', {
  templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-entry',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'TavrinBadgeDisplay',
      'TavrinStore',
      'TavrinWikiViewModusService',
      'tavgularComponentBindings',
    ],
    function (
      this: angular.IController,
      $attrs,
      $element,
      $injector,
      $scope,
      $translate,
      display,
      TavrinStore,
      wiki,
      tavgularComponentBindings,
    ) {
      const bound = tavgularComponentBindings<Bindings>($scope, $attrs, {
        view: '*',
        keys: '*',
        settings$: '<',
        list$: '<',
        listEntry$: '<',
        element$: '<',
        elements$: '<',
        navHeaderEntries$: '<',
        canUpdateListEntries$: '<',
        groups$: '<',
        showNavigation$: '<',
      });
      // The bound listEntry$ is left out on purpose, since it may be undefined. Code below should
      // use the local one.
      const { view, settings$, list$, element$, elements$, canUpdateListEntries$ } = bound;
      const ecMap = TavrinStore.getEcMap();
      const categoryOf = ({ elementcategory }: ListElement) => ecMap[elementcategory];

      // The selection is cleared shortly before the page is removed, so keep the last entry.
      const listEntry$ = ObservableValue(bound.listEntry$.getValue() as ListEntry);
      onScopeEnd(
        $scope,
        bound.listEntry$.onChange((entry) => {
          if (!entry) return;
          // Compares with the former entry, so it has to run before the new value is set. An
          // update of the same entry keeps the scroll position.
          if (entry.uuid !== listEntry$.getValue().uuid) $element.find('.tavrin-wiki-view__scroll-container').scrollTop(0);
          listEntry$.setValue(entry);
        }),
      );
      // Takes the entry as a parameter instead of reading the current one, so that a late save
      // still reaches the entry it was made for.
      const update = ({ uuid, listId }: ListEntry, values: Partial<ListEntry>, formerValues?: Partial<ListEntry>) =>
        TavrinStore.dispatch(TavrinStore.entry({ uuid, listId }).update(values), { formerValues });

      /* -------------------------------------------------------------------------- text */

      async function uploadFile({ file }: { file: File }) {
        // Read before the first await, so the file goes to the entry that was open when the upload
        // began, even if the user has moved on.
        const { listId, uuid: entryUUID } = listEntry$.getValue();
        const filesElement = elements$.getValue().find((element) => categoryOf(element).name === 'Files');
        // The right to create fields only matters if the list has no field for files yet. Throwing
        // here ends the upload before anything is created.
        if (!filesElement && !(await hasRight(TavrinStore, list$.getValue(), 'createListElements')))
          throw $injector.get('TextfieldControlService').reportMissingFilesField();
        const where = { list: list$.getValue(), elementcategories: Object.values(ecMap) };
        // Uses the first existing field for files, and otherwise asks the generator for one.
        const { uuid: elementUUID } = filesElement ?? (await $injector.get('ListElementGenerator').getOrCreateFileElementForList(where));
        const target = { listId, entryUUID, elementUUID };
        const upload = { ...target, files: [file], manualErrorHandling: false, showToast: true, returnUploadedFiles: true } as const;
        return (await $injector.get('TavrinFileUploadService').uploadFilesForEntry(upload)).at(-1);
      }

      // A field without a configured type counts as plain text.
      const getDefaultTextType = () => (element$.getValue()?.businessData?.textType ?? textTypes.PLAIN) as TextType;
      /** An empty page is written in the type of its field. The server sends "plain" for it. */
      function readText(entry: ListEntry, element: ListElement | undefined): WikiText {
        const text = element && getEntryValue(entry, element, 'text');
        // The stored type is only used if there is text. An empty page in an HTML field is
        // therefore HTML, even if "plain" is stored with it.
        return { text: text ?? '', textType: (text && getEntryValue(entry, element, 'textType')) || getDefaultTextType() };
      }
      const page = makeWikiDocument($injector, $scope, {
        keys: bound.keys,
        key$: computed($scope, [listEntry$, element$], (entry, element): TextKey => (element ? entryTextPlace(entry, element) : ''), {
          distinctUntilChanged: true,
        }),
        stored$: computed($scope, [listEntry$, element$], readText),
        canEdit$: canUpdateListEntries$,
        getTitle: () => wiki.getDisplayString(listEntry$.getValue()),
        getDefaultTextType,
        uploadFile,
        // Entry and field are fixed at the time of the call, so load and save of one place keep
        // referring to the same page after the user opens another.
        getPlace() {
          const [entry, element] = [listEntry$.getValue(), element$.getValue()];
          return {
            // Asks the store for the entry instead of using the copy at hand, and reads the result
            // with the same rules for empty text as the display.
            load: async () => readText(await TavrinStore.entry({ uuid: entry.uuid, listId: entry.listId }).load(), element),
            save(text, former) {
              // Hands over the former text in the same form as the new one, so that the store
              // receives both sides of the change.
              return update(entry, element ? toEntryValues(element, text) : {}, element && toEntryValues(element, former));
            },
          };
        },
      });

      /* ------------------------------------------------------------------ other fields */

      const visibleElements$ = computed($scope, [elements$, element$, listEntry$, settings$], (elements, textElement, entry) => {
        // The primary field is already shown as the title, and the text field as the page itself.
        const visible = view.getVisibleElements(elements).filter(({ isPrimary, id }) => !isPrimary && id !== textElement?.id);
        // Static fields such as the creation date only feed the info header. The others are shown
        // if they have a value in this entry.
        const [stamps, others] = partition(visible, (element) => categoryOf(element).isStatic);
        return { static: stamps, nonStatic: $injector.get('CollectionService').getNonEmptyElements(others, entry) };
      });
      // These fields are exposed to the template as badges, so drawOtherValues leaves them out to
      // avoid showing them twice.
      const isSmallBadge = (element: ListElement) => ['Categories', 'Persons'].includes(categoryOf(element).name);

      // Texts like "yesterday" go out of date at midnight without any change to the entry, so the
      // day is a source of its own.
      const today$ = followToday($scope);
      function drawOtherValues() {
        // Draws with the same function as the cards. The parts of a card that a page does not
        // show, such as reminders and checklists, get empty values.
        $injector.get('drawCardValues')($element.find('.tavrin-wiki-entry__values')[0], {
          listEntry: listEntry$.getValue(),
          listElements: elements$.getValue(),
          splitElements: visibleElements$
            .getValue()
            .nonStatic.filter((element) => !isSmallBadge(element) && categoryOf(element).name !== 'Subentries'),
          customSplitElements: [],
          taskData: null,
          queuedActions: [],
          reminders: [],
          absoluteReminders: [],
          notificationCount: 0,
          checklistsProgress: { checked: 0, total: 0 },
          userTags: [],
          iconClassForUserTag: '',
          showCommentCount: true,
          showOnlyTime: () => false,
          maxReferences: 15,
          now: moment(),
        });
      }
      // Uses constants that are declared further down. This works because it is first called from
      // $postLink, after the controller function has run to its end.
      function resumeTitle() {
        const [entry, primary] = [listEntry$.getValue(), findPrimary()];
        if (!primary || !canUpdateListEntries$.getValue()) return;
        // Looks up the inline editor at the time of the call, and does nothing if it is not there.
        const startEdit = () => $element.find('[tavrin-inline-edit]').data('tavrinInlineEditApi')?.start();
        $injector.get('TextEditing').resume(entryTextPlace(entry, primary), titleText$.getValue(), startEdit, true);
      }
      // Drawing and title editing search the element for parts of the template, which are only
      // there after linking. The title is also tried again when the right to edit changes, as the
      // right may arrive after the entry.
      this.$postLink = () =>
        onScopeEnd(
          $scope,
          visibleElements$.stream(drawOtherValues),
          today$.onChange(drawOtherValues),
          computed($scope, [listEntry$], ({ uuid }) => uuid).stream(resumeTitle),
          canUpdateListEntries$.onChange(resumeTitle),
        );

      const openEntryModal = () =>
        ignoreCancel($injector.get('EntryService').openEntryModal({ list: list$.getValue(), listEntry: listEntry$.getValue() }));

      const findPrimary = () => elements$.getValue().find(({ isPrimary }) => isPrimary);
      // Decides in which form the title is read and written, so titleText$ and onTitleEditEnd have
      // to agree on it.
      const hasFormattedTitle = () => getEntryValue(listEntry$.getValue(), findPrimary(), 'textType') === textTypes.HTML;
      // The callback does not take the fields as a parameter, but findPrimary reads them. Without
      // elements$ as a source, the title would not follow a change of the fields.
      const titleText$ = computed($scope, [listEntry$, elements$], (entry) => {
        const text = getEntryValue(entry, findPrimary(), 'text') ?? '';
        // The title is edited as plain text, so markup is removed here. onTitleEditEnd does the
        // reverse.
        return hasFormattedTitle() ? toPlainText(text, textTypes.HTML) : text;
      });

      expose($scope, {
        page,
        list$,
        listEntry$,
        ecMap,
        groups$: bound.groups$,
        showNavigation$: bound.showNavigation$,
        homeHref: wiki.getHomeHref(),
        breadcrumb$: computed($scope, [list$, bound.navHeaderEntries$], (list, entries) =>
          entries.map((entry) => wiki.getLink(list, entry)),
        ),
        entryInfoHeader$: computed($scope, [visibleElements$, today$], (visible) => {
          // In lower case, the names match the form that describeStamp looks for, such as
          // "created_by".
          const names = visible.static.map((element) => categoryOf(element).name.toLowerCase());
          // Reading the entry directly is enough, because visibleElements$ depends on listEntry$
          // and triggers this computation when the entry changes.
          const describe = (kind: 'created' | 'updated') => describeStamp($injector, listEntry$.getValue(), kind, names);
          return { created: describe('created'), updated: describe('updated') };
        }),
        smallBadgeElements$: computed($scope, [visibleElements$], ({ nonStatic }) => nonStatic.filter(isSmallBadge)),
        getCategoryStyles: display.getCategoryStyles,
        getCategoryDisplayString: display.getCategoryDisplayString,
        openEntryModal,
        // A click does nothing for users who may not update entries.
        onVisibleElementsClicked: () => canUpdateListEntries$.getValue() && openEntryModal(),

        title$: computed(
          $scope,
          [listEntry$],
          ({ displayString }) => unescapeHtml(displayString ?? '') || $translate.instant('WIKI_VIEW.ENTRY_VIEW.TITLE_PLACEHOLDER'),
        ),
        // Returns false if there is no primary field or no right to update. Otherwise, the key is
        // built like the one in resumeTitle, so both refer to the same text.
        onTitleEditStart() {
          const [entry, primary] = [listEntry$.getValue(), findPrimary()];
          if (!primary || !canUpdateListEntries$.getValue()) return false;
          return { key: entryTextPlace(entry, primary), stored$: titleText$, isOneLine: true };
        },
        onTitleEditEnd(newValue: string, oldValue: string) {
          const primary = findPrimary();
          // An unchanged title causes no write.
          if (!primary || newValue === oldValue) return;
          // In an HTML title, the typed text is escaped, so that a character like "<" remains text
          // instead of starting a tag. A plain title is stored as typed.
          void update(listEntry$.getValue(), toEntryValues(primary, { text: hasFormattedTitle() ? escapeMarkup(newValue) : newValue }));
        },
      });
    },
  ),
});
