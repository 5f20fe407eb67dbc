import { clamp, pick } from 'lodash-es';
import type { Unsubscribe } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement, ListEntry } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { findDepthRange, type Neighbour } from '../../shared/utils/entries/subentryDepths';
import { subentryPathToDepth } from '../../shared/utils/entries/subentryPaths';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { SubentriesDragAndDrop, SubentriesDragAndDropParameters } from '../contracts';

const AUTO_OPEN_DELAY_MS = 1000;

const observable = { type: 'object', customCheck: ObservableValue.isObservable } as const;
const callback = { type: 'function' } as const;
const requiredParameters = {
  listEntries$: observable,
  subentriesElement$: observable,
  availableWidth$: observable,
  getListEntryForDomElement: callback,
  applyInsetToDomElementClone: callback,
  isListEntryCollapsed: callback,
  collapseListEntry: callback,
  openCollapsedListEntry: callback,
} as const;
const requiredNames = Object.keys(requiredParameters) as (keyof typeof requiredParameters)[];

interface Drag {
  row: Element;
  startX: number;
  /** Whether the entry was collapsed for the drag, so that its children move with it. */
  wasCollapsedForDrag: boolean;
  isCancelled: boolean;
  subscriptions: Unsubscribe[];
}

type OptionalElement = ListElement | null | undefined;
const depthOf = (entry: ListEntry, element: OptionalElement) => subentryPathToDepth(getEntryValue(entry, element, 'path'));
const hasChildren = (entry: ListEntry, element: OptionalElement) => Boolean(getEntryValue(entry, element, 'references')?.length);

/**
 * Handles dragging in a tree of entries: vertical movement selects the position, horizontal movement the depth. The host draws the
 * rows.
 */
