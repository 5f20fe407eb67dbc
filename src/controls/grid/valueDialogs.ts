import { isEmpty, isEqual, noop } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { isCancel } from '../../binding/ignoreCancel';
import { holdKeysForDialog } from '../../binding/keys/dialogKeys';
import { completionEvent } from '../../binding/keys/takeOnEnter';
import { holdKeysDuring, holdLate, isTyped, record, takeHeldText, whenComposed } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { textTypes } from '../../shared/constants/texts';
import { moment } from '../../shared/dateTime';
import type { ListEntry, PredefinedCategory, TextType } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { entryTextPlace, getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { mergeChanges } from '../../shared/utils/entries/mergeChanges';
import { toTextOfType } from '../../shared/utils/texts/htmlToLines';
import type { DialogHandle, DialogOptions, DialogPage, TextEdit, TextValue } from '../../ui/contracts';
import type { CellMove, DateEditParameters, OpenValueDialog, ValueDialogs, ValueTarget } from '../contracts';
import { addAtEnd } from './cellInput';
import { getTextType, isSearched, namedParts, type Values } from './clipboardValues';
import { type EditorKind, findMove, findNextField, getSearched } from './endingKeys';
import { findSearchedList, isForOneName } from './nameSearch';

/** Saves the input on submit and on a click outside. Any other way of closing discards it. */
function keepOnClickOutside<Result>($dialog: DialogPage<Result>, getResult: () => Result) {
  $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) =>
    isSubmit || reasonToClose === reasonsToCloseDialog.clickOutside ? resolve(getResult()) : reject(),
  );
}

/**
 * Ignores the second half of a double click on a cell. It hits the dialog that has opened over the cell, where it would press a button, or
 * take the focus from the field.
 */
function ignoreFurtherClicks(closed: PromiseLike<unknown>) {
  const ended = new AbortController();
  const end = () => ended.abort();
  closed.then(end, end);
  function ignore(event: MouseEvent) {
    if (event.detail < 2) return event.type === 'mousedown' && end();
    event.preventDefault();
    event.stopPropagation();
  }
  for (const type of ['mousedown', 'click'] as const) document.addEventListener(type, ignore, { capture: true, signal: ended.signal });
}

const mostFramesUntilLoaded = 120;

