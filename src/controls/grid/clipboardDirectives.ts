import { inDigest } from '../../binding/digest';
import type { ShortcutsController } from '../../binding/directives/shortcuts';
import { hasRight } from '../../binding/followRight';
import { onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { copyCell, fromClipboardText, getPrintableCharacter, readPasted, toClipboardText } from './clipboardValues';

/** Listens on the document while the view has the keyboard access and the user is not typing in a text input. */
function listen<Type extends 'copy' | 'paste' | 'keypress'>(
  scope: angular.IScope,
  shortcuts: ShortcutsController,
  type: Type,
  handle: (event: DocumentEventMap[Type]) => void,
) {
  const listener = (event: DocumentEventMap[Type]) => {
    if (shortcuts.hasKeyListenerAccess() && !isTextField(document.activeElement)) handle(event);
  };
  document.addEventListener(type, listener);
  onScopeEnd(scope, () => document.removeEventListener(type, listener));
}

lazyModule('tavrin.controls.grid')
  /**
   * Copies and pastes the value of the selected cell, if there is exactly one. Used together with `tavrin-shortcuts`, on a scope
   * with `list`.
   */
  .directive(
    'tavrinValuesCopyAndPaste',
    inject(
      ['AuthenticationService', 'CollectionService', 'CollectionServiceSelectedEntries', 'DateControlService', 'TavrinStore'],
      (AuthenticationService, CollectionService, selection, DateControlService, TavrinStore) => ({
        restrict: 'A',
        require: 'tavrinShortcuts',
        link(scope: angular.IScope & { list: List }, _element: JQLite, _attributes: unknown, shortcuts: ShortcutsController) {
          const getFormats = () => ({
            getFormat: DateControlService.getFormat,
            decimalFormat: AuthenticationService.getUserSettings().decimalFormat,
          });

          /** If a cell is selected, the event is handled here even if the value cannot be copied or pasted. */
          function takeCell(event: Event) {
            const ofList = { listId: scope.list.id };
            const [entryUuids, elementUuids] = [selection.getSelectedListEntryUuids(ofList), selection.getSelectedListElementUuids(ofList)];
            if (entryUuids.length !== 1 || elementUuids.length !== 1 || selection.getSelectAllFlag(ofList)) return undefined;
            event.preventDefault();

            const listEntry = CollectionService.getVisibleEntries().find(({ uuid }) => uuid === entryUuids[0]);
            const listElement = CollectionService.getElements().find(({ uuid }) => uuid === elementUuids[0]);
            if (!listEntry) return void console.error('handleCopyShortcut: listEntry not found.', entryUuids);
            if (!listElement) return void console.error('handleCopyShortcut: listElement not found.', elementUuids);
            return { listEntry, listElement, categoryName: getElementCategoryName(listElement, TavrinStore.getEcMap()) };
          }

          listen(scope, shortcuts, 'copy', (event) => {
            const cell = takeCell(event);
            if (cell) copyCell(event.clipboardData, cell, toClipboardText(cell, getFormats()));
          });

          listen(scope, shortcuts, 'paste', async (event) => {
            const readFor = readPasted(event);
            const cell = readFor && takeCell(event);
            const text = cell && readFor(cell.listElement);
            const values = cell && text !== undefined && fromClipboardText(text, cell, getFormats());
            if (!values) return;
            if (!(await hasRight(TavrinStore, scope.list, 'updateListEntries'))) return;
            await TavrinStore.dispatch(TavrinStore.entry({ listId: scope.list.id, uuid: cell.listEntry.uuid }).update(values));
          });
        },
      }),
    ),
  )

  /** Evaluates its expression with `$event` and `character` for every typed character. Used together with `tavrin-shortcuts`. */
  .directive(
    'tavrinOnPrintableCharacter',
    inject([], () => ({
      restrict: 'A',
      require: 'tavrinShortcuts',
      link(scope: angular.IScope, _element: JQLite, attributes: angular.IAttributes, shortcuts: ShortcutsController) {
        listen(scope, shortcuts, 'keypress', ($event) => {
          const character = getPrintableCharacter($event);
          if (character) inDigest(scope, () => scope.$eval(attributes.tavrinOnPrintableCharacter, { $event, character }));
        });
      },
    })),
  );
