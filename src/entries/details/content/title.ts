/*
 * Shows the title of an entry and lets the user edit it. The title is the value of the list's
 * primary field, so text and text type are derived from the entry together with that field, and
 * the HTML, classes and styles follow from them. Plain titles are edited in place, others in a
 * dialog, and both ways save through the store. Drafts of both share one key, which is how an
 * interrupted edit can be taken up again when the title is shown next.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { textTypes } from '../../../shared/constants/texts';
import type { List, ListElement, ListEntry, TextType } from '../../../shared/records';
import { entryTextPlace, getEntryValue, toEntryValues } from '../../../shared/utils/entries/entryValue';
import { unescapeHtml } from '../../../shared/utils/html';
import type { TextValue } from '../../../shared/utils/texts/mergeTexts';
import { clickOnEnter } from './clickOnEnter';
import { observeMayEdit } from './observeMayEdit';

type Observable<Value> = ReadOnlyObservableValue<Value>;

interface Bindings {
  list$: Observable<List>;
  listEntry$: Observable<ListEntry>;
  listElements$: Observable<ListElement[]>;
  dynamicFontSize: boolean;
  /**
   * Takes effect only for an entry without a title; otherwise a draft is looked for instead.
   */
  startsInEdit?: boolean;
}

/** Font size and line height in pixels, for titles up to the given length (including markup). */
const fontSizes: [length: number, fontSize: number, lineHeight: number][] = [
  [40, 35, 47],
  [80, 26, 36],
  [200, 20, 26],
  [300, 16, 22],
  [Number.POSITIVE_INFINITY, 14, 18],
];

/**
 * Picks the first row whose limit is not exceeded, so the rows must stay sorted by length. A text
 * of 40 characters gets 35px with a line height of 47px, one of 41 gets 26px and 36px. A missing
 * text counts as length 0. The last row has no limit, so `find` succeeds for any length. Plain
 * text also keeps its line breaks and spaces through `pre-wrap`, as it has no markup for them.
 */
export function getTitleStyles(text: string | null | undefined, textType: TextType | null | undefined): Record<string, string> {
  const [, fontSize, lineHeight] = fontSizes.find(([length]) => (text ?? '').length <= length)!;
  return {
    fontSize: `${fontSize}px`,
    lineHeight: `${lineHeight}px`,
    ...(textType === textTypes.PLAIN && { whiteSpace: 'pre-wrap' }),
  };
}