lazyModule('tavrin.dialogs').factory(
  'SubentriesDragAndDropLogic',
  inject(
    ['$rootScope', '$timeout', 'EventKeyCodes', 'TavrinGlobalEventService', 'TavrinStore'],
    ($rootScope, $timeout, { ESC }, { clientX$, getCurrentKeyCode }, TavrinStore) =>
      (parameters: SubentriesDragAndDropParameters): SubentriesDragAndDrop => {
        validateParameters(pick(parameters, requiredNames), requiredParameters);
        const { listEntries$, subentriesElement$, availableWidth$, isListEntryCollapsed, openCollapsedListEntry } = parameters;
        const { parentListEntry$ = ObservableValue<ListEntry | null>(null), directionOfWriting$ = ObservableValue('ltr') } = parameters;
        const { minWidthOfDomElements = 100, insetPerLevel = 25, paddingLeft = 0 } = parameters;

        const dndListEntry$ = ObservableValue<ListEntry | null>(null);
        const dndTargetDepth$ = ObservableValue<number | null>(null);
        const dndMinTargetDepth$ = ObservableValue<number | null>(null);
        const dndMaxTargetDepth$ = ObservableValue<number | null>(null);
        const maxVisualDepth$ = ObservableValue(1);
        const unfollowWidth = availableWidth$.stream((width) =>
          maxVisualDepth$.setValue(Math.max(1, Math.round((width - minWidthOfDomElements) / insetPerLevel))),
        );
        let drag: Drag | undefined;
        let autoOpenTimer: angular.IPromise<void> | undefined;

        const entryOf = (row: Element | null) => (row && parameters.getListEntryForDomElement(row)) || undefined;
        const isFirstRow = (entry: ListEntry | null | undefined) => Boolean(entry) && listEntries$.getValue()[0]?.uuid === entry?.uuid;
        /** Returns the actual depth of rows that are shown without indentation. */
        const getBaseDepth = (element: OptionalElement, parent: ListEntry | null | undefined) =>
          parent ? depthOf(parent, element) + (isFirstRow(parent) ? 0 : 1) : 0;
        const currentBaseDepth = () => getBaseDepth(subentriesElement$.getValue(), parentListEntry$.getValue());
        const visualDepthOf = (entry: ListEntry) => depthOf(entry, subentriesElement$.getValue()) - currentBaseDepth();
        const toInset = (depth: number) => `${Math.max(0, depth * insetPerLevel + paddingLeft)}px`;

        function describe(row: Element | null): Neighbour | undefined {
          const entry = entryOf(row);
          const element = subentriesElement$.getValue();
          return (
            entry && {
              depth: visualDepthOf(entry),
              path: getEntryValue(entry, element, 'path'),
              hidesChildren: isListEntryCollapsed(entry.uuid) && hasChildren(entry, element),
            }
          );
        }

        function updateRange() {
          const entry = dndListEntry$.getValue();
          if (!drag || !entry) return;
          const { previousElementSibling, nextElementSibling } = drag.row;
          const { min, max } = findDepthRange(visualDepthOf(entry), describe(previousElementSibling), describe(nextElementSibling));
          dndMinTargetDepth$.setValue(min);
          dndMaxTargetDepth$.setValue(max);
          updateTarget();
        }

        function cancelAutoOpen() {
          $timeout.cancel(autoOpenTimer);
          autoOpenTimer = undefined;
        }
        function openEntryAbove() {
          autoOpenTimer = undefined;
          const above = entryOf(drag?.row.previousElementSibling ?? null);
          if (above && isListEntryCollapsed(above.uuid)) openCollapsedListEntry(above.uuid);
        }

        function updateTarget() {
          const entry = dndListEntry$.getValue();
          if (!drag || !entry) return;
          const [min, max] = [dndMinTargetDepth$.getValue() ?? 0, dndMaxTargetDepth$.getValue() ?? 0];
          const x = clientX$.getValue();
          // When the finger leaves the screen, the depth is kept for the drop.
          if (x === undefined && dndTargetDepth$.getValue() !== null) return;
          const movement = ((x ?? drag.startX) - drag.startX) * (directionOfWriting$.getValue() === 'rtl' ? -1 : 1);
          const desired = visualDepthOf(entry) + Math.round(movement / insetPerLevel);
          if (desired <= max) cancelAutoOpen();
          else autoOpenTimer ??= $timeout(openEntryAbove, AUTO_OPEN_DELAY_MS);

          const parent = parentListEntry$.getValue();
          const staysBelowParent = isFirstRow(parent) && entry.uuid !== parent?.uuid;
          const target = Math.max(clamp(desired, min, max), staysBelowParent ? 1 : 0);
          if (target !== dndTargetDepth$.getValue()) inDigest($rootScope, () => dndTargetDepth$.setValue(target));
        }

        function onDrag(row: Element) {
          const entry = entryOf(row);
          if (!entry) return;
          const element = subentriesElement$.getValue();
          const wasCollapsedForDrag =
            Boolean(getEntryValue(entry, element, 'connected') || parentListEntry$.getValue()) &&
            hasChildren(entry, element) &&
            !isListEntryCollapsed(entry.uuid);
          const subscriptions = [
            // Wait for the digest that draws the new rows, since the range is read from them.
            listEntries$.onChange(() => $timeout(updateRange)),
            TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).subscribe(dndListEntry$.setValue),
            ObservableValue.onChange([dndListEntry$, clientX$, subentriesElement$, parentListEntry$, directionOfWriting$], updateTarget),
          ];
          dndTargetDepth$.setValue(null);
          dndListEntry$.setValue(entry);
          drag = { row, startX: clientX$.getValue() ?? 0, wasCollapsedForDrag, isCancelled: false, subscriptions };
          if (wasCollapsedForDrag) parameters.collapseListEntry(entry.uuid);
          updateRange();
        }

        function onCloned(clone: Element) {
          drag?.subscriptions.push(
            ObservableValue.stream([dndTargetDepth$, dndMinTargetDepth$, dndMaxTargetDepth$], (target, min, max) => {
              if (target === null || min === null || max === null) return;
              const depths = { dndTargetDepth: target, dndMinTargetDepth: min, dndMaxTargetDepth: max };
              parameters.applyInsetToDomElementClone({ clone, inset: toInset(target), insetPerLevel, ...depths });
            }),
          );
        }

        /**
         * The drag-and-drop library also reports a cancel if the row is dropped in place, but with another depth that is a move.
         */
        function onCancel() {
          const entry = dndListEntry$.getValue();
          if (drag && entry) drag.isCancelled = getCurrentKeyCode() === ESC || dndTargetDepth$.getValue() === visualDepthOf(entry);
        }

        function endDrag() {
          for (const unsubscribe of drag?.subscriptions ?? []) unsubscribe();
          drag = undefined;
          cancelAutoOpen();
        }

        async function onDragEnd() {
          const [ended, entry, element, parent] = [
            drag,
            dndListEntry$.getValue(),
            subentriesElement$.getValue(),
            parentListEntry$.getValue(),
          ];
          endDrag();
          if (!ended || !entry) return;
          if (!ended.isCancelled && element && ended.row.isConnected) {
            const action = TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).updatePath({
              beforeAnchorAllId: (entryOf(ended.row.previousElementSibling) ?? parent)?.uuid ?? null,
              targetDepth: (dndTargetDepth$.getValue() ?? 0) + currentBaseDepth(),
              elementAllId: element.uuid,
              connected: parent ? Boolean(getEntryValue(parent, element, 'connected')) : true,
            });
            // The store reports the failure and reverts the change.
            await TavrinStore.dispatch(action).catch(console.warn);
          }
          if (ended.wasCollapsedForDrag) openCollapsedListEntry(entry.uuid);
          // The next drag may have started in the meantime.
          if (drag) return;
          for (const state$ of [dndListEntry$, dndTargetDepth$, dndMinTargetDepth$, dndMaxTargetDepth$]) state$.setValue(null);
        }

        const getVisualDepthForListEntry: SubentriesDragAndDrop['getVisualDepthForListEntry'] = ({
          listEntry,
          listElement,
          parentListEntry,
        }) => depthOf(listEntry, listElement) - getBaseDepth(listElement, parentListEntry);

        return {
          dndListEntry$,
          dndTargetDepth$,
          dndMinTargetDepth$,
          dndMaxTargetDepth$,
          parentListEntry$,
          subentriesElement$,
          maxVisualDepth$,
          getVisualDepthForListEntry,

          getInsetForEntry({ maxVisualDepth, dndTargetDepth, dndListEntry, ...row }) {
            const isDragged = typeof dndTargetDepth === 'number' && dndListEntry?.uuid === row.listEntry.uuid;
            return toInset(isDragged ? dndTargetDepth : Math.min(getVisualDepthForListEntry(row), maxVisualDepth));
          },

          /** If a subtree is shown, nothing can be dropped above the row of its parent. */
          dragConfigAccepts(row, target, _source, sibling) {
            const parent = parentListEntry$.getValue();
            return !isFirstRow(parent) || entryOf(row)?.uuid === parent?.uuid || sibling === null || sibling !== target.firstElementChild;
          },

          onDragInstanceReady({ dragInstance }) {
            dragInstance
              .on('drag', (row: Element) => inDigest($rootScope, () => onDrag(row)))
              .on('cloned', onCloned)
              .on('shadow', () => {
                cancelAutoOpen();
                inDigest($rootScope, updateRange);
              })
              .on('cancel', onCancel)
              .on('dragend', () => inDigest($rootScope, () => void onDragEnd()));
          },

          destroy() {
            unfollowWidth();
            endDrag();
          },
        };
      },
  ),
);
