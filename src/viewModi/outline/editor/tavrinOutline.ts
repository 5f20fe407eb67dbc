/*
 * Registers the outline component and connects its parts. The bound root, filter and collapsed
 * state feed the block list, which the rows, the drag and drop and the inline edits build on.
 * These are gathered in one editor object that is handed to the toolbar, pointer, key and paste
 * handling. Every started edit passes through onStart, which attaches its listeners. Keys pressed
 * outside an edit either start one or create a block, and a new root can open an unsaved draft or
 * a blank title by itself. The template reads the exposed observables at the end.
 */
import type { ReadOnlyObservableValue as Observable, ObservableValue as Writable } from '../../../binding/contracts';
import { holdKeysDuring, holdLate, isTyped, record } from '../../../binding/keys/typeAhead';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, followChanges, onScopeEnd } from '../../../binding/screen';
import { type Injector, inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { FilterTree, ListEntry, Uuid } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { makeBlocks } from './blocks';
import { blockTextKey, readForEditing } from './blockText';
import { makeDragAndDrop } from './dragAndDrop';
import type { Editor } from './editor';
import { type Edit, makeInlineEdits } from './inlineEdit';
import { setupKeyListenersForBlock } from './keys';
import { markBlock } from './markedBlock';
import { names } from './names';
import { setupPaste } from './paste';
import { followPointer } from './pointer';
import { makeRows } from './rows';
import { makeToolbar } from './toolbar';

/**
 * Values the parent passes in. The optional observables get local replacements in the controller,
 * so the parts built from them need not handle their absence.
 */
interface Bindings {
  rootEntryUuid$: Observable<Uuid | null>;
  filterTree$?: Observable<FilterTree | null>;
  collapsedEntryUuids$?: Writable<Uuid[]>;
  highlightMultiple$?: Observable<string[] | null>;
  /** Highlights the row of the first root while another root is shown. */
  focusOnInitialRootEntry: boolean;
  showFakeRowIfEmpty?: boolean;
  /** Starts to edit the title of a blank page as soon as it is shown. */
  editsBlankPage: boolean;
  openListEntry(locals: { listEntry: ListEntry }): void;
}

/**
 * Covers the shown root and the entries listed in its references. Entries without an id or without
 * new notifications are skipped, which avoids needless requests, and the calls are not awaited.
 */
function markNotificationsAsRead($injector: Injector, root: ListEntry) {
  const NotificationService = $injector.get('NotificationService');
  const tasks = getEntryValue(root, $injector.get('QuilloryEntriesService').taskElement$.getValue(), 'references_sort') ?? [];
  for (const { listId, id: listEntryId } of [root, ...tasks]) {
    if (listEntryId && NotificationService.getNewNotificationsCount({ listId, listEntryId }) > 0) {
      void NotificationService.markAsRead({ listId, listEntryId });
    }
  }
}

/** The block editor. Shows a page of the open notebook, or a block with everything below it. */
lazyModule('tavrin.viewModi.outline').component('tavrinOutline', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/tavrin-outline',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'QuilloryCurrentNotebookService', 'QuilloryEntriesService', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, notebook, entries, tavgularComponentBindings) => {
      const bound = tavgularComponentBindings<Bindings>($scope, $attrs, {
        rootEntryUuid$: '$',
        filterTree$: '?<',
        collapsedEntryUuids$: '?=',
        highlightMultiple$: '?$',
        focusOnInitialRootEntry: '!',
        showFakeRowIfEmpty: '?*',
        editsBlankPage: '!',
        openListEntry: '&',
      });
      // Without a binding, filter and highlight become observables that hold null, which means
      // that neither applies.
      const { rootEntryUuid$, filterTree$ = ObservableValue(null), highlightMultiple$ = ObservableValue(null) } = bound;
      const OutlineService = $injector.get('OutlineService');
      const render = $injector.get('OutlineRenderService');
      const selection = $injector.get('CollectionServiceSelectedEntries');
      // Read once when the component is created. It is 0 while no notebook is open.
      const listId = notebook.list$.getValue()?.id ?? 0;
      const element: HTMLElement = $element[0];
      const container = element.querySelector('.tavrin-outline__rows') as HTMLElement;
      const shared = { $injector, scope: $scope };

      const availableWidth$ = ObservableValue(0);
      const focusedListEntryUuid$ = ObservableValue<Uuid | null>(null);
      // Builds a new Set on each read, so a changed selection arrives as a new value and not as a
      // mutated one.
      const readSelection = () => new Set(selection.getSelectedListEntryUuids({ listId }));
      const selectedUuids$ = followChanges<ReadonlySet<Uuid>>($scope, selection, readSelection);
      // If the parent binds no collapsed state, it is kept here and lost together with the
      // component.
      const collapsedEntryUuids$ = bound.collapsedEntryUuids$ ?? ObservableValue<Uuid[]>([]);
      const blocks = makeBlocks({ ...shared, rootEntryUuid$, filterTree$, collapsedEntryUuids$ });
      const dragAndDrop = makeDragAndDrop({ ...shared, element: $element, blocks, availableWidth$ });
      // Taken once and deliberately not observed: it must keep naming the first root after
      // rootEntryUuid$ has moved on to another one.
      const markedUuid = bound.focusOnInitialRootEntry ? rootEntryUuid$.getValue() : null;
      const rows = makeRows({
        ...shared,
        container,
        blocks,
        dragAndDrop,
        focusedListEntryUuid$,
        selectedUuids$,
        highlightMultiple$,
        markedUuid,
      });
      // The function onStart is hoisted and can be passed here, but it uses the editor constant
      // declared below. No edit may therefore start before the setup has passed that declaration.
      const edits = makeInlineEdits({ ...shared, element, blocks, rows, focusedListEntryUuid$, onStart });
      const editor: Editor = {
        ...shared,
        ...{ element, container, listId, blocks, rows, edits },
        // With Shift held the entry goes to the docked sidebar. Otherwise the parent decides what
        // opening means.
        openListEntry(listEntry, event) {
          if (event?.shiftKey) $injector.get('QuilloryDockedSidebarService').addEntryToSidebar(listEntry.uuid);
          else bound.openListEntry({ listEntry });
        },
      };
      const { toolbarPosition$, toolbarButtons, followSelection } = makeToolbar(editor);
      /** The accessory bar of the edited block on mobile devices. */
      const accessoryBar$ = ObservableValue<ReturnType<typeof setupKeyListenersForBlock> | null>(null);
      followPointer(editor);
      const findMarkedBlock = markBlock({ ...editor, rootEntryUuid$, focusedListEntryUuid$, selectedUuids$ });

      // Runs for each edit that starts. Keys and paste are set up for titles and blocks alike,
      // while the toolbar and the accessory bar are for blocks alone. A device gets one of the
      // two: the toolbar follows the selection on desktop, and the bar shows the commands on
      // mobile until the edit's signal aborts.
      function onStart(edit: Edit) {
        const commands = setupKeyListenersForBlock(editor, edit);
        setupPaste(editor, edit);
        if (edit.isPage) return;
        if (!$injector.get('tavrinIsOnMobile')) return followSelection(edit);
        accessoryBar$.setValue(commands);
        edit.signal.addEventListener('abort', () => accessoryBar$.setValue(null));
      }

      // Adds a child to the shown root and edits it once its row is there. Does nothing without a
      // root or without permission to edit.
      function createNewBlock() {
        const root = blocks.rootEntry$.getValue();
        if (!root || !notebook.mayEdit()) return;
        // A collapsed root would hide its children, and the edit waits for the new row to be
        // shown.
        blocks.openCollapsedListEntry(root.uuid);
        holdKeysDuring(async () => edits.startWhenShown(await OutlineService.createBlock({ parentUuid: root.uuid })));
      }

      /** Makes the title and the rows one tab stop each. Enter starts to edit the text. */
      element.addEventListener('keydown', (event) => {
        // Keys that bubble up from inside a row, for example from a button, have a different
        // target and keep their usual effect. Only the title, the container and the rows
        // themselves are handled.
        const target = event.target as Element;
        const isOnTitle = target.matches(`.${names.pageTitle} > [tabindex]`);
        // a blank page asks the user to start writing
        if (target === container && blocks.visibleListEntries$.getValue().length === 0 && isTyped(event)) {
          // The pressed key should end up in the new block, although its input does not exist yet.
          // So its default effect is suppressed, createNewBlock starts holding keys, and this
          // earlier key is then handed to holdLate.
          event.preventDefault();
          event.stopPropagation();
          createNewBlock();
          holdLate(record(event));
          return;
        }
        if (event.key !== 'Enter' || (!isOnTitle && target !== container && !target.matches(`.${names.row}`))) return;
        event.preventDefault();
        event.stopPropagation();
        // Copied before the selection is reset below, because both the selected rows and the
        // marked block may depend on it.
        const candidates = [...selectedUuids$.getValue(), findMarkedBlock()?.uuid];
        // Takes the first candidate that is currently among the blocks. If a and b are selected
        // but a is hidden, b is edited; if none is left, the marked block is the last choice, and
        // without it a new block is created. On the title the root itself is edited.
        const uuid = isOnTitle ? rootEntryUuid$.getValue() : candidates.find((candidate) => candidate && blocks.indexOf(candidate) >= 0);
        selection.resetSelection({ listId });
        if (uuid) edits.startInlineEditForBlock(uuid);
        else createNewBlock();
      });

      /** Continues the edit of a text that was not saved when the page ended. */
      function resumeDraft() {
        const [TextDrafts, TextEditing] = [$injector.get('TextDrafts'), $injector.get('TextEditing')];
        // Spares the search through all visible blocks in the usual case that no draft is stored.
        if (TextDrafts.getKeys().length === 0) return false;
        // Looks at the root first and then at the rows from top to bottom, and resumes just the
        // first draft found.
        const draft = [blocks.rootEntry$.getValue(), ...blocks.visibleListEntries$.getValue()].find((entry) => {
          const key = entry && blockTextKey($injector, entry);
          // A stored draft alone is not enough: hasDraft also compares it with the text the entry
          // has now.
          return key && TextDrafts.get(key) && TextEditing.hasDraft(key, readForEditing($injector, entry));
        });
        return Boolean(draft && edits.startInlineEditForBlock(draft.uuid));
      }

      // The order matters, as each step ends the search if it succeeds: first an edit that can be
      // taken over, then an unsaved draft, and last the empty title. That last case needs a page
      // with neither title nor children, so opening a page with content does not move the focus.
      function editBlankPage() {
        if (edits.takeOver() || resumeDraft()) return;
        const root = blocks.rootEntry$.getValue();
        if (root && entries.isListEntryAPage(root) && !entries.getText(root) && !blocks.hasChildren(root))
          edits.startInlineEditForBlock(root.uuid);
      }
      // Shared by the stream and the cleanup, so that a pending start is cancelled when the scope
      // ends and does not touch a removed page.
      let timer: number | undefined;
      onScopeEnd(
        $scope,
        blocks.rootEntry$.stream((root, before) => {
          // Runs for every new value of the root, even if it is the same entry with changed
          // content. The blank page check below compares uuids instead, so that changing a page
          // does not start an edit again.
          if (root) markNotificationsAsRead($injector, root);
          // Wait until the title is in the page.
          if (bound.editsBlankPage && root?.uuid !== before?.uuid) timer = window.setTimeout(editBlankPage);
        }),
        () => clearTimeout(timer),
      );

      const mayEdit$ = computed($scope, [notebook.permissions$], ({ notesList }) => notesList.updateListEntries);
      // The visible entries are listed as a dependency although the callback ignores them. The
      // entry is thus looked up again when the outline changes, which keeps the two indentation
      // flags current while the focus stays put.
      const focusedListEntry$ = computed($scope, [focusedListEntryUuid$, blocks.visibleListEntries$], (uuid) => entries.find(uuid));
      // The title stays empty for a root that is not a page, and it also depends on the pending
      // texts, so that it is rendered again when those change. The placeholder row needs three
      // things at once: the binding, no visible rows and permission to edit.
      expose($scope, {
        availableWidth$,
        mayEdit$,
        directionOfWriting$: notebook.directionOfWriting$,
        subentriesDragAndDrop: dragAndDrop.config,
        isPage$: computed($scope, [blocks.rootEntry$], entries.isListEntryAPage),
        titleHtml$: computed($scope, [blocks.rootEntry$, highlightMultiple$, OutlineService.pendingTexts$], (listEntry, highlightTerms) =>
          listEntry && entries.isListEntryAPage(listEntry)
            ? render.getPathPrefix(listEntry) +
              render.getHtmlTitleForListEntry({ listEntry, showPlaceholderForUntitled: true, highlightTerms })
            : '',
        ),
        showsPlaceholderRow$: computed(
          $scope,
          [blocks.visibleListEntries$, mayEdit$],
          ({ length }, mayEdit) => Boolean(bound.showFakeRowIfEmpty) && length === 0 && mayEdit,
        ),
        createNewBlock,
        toolbarPosition$,
        toolbarButtons,
        accessoryBar$,
        isIndentationLeftDisabled$: computed($scope, [focusedListEntry$], blocks.isIndentationLeftDisabled),
        isIndentationRightDisabled$: computed($scope, [focusedListEntry$], blocks.isIndentationRightDisabled),
      });
    },
  ),
});
