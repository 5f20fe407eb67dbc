/*
 * Lets the user add checklist items by typing one or by pasting several lines, and hands them to
 * the parent through `createItems`. The text lives in `text$`, which starts from a stored draft
 * and writes each change back to it, so unfinished text survives closing the entry. Typed and
 * split texts both go through `create`. While the input has the focus it also claims the keyboard,
 * so that shortcuts of the page do not react to what is typed.
 */
import type { KeyPress } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { uniqueId } from '../../../binding/utils/uniqueId';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Checklist } from '../../../shared/records';
import type { TextKey } from '../../../shared/utils/texts/textPlace';
import { followAdding } from '../../afterAdding';
import { splitPastedText } from '../../splitPastedText';

interface Bindings {
  createItems(locals: { items: Checklist['items'] }): void;
  /**
   * Place of the draft. It is read once at the start, so it has to be known when the component is
   * created.
   */
  storageKey: TextKey;
}

/** The input for new items at the end of a checklist. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogNewChecklistItemInput', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-new-checklist-item-input',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'EventKeyCodes',
      'MultilineTextService',
      'TavrinConfirmService',
      'TavrinGlobalEventService',
      'TextDrafts',
      'tavgularComponentBindings',
      'tavrinIsOnMobile',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      $translate,
      EventKeyCodes,
      MultilineTextService,
      TavrinConfirmService,
      TavrinGlobalEventService,
      TextDrafts,
      tavgularComponentBindings,
      isOnMobile,
    ) => {
      const { createItems, storageKey } = tavgularComponentBindings<Bindings>($scope, $attrs, { createItems: '&', storageKey: '*' });
      const text$ = ObservableValue(TextDrafts.get(storageKey)?.text ?? '');
      // Clearing the input also goes through here, so an item that was added does not come back as
      // a draft.
      onScopeEnd(
        $scope,
        text$.onChange((text) => TextDrafts.set(storageKey, { text })),
      );
      const hasFocus$ = ObservableValue(false);

      const adding = followAdding($injector, $scope, text$);
      const identifier = uniqueId('new-checklist-item-');
      const release = () => void TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(identifier);
      // Escape closes the entry only while the input is empty
      const accepts = (event: KeyPress) => !adding.isForPage(event) && (text$.getValue() !== '' || event.keyCode !== EventKeyCodes.ESC);
      // Access is claimed under `identifier` and given back under the same one, so several such
      // inputs on a page do not release each other's claim.
      hasFocus$.onChange((hasFocus) => {
        if (hasFocus) TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier, accepts);
        else release();
      });
      // A removed input may not report the loss of its focus, and an unreleased claim would keep
      // the keys from the rest of the page.
      onScopeEnd($scope, release);

      // Several texts are passed on in a single call: the pieces "a" and "b" become two unchecked
      // items in one `createItems`, in the order of the text.
      function create(texts: readonly string[]) {
        adding.onAdded();
        createItems({ items: texts.map((text) => ({ text, checked: false })) });
        // The new items have moved the input down, possibly behind the one for comments.
        setTimeout(() => $element.find('input')[0]?.scrollIntoView({ block: 'nearest' }));
      }

      // Offers to split a pasted text into items. The browser's normal paste goes on if the input
      // already has text, if the clipboard has no plain text, or if there are fewer than two
      // pieces.
      async function onPaste({ event, text }: { event: JQuery.TriggeredEvent; text: string }) {
        const { clipboardData } = event.originalEvent as ClipboardEvent;
        const pasted = clipboardData?.getData('text/plain');
        if (text || !pasted) return;
        const pieces = splitPastedText(pasted, MultilineTextService);
        if (pieces.length < 2) return;

        // Has to happen before the first `await`: once the handler has yielded, the browser has
        // already pasted.
        event.preventDefault();
        const count = pieces.length;
        const ask = (id: string) => $translate.instant(`DETAILS_VIEW.CHECKLIST.PASTED_MULTIPLE_LINES.${id}`, { count });
        const isToBeSplit = await TavrinConfirmService.confirmAsBoolean({
          title: ask('TITLE'),
          text: ask('TEXT'),
          okButtonText: ask('CREATE_ENTRIES_BUTTON'),
          cancelButtonText: ask('CONTINUE_EDITING_BUTTON'),
        });
        if (isToBeSplit) {
          create(pieces);
          return;
        }
        // The normal paste was cancelled above, so declining the split has to insert the whole
        // text here. The question took the focus, which is why it goes back to the input.
        text$.setValue(pasted);
        $element.find('input').trigger('focus');
      }

      expose($scope, {
        isOnMobile,
        text$,
        hasFocus$,
        onPaste,
        clear: () => text$.setValue(''),
        // Empties the input before the item is created, so the field is free for the next one. An
        // empty text creates nothing.
        createItem({ text }: { text: string }) {
          if (!text) return;
          text$.setValue('');
          create([text]);
        },
      });
    },
  ),
});