/** The editors that open over a cell. Each keeps its entry, since the cell may no longer exist when the editor closes. */
lazyModule('tavrin.controls.grid').factory(
  'ValueDialogs',
  inject(
    [
      '$injector',
      '$q',
      '$rootScope',
      'CellTexts',
      'CollectionService',
      'DateControlService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiDialogService',
    ],
    (
      $injector,
      $q,
      $rootScope,
      CellTexts,
      CollectionService,
      DateControlService,
      isOnMobile,
      tavrinLazyLoad,
      TavrinStore,
      { createDialog, openDialogContainers$ },
    ): ValueDialogs => {
      const entryModel = ({ list, listEntry }: ValueTarget) => TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid });
      const elementModel = ({ list, listElement }: ValueTarget) => TavrinStore.element({ listId: list.id, uuid: listElement.uuid });
      const categoryNameOf = (element: { elementcategory: number }) => getElementCategoryName(element, TavrinStore.getEcMap());
      const titleOf = ({ title, listElement }: ValueTarget) => title ?? listElement.name;
      const save = (target: ValueTarget, values: Values, formerValues?: Values): PromiseLike<unknown> =>
        target.save?.(values, formerValues) ?? TavrinStore.dispatch(entryModel(target).update(values), { formerValues });

      /** Returns the name in a field that takes only one. */
      function getOnlyName(target: ValueTarget) {
        const part = namedParts[categoryNameOf(target.listElement) as keyof typeof namedParts];
        return part && isForOneName(target.listElement, part) ? CellTexts.getText(target) : '';
      }

      /** Ends the edit by key, or when the only value of the field was chosen. Goes on to the cell to which the key leads. */
      function followEndingKeys(target: ValueTarget, closed: PromiseLike<unknown>, kind: EditorKind) {
        const ended = new AbortController();
        closed.then(() => ended.abort(), noop);
        /** Where Enter leads after it has taken what was found. */
        let down = 1;
        function end(event: Event) {
          // an entry that is open beside the table may have followed the cursor since
          const top = openDialogContainers$.getValue().findLast(({ controller }) => !controller.docked$.getValue())?.controller;
          const root = top?.rootDialog$.getValue();
          if (!root || top?.toggleElement?.[0] !== jQuery(target.domElement)[0]) return;
          const key = event instanceof KeyboardEvent ? event : undefined;
          if (key) down = key.shiftKey ? -1 : 1;
          const by: CellMove | undefined = key ? findMove(key, kind, getOnlyName(target)) : { x: 0, y: down };
          const searched = key && getSearched(key);
          // a name can only be typed into some of these cells
          if (!by || (searched && !isSearched(categoryNameOf(target.listElement)))) return;
          event.preventDefault();
          event.stopPropagation();
          const field = key && kind === 'date' ? findNextField(key, DateControlService.getFormat('date')) : undefined;
          if (field) {
            field.focus();
            return field.select();
          }
          // with Tab, like with a click outside, the day that an empty date shows is no value
          const reason = by.tabBehavior && kind === 'date' ? 'clickOutside' : 'submitShortcut';
          holdKeysDuring(async () => {
            // the next word may be composed in the dialog already, or later in the cell
            await whenComposed();
            await top!.submitDialog(root, reasonsToCloseDialog[reason]);
            // a dialog that asks or reports something stays open, and gets the keys
            if (!root.isClosed) return;
            await closed;
            // as if it had been typed into the cell. The store reports a refused change.
            if (searched && searched !== CellTexts.getMissingName(target)) void CellTexts.write(target, searched)?.then(undefined, noop);
            await whenComposed();
            await target.goOn(by);
          });
        }
        // before the controls in the dialog use the keys, but after they were held back
        document.addEventListener('keydown', end, { capture: true, signal: ended.signal });
        document.addEventListener(completionEvent, end, { signal: ended.signal });
      }

      /** Saves what was typed for a dialog that is still loading when the user clicks elsewhere. The next dialog would get it. */
      function followEarlyPress(
        target: ValueTarget,
        { closed, abandon }: OpenValueDialog,
        isShown: () => boolean,
        addText?: (typed: string) => void,
      ) {
        const ended = new AbortController();
        closed.then(() => ended.abort(), noop);
        function leave({ target: pressed }: PointerEvent) {
          if (jQuery(target.domElement)[0].contains(pressed as Node) || (pressed as Element).closest('.tavrin-ui-dialog-window')) return;
          // from an open text, Tab goes on to the next cell, which gets the held keys
          if (addText && isShown()) return;
          const text = takeHeldText().trimEnd();
          // The store reports a refused change.
          if (addText) addText(text);
          else if (text.trim()) void CellTexts.write(target, text.trim())?.then(undefined, noop);
          if (!isShown()) abandon();
        }
        document.addEventListener('pointerdown', leave, { capture: true, signal: ended.signal });
      }

      function show<Result>(
        target: ValueTarget,
        dialog: DialogHandle<Result> | PromiseLike<DialogHandle<Result>>,
        { kind, addText, ...options }: DialogOptions & { kind?: EditorKind; addText?: (typed: string) => void },
        handleResult: (result: Result) => unknown,
        hasField = true,
      ): OpenValueDialog {
        const { domElement, list } = target;
        let handle: DialogHandle<Result> | undefined;
        let isShown = false;
        let isWithdrawn = false;
        const withdrawn = $q.defer<never>();
        const opened = $q.when(dialog).then((made) => {
          if (isWithdrawn) return $q.reject();
          handle = made;
          const defaults = { mode: 'dropdown', toggleElement: domElement, coverUpToggleElement: true, listId: list.id } as const;
          const onToggle: DialogOptions['onToggle'] = ({ isOpen }) => {
            isShown = isOpen;
          };
          return made.open({ ...defaults, onToggle, shouldCloseOnStateChange: () => false, ...options });
        });
        const result = $q.race([opened, withdrawn.promise]);
        // The store reports refused changes.
        result.then(handleResult).catch((reason) => {
          if (reason === reasonsToCloseDialog.escKeyPress) CellTexts.forgetUnsaved(target);
          if (!isCancel(reason)) console.warn('The value was not changed.', reason);
        });
        const forget = () => {
          handle = undefined;
        };
        const closed = result.then(forget, forget);
        const close = (how: 'submit' | 'cancel', reason?: string) => () => {
          isWithdrawn = true;
          if (isShown) return handle?.[how](reason);
          // the next key is for the cell, although the dialog is still loading
          handle?.cancel(reason);
          inDigest($rootScope, () => withdrawn.reject(reason));
        };
        const cancel = close('cancel', reasonsToCloseDialog.toggleButtonDestroyed);
        if (kind) followEndingKeys(target, closed, kind);
        const shown = { closed, submit: close('submit'), abandon: cancel };
        if (isOnMobile) return shown;
        holdKeysForDialog({ closed, hasField }, close('cancel', reasonsToCloseDialog.escKeyPress));
        followEarlyPress(target, shown, () => isShown, addText);
        // in a text, a double click selects a word
        if (kind !== 'text') ignoreFurtherClicks(closed);
        return shown;
      }

      /** Images in a text are stored in the first Files field. */
      async function uploadFile({ list, listEntry }: ValueTarget, file: File) {
        const elements = await TavrinStore.elements({ listId: list.id }).load();
        const element = elements.find((candidate) => categoryNameOf(candidate) === 'Files');
        if (!element) throw $injector.get('TextfieldControlService').reportMissingFilesField();
        const uploaded = await $injector.get('TavrinFileUploadService').uploadFilesForEntry({
          listId: element.listId,
          elementUUID: element.uuid,
          entryUUID: listEntry.uuid,
          files: [file],
          manualErrorHandling: false,
          showToast: true,
          returnUploadedFiles: true,
        });
        return uploaded.at(-1);
      }

      const dialogs: ValueDialogs = {
        text({ text: typed, isFullScreen = false, ...target }) {
          const { listElement, listEntry } = target;
          const textType = getTextType(target);
          const readText = (entry: ListEntry): TextValue => ({
            text: getEntryValue(entry, listElement, 'text') ?? '',
            textType: getEntryValue(entry, listElement, 'textType') ?? textType,
          });
          const stored = readText(listEntry);
          const text = typed ?? stored.text;

          function startEdit(scope: angular.IScope, show: (text: TextValue) => void): TextEdit {
            const listEntry$ = followResource(scope, entryModel(target), listEntry);
            const edit = $injector.get('TextEditing').start(scope, {
              key: entryTextPlace(listEntry, listElement),
              stored$: computed(scope, [listEntry$], (entry) => readText(TavrinStore.withOwnChanges(entry))),
              show,
              // The store reports a refused change. The dialog does not wait, since the user may open the text again immediately.
              save(typed, former) {
                save(target, toEntryValues(listElement, typed), toEntryValues(listElement, former)).then(undefined, noop);
              },
              reopen: () => void dialogs.text(target),
            });
            // the cell passes on what was typed into it
            if (text !== stored.text) edit.setText({ text, textType });
            return edit;
          }
          /** A text is not replaced by what was typed before its editor has opened. */
          function addText(line: string) {
            if (!line.trim() && typed === undefined) return;
            const added = { textType, text: text ? addAtEnd(text, textType, line) : toTextOfType(line, textType) };
            save(target, toEntryValues(listElement, added), toEntryValues(listElement, stored)).then(undefined, noop);
          }
          const defaultTextType = (listElement.businessData?.textType as TextType | undefined) ?? textTypes.PLAIN;
          const isModal = isFullScreen || isOnMobile;
          const dialog = tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'RichTextEditorDialog',
          )({
            title: titleOf(target),
            startEdit,
            reopen(draft) {
              $injector.get('TextDrafts').set(entryTextPlace(listEntry, listElement), draft);
              dialogs.text({ ...target, isFullScreen });
            },
            defaultTextType,
            allowSwitchingTextType: !(listElement.isPrimary && textType === textTypes.PLAIN),
            uploadFile: ({ file }) => uploadFile(target, file),
            ...(!isModal && { dialogClassNames: ['tavrin-rich-text-dialog', 'tavrin-rich-text-dialog--over-cell'] }),
          });
          const mode = isModal ? 'modal' : 'dropdown';
          const shown = show(target, dialog, { kind: isModal ? undefined : 'text', mode, addText, isForm: true }, (result) => {
            const businessData = { ...listElement.businessData, textType: result.defaultTextType };
            return result.defaultTextType !== defaultTextType && TavrinStore.dispatch(elementModel(target).update({ businessData }));
          });
          return { ...shown, abandon: shown.submit };
        },

        date(target) {
          const { list, listElement, listEntry } = target;
          const ReminderService = $injector.get('ReminderService');
          const ids = { listId: list.id, elementId: listElement.id };
          const [oldReminder = null] = ReminderService.getReminders({ ...ids, entryIds: [listEntry.id] });
          const [date, endDate] = (['date', 'endDate'] as const).map((part) => getEntryValue(listEntry, listElement, part));
          const defaultHasTime = listElement.businessData?.hasTime;
          const dialog = tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'DateEditDialog',
          )({
            title: titleOf(target),
            date: date ? moment(date) : null,
            endDate: endDate ? moment(endDate) : null,
            // A stored date without this flag has no time, but the dialog interprets null as "with time".
            hasTime: date
              ? getEntryValue(listEntry, listElement, 'hasTime') === true
              : typeof defaultHasTime === 'boolean'
                ? defaultHasTime
                : null,
            duration: getEntryValue(listEntry, listElement, 'duration') ?? null,
            reminder: oldReminder as DateEditParameters['reminder'],
            text: CellTexts.getUnsaved(target),
            onUnreadable: (text) => void CellTexts.write(target, text),
          });
          return show(target, dialog, { kind: 'date' }, async (result) => {
            const updates = DateControlService.convertDateEditDialogResultToEntryUpdates({ result, listElementUUID: listElement.uuid });
            await CellTexts.write(target, updates);
            if (!result.date || (!oldReminder && !result.reminder)) return;
            // If the entry has just been created, its id is not in the record yet.
            const entryId = listEntry.id ?? (await entryModel(target).load()).id;
            const action = ReminderService.buildActionForReminderUpdate({ ...ids, entryId, oldReminder, updatedReminder: result.reminder });
            if (action) await TavrinStore.dispatch(action);
          });
        },

        categories(target) {
          const { list, listElement, listEntry } = target;
          const idsOf = (entry: ListEntry) => getEntryValue(entry, listElement, 'categories') ?? [];
          const options = listElement.elementData.predefinedCategories ?? [];
          const initial = idsOf(listEntry).flatMap((id) => options.find((option) => option.id === id) ?? []);
          const categories$ = ObservableValue<PredefinedCategory[]>(initial);
          const search = CellTexts.getMissingName(target);
          let isSaved = false;

          const dialog = createDialog<number[] | undefined>({
            title: titleOf(target),
            templateUrl: '/lazy-modules/tavrin.controls.grid/categories-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const listEntry$ = followResource($scope, entryModel(target), listEntry);
              expose($scope, {
                list,
                listElement$: followResource($scope, elementModel(target), listElement),
                categories$,
                search,
                // the dialog may be closed before the server has responded
                addIfLate: (category: PredefinedCategory) => isSaved && CellTexts.addName(target, category),
              });
              keepOnClickOutside($dialog, () => {
                const [former, chosen] = [initial, categories$.getValue()].map((categories) => categories.flatMap(({ id }) => id ?? []));
                if (isEqual(former, chosen)) return undefined;
                // Keep the changes that others have made while the dialog was open.
                const isSingle = listElement.elementData.multiple === false;
                return isSingle ? chosen : (mergeChanges(former, chosen, idsOf(listEntry$.getValue())) as number[]);
              });
            }),
          });
          return show(target, dialog, { kind: 'search', isForm: true }, (categories) => {
            isSaved = true;
            const added = categories$.getValue().find((category) => !initial.includes(category));
            if (search && added) CellTexts.resolveMissingName(target, search, added);
            return categories && save(target, toEntryValues(listElement, { categories }));
          });
        },

        control({ addsIfEmpty, ...target }) {
          const { list, listElement, listEntry } = target;
          const categoryName = categoryNameOf(listElement);
          const dialog = createDialog({
            title: titleOf(target),
            templateUrl: '/lazy-modules/tavrin.controls.grid/control-dialog',
            resolve: { controls: () => tavrinLazyLoad.load('tavrin.controls.values') },
            controller: inject(['$element', '$scope'], ($element, $scope) => {
              const findAdd = () => $element.find('[tavrin-ui-dialog-toggle^="getAdd"]')[0];
              async function openSearch() {
                // the present references may still be loading
                for (let frame = 0; frame < mostFramesUntilLoaded && !findAdd(); frame++) await new Promise(requestAnimationFrame);
                const add = findAdd();
                if (!add) return false;
                holdKeysForDialog({ closed: new Promise<void>((resolve) => onScopeEnd($scope, resolve)), hasField: true });
                add.focus();
                add.click();
                return true;
              }
              // typing searches for another person or entry, as in an empty cell
              $element.closest('.tavrin-ui-dialog-window').on('keydown paste', ({ originalEvent }) => {
                const event = originalEvent as KeyboardEvent | ClipboardEvent;
                const isText = 'key' in event ? isTyped(event) && event.key !== ' ' : event.clipboardData?.getData('text/plain');
                if (!isSearched(categoryName) || !isText || isTextField(event.target as Element)) return;
                event.preventDefault();
                holdKeysDuring(openSearch);
                holdLate(record(event));
              });
              const listElements = CollectionService.getElements();
              expose($scope, {
                categoryName,
                addsIfEmpty,
                list$: ObservableValue(list),
                listElement$: ObservableValue(listElement),
                listElements$: ObservableValue(isEmpty(listElements) ? [listElement] : listElements),
                listEntry$: followResource($scope, entryModel(target), listEntry),
              });
            }),
          });
          // Every change is saved immediately, so there is no Cancel button.
          const part = namedParts[categoryName as keyof typeof namedParts];
          const hasChooser =
            part !== undefined && (categoryName !== 'References' || findSearchedList($injector, listElement) !== undefined);
          const opensSearch = isEmpty(getEntryValue(listEntry, listElement, part)) || CellTexts.getMissingName(target) !== undefined;
          return show(target, dialog, { kind: 'search', isForm: false }, () => {}, addsIfEmpty && hasChooser && opensSearch);
        },
      };
      return dialogs;
    },
  ),
);
