import { inDigest } from '../../binding/digest';
import type { ShortcutsController } from '../../binding/directives/shortcuts';
import { hasRight } from '../../binding/followRight';
import { onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { getPrintableCharacter, readPasted } from './clipboardValues';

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
      ['CellTexts', 'CollectionService', 'CollectionServiceSelectedEntries', 'TavrinStore'],
      (CellTexts, CollectionService, selection, TavrinStore) => ({
        restrict: 'A',
        require: 'tavrinShortcuts',
        link(scope: angular.IScope & { list: List }, _element: JQLite, _attributes: angular.IAttributes, shortcuts: ShortcutsController) {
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
            return { listEntry, listElement };
          }

          listen(scope, shortcuts, 'copy', (event) => {
            const cell = takeCell(event);
            if (cell) CellTexts.copy(event, cell);
          });

          listen(scope, shortcuts, 'paste', async (event) => {
            const readFor = readPasted(event);
            const cell = readFor && takeCell(event);
            const text = cell && readFor(cell.listElement);
            if (!cell || text === undefined) return;
            if (!(await hasRight(TavrinStore, scope.list, 'updateListEntries'))) return;
            CellTexts.paste({ ...cell, list: scope.list, listEntry: TavrinStore.withOwnChanges(cell.listEntry) }, text);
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