/** The title of an entry, edited in place. Formatted titles open in an editor dialog. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogDisplayString', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-display-string',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$scope',
      'CollectionService',
      'TavrinStore',
      'TextEditing',
      'TextfieldControlService',
      'replaceUrlsWithLinksFilter',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
    ],
    (
      $attrs,
      $element,
      $scope,
      CollectionService,
      TavrinStore,
      TextEditing,
      TextfieldControlService,
      replaceUrlsWithLinks,
      tavgularComponentBindings,
      tavrinLazyLoad,
    ) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listEntry$: '<',
        listElements$: '<',
        dynamicFontSize: '!*',
        startsInEdit: '?*',
      });
      const list$ = bindings.list$;
      const listEntry$ = bindings.listEntry$;
      const listElements$ = bindings.listElements$;

      // Undefined while the list has no primary field, which is why the code that starts an edit
      // checks for it.
      const primaryElement$ = computed($scope, [listElements$], (elements) => elements.find(({ isPrimary }) => isPrimary));
      const textAndTextType$ = computed($scope, [listEntry$, primaryElement$], (entry, element) => {
        return { text: getEntryValue(entry, element, 'text'), textType: getEntryValue(entry, element, 'textType') };
      });

      // List and entry are read at the time of the call, so a save goes to the entry shown at that
      // moment.
      const update = (values: Record<`${string}_${string}`, unknown>) =>
        TavrinStore.dispatch(TavrinStore.entry({ listId: list$.getValue().id, uuid: listEntry$.getValue().uuid }).update(values));

      // Edits a formatted title in a dialog whose code is loaded on demand.
      async function editInDialog(element: ListElement) {
        const toValues = ({ text, textType }: TextValue) => toEntryValues(element, { text, textType });
        // Read before the editor is loaded, so the save below goes to the entry for which the
        // dialog was requested, even if `listEntry$` changes while it is open.
        const { listId, uuid } = listEntry$.getValue();
        const openEditor = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'RichTextEditorDialog');
        const dialog = await openEditor({
          title: element.name,
          about: { listId, entryUuid: uuid },
          defaultTextType: (element.businessData.textType as TextType | undefined) ?? textTypes.HTML,
          // The dialog supplies its own scope, and `stored$` is computed on that scope, so it
          // stops following the title when the dialog is gone. A missing text becomes an empty
          // string and a missing type HTML, so the editor does not have to deal with null.
          startEdit: (scope, show) =>
            TextEditing.start(scope, {
              key: getDraftKey(element),
              stored$: computed(scope, [textAndTextType$], ({ text, textType }) => ({
                text: text ?? '',
                textType: textType ?? textTypes.HTML,
              })),
              show,
              // The former text runs through the same conversion as the new one, so both have the
              // same keys and can be matched field by field.
              save: (text, former) =>
                TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).update(toValues(text)), { formerValues: toValues(former) }),
            }),
        });
        await dialog.open();
      }

      // False until the right to update the list is known, and false again once the entry is
      // archived.
      const canEdit$ = observeMayEdit($scope, TavrinStore, list$, listEntry$);
      const text$ = computed($scope, [textAndTextType$], ({ text }) => text ?? '');
      // In-place edit, dialog and resuming must use the same key, or a draft would not be found
      // again.
      const getDraftKey = (element: ListElement) => entryTextPlace(listEntry$.getValue(), element);
      // Only plain titles are edited in place. A title without a text type is not equal to `PLAIN`
      // and so opens in the dialog.
      const isOneLine = () => textAndTextType$.getValue().textType === textTypes.PLAIN;
      // The editor's interface is looked up at each call because it is attached to the element
      // only after linking; without it nothing happens.
      const startEdit = () => $element.find('[tavrin-inline-edit]').data('tavrinInlineEditApi')?.start();
      // Waits until the user may edit, since the right can become known after the component has
      // been created. Then either a new title is started or a draft is resumed.
      onScopeEnd(
        $scope,
        ObservableValue.when(canEdit$, () => {
          const element = primaryElement$.getValue();
          // the editor exists once the template has been linked
          if (bindings.startsInEdit && !text$.getValue()) setTimeout(startEdit);
          else if (element) TextEditing.resume(getDraftKey(element), text$.getValue(), startEdit, isOneLine());
        }),
      );

      expose($scope, {
        canEdit$,
        clickOnEnter,
        html$: computed(
          $scope,
          [textAndTextType$, listEntry$, list$, TextfieldControlService.isMarkdownReady$],
          ({ text, textType }, listEntry, list) => {
            // The entry is copied with its `displayString` blanked, so that a former title is not
            // shown for a missing one; what the service returns then appears with the default
            // class from `classes$`.
            if (!text) return CollectionService.getDisplayString({ list, listEntry: { ...listEntry, displayString: '' } });
            if (textType === textTypes.MARKDOWN) return TextfieldControlService.convertRichText(text, textTypes.MARKDOWN, textTypes.HTML);
            // older cards stored the title with escaped HTML
            if (textType === textTypes.PLAIN) return replaceUrlsWithLinks(unescapeHtml(text));
            return text;
          },
        ),
        classes$: computed($scope, [textAndTextType$], ({ text, textType }) => [
          !text && 'tavrin-displaystring-default',
          textType === textTypes.MARKDOWN && 'tavrin-flavored-markdown',
          textType === textTypes.PLAIN && 'tavrin-details-view__display-string--plain',
        ]),
        styles$: computed($scope, [textAndTextType$], ({ text, textType }) =>
          bindings.dynamicFontSize ? getTitleStyles(text, textType) : {},
        ),

        // The result tells the in-place editor what to do: false keeps it closed, an object starts
        // it with the draft's key and the stored text. A formatted title returns false too,
        // because its dialog opens instead.
        onPrimaryValueInlineEditStart() {
          const element = primaryElement$.getValue();
          if (!element || !canEdit$.getValue()) return false;
          if (isOneLine()) return { key: getDraftKey(element), stored$: text$, isOneLine: true };
          // closing the editor changes nothing, and the store reports failures itself
          editInDialog(element).catch(() => {});
          return false;
        },
        // An unchanged text is not sent to the store. Otherwise the promise of the update is
        // returned, so the editor can wait for it.
        onPrimaryValueInlineEditEnd({ newText, oldText }: { newText: string; oldText: string }) {
          if (newText === oldText) return undefined;
          // The service turns the text into the entry's field values, for which it needs the list,
          // its fields and the present entry; `update` then sends them.
          return update(
            CollectionService.getListEntryUpdateOrCreateParams({
              text: newText,
              list: list$.getValue(),
              listElements: listElements$.getValue(),
              listEntry: listEntry$.getValue(),
            }),
          );
        },
      });
    },
  ),
});
