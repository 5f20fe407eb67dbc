import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { onScopeEnd } from '../../binding/scopeEnd';
import { reactionTime } from '../../binding/utils/reactionTime';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { EntryRow } from './rows';

const cardMarkup = `<tavrin-badge
  list="listsById$.getValue()[row$.getValue().listEntry.listId]"
  list-entry="row$.getValue().listEntry"
  max-list-elements="badgeConfig$.maxNumberOfElementsInBadge"
  image-position="badgeConfig$.imagePosition"
  one-line="badgeConfig$.oneLine"
  split-elements-filter="badgeConfig$.getValue().splitElementsFilter(args)"
  show-only-time="badgeConfig$.getValue().showOnlyTime(args)"
  custom-split-elements="badgeConfig$.getValue().customSplitElements({ list: list })"
  on-open="badgeConfig$.getValue().onOpen(args)"
  no-action-on-open="badgeConfig$.getValue().noActionOnOpen"
></tavrin-badge>`;
const swipeMenuMarkup =
  '<tavrin-ui-badge-swipe-menu list="listsById$[row$.listEntry.listId]" list-entry="row$.listEntry"></tavrin-ui-badge-swipe-menu>';
const titleMarkup = `<div class="tavrin-grouped-list-entries__group-title">
  <div ng-if="::hasGroupTitle" class="tavrin-grouped-list-entries__group-title-content" ng-transclude="groupTitle"></div>
  <span ng-if="::!hasGroupTitle" class="tavrin-one-line-ellipsis" tav-bind="row$.title"></span>
</div>`;

interface PaneScope extends angular.IScope {
  onScroll(pane: HTMLElement): void;
  onHeightsMeasured(heights: { row: EntryRow; height: number }[]): void;
}

interface RowScope extends angular.IScope {
  row$: ReadOnlyObservableValue<EntryRow>;
  swipeMenuEnabled$: ReadOnlyObservableValue<boolean>;
  animationsAreActive$: ReadOnlyObservableValue<boolean>;
  badgeConfig$: ReadOnlyObservableValue<{ checkboxMode?: string; openAsModal?: boolean }>;
  getStylesForRow(row: EntryRow): { height?: string; minHeight?: string };
}

interface RowsController {
  observe(element: HTMLElement): () => void;
}

module('tavrin.viewModi')
  /**
   * The scroll container of grouped entries. Reports its scroll position and the heights of its rows, with one observer for all of
   * them.
   */
  .directive(
    'tavrinGroupedListEntriesPane',
    inject([], () => ({
      restrict: 'A',
      controller: inject(['$element', '$scope'], function (this: RowsController, $element, $scope) {
        const [pane] = $element;
        const onScroll = () => ($scope as PaneScope).onScroll(pane);
        pane.addEventListener('scroll', onScroll, { passive: true });

        // A row that the user has touched may have an open menu or pending work for its entry, so it is not reused for another
        // entry.
        const markAsUsed = ({ target }: Event) => (target as Element).closest('[role="row"]')?.setAttribute('tav-no-recycle', '');
        for (const type of ['pointerdown', 'touchstart', 'focusin', 'drop'])
          pane.addEventListener(type, markAsUsed, { capture: true, passive: true });

        /** The click was meant for the row that was in this place before somebody else's change. */
        function stopMisdirectedClick(event: MouseEvent) {
          const element = (event.target as Element).closest<HTMLElement>('[role="row"]');
          const row: EntryRow | undefined = element ? jQuery(element).data('row') : undefined;
          // do not block clicks by keyboard or script
          if (event.detail === 0 || row?.movedAt === undefined || event.timeStamp - row.movedAt > reactionTime) return;
          event.preventDefault();
          event.stopImmediatePropagation();
        }
        pane.addEventListener('click', stopMisdirectedClick, true);

        const observer = new ResizeObserver((changes) => {
          const heights = changes.flatMap(({ target, borderBoxSize }) => {
            const row: EntryRow | undefined = jQuery(target as HTMLElement).data('row');
            const height = borderBoxSize[0].blockSize;
            // a height of 0 means that the row is being dragged or has been removed
            return row && height > 0 ? { row, height } : [];
          });
          ($scope as PaneScope).onHeightsMeasured(heights);
        });
        this.observe = (element) => {
          observer.observe(element);
          return () => observer.unobserve(element);
        };
        onScopeEnd($scope, () => {
          pane.removeEventListener('scroll', onScroll);
          observer.disconnect();
        });
      }),
    })),
  )

  /**
   * A row with a card or a group title. Rows that have scrolled out of view are reused for other entries: updating a card costs a
   * fifth of creating one.
   */
  .directive(
    'tavrinGroupedListEntriesRow',
    inject(['$compile', 'TavrinBadgeEvents', 'tavrinIsOnMobile'], ($compile, badgeEvents, tavrinIsOnMobile) => ({
      restrict: 'A',
      require: '^tavrinGroupedListEntriesPane',
      compile() {
        const cardLinks = new Map<string, angular.ITemplateLinkingFunction>();
        /** Cards read these attributes as plain strings, which are the same for all cards of a list. */
        function getCardLink({ checkboxMode, openAsModal }: { checkboxMode?: string; openAsModal?: boolean }) {
          const key = `${checkboxMode} ${openAsModal}`;
          let link = cardLinks.get(key);
          if (!link) {
            const card = jQuery(cardMarkup);
            if (checkboxMode) card.attr('checkbox-mode', checkboxMode);
            if (openAsModal) card.attr('open-as-modal', 'true');
            link = $compile(card);
            cardLinks.set(key, link);
          }
          return link;
        }
        const linkTitle = $compile(titleMarkup);
        const linkSwipeMenu = tavrinIsOnMobile ? $compile(swipeMenuMarkup) : undefined;

        /** Creates the swipe menu on the first touch of the row, early enough for the menu to receive that touch. */
        function prepareSwipeMenu(scope: RowScope, element: JQLite) {
          let removeMenu: (() => void) | undefined;
          const add = () => {
            if (removeMenu || !scope.row$.getValue().uuid || !scope.swipeMenuEnabled$.getValue()) return;
            const menuScope = scope.$new();
            const menu = linkSwipeMenu!(menuScope, (clone) => void element.append(clone!));
            removeMenu = () => {
              removeMenu = undefined;
              menuScope.$destroy();
              menu.remove();
            };
            inDigest(scope, () => {});
          };
          element[0].addEventListener('touchstart', add, { capture: true, passive: true });
          onScopeEnd(
            scope,
            scope.swipeMenuEnabled$.onChange((isEnabled: boolean) => isEnabled || removeMenu?.()),
          );
        }

        return (
          scope: RowScope,
          element: JQLite,
          _attributes: angular.IAttributes,
          pane: RowsController,
          parentBoundTranscludeFn?: angular.ITranscludeFunction,
        ) => {
          const row$: ReadOnlyObservableValue<EntryRow> = scope.row$;
          const cell = document.createElement('div');
          cell.role = 'gridcell';
          element.append(cell);
          let contentScope: angular.IScope | undefined;
          let stopMeasuring = () => {};

          function show(row: EntryRow, last: EntryRow | undefined) {
            const { listEntry, uuid = null } = row;
            const { height = '', minHeight = '' } = scope.getStylesForRow(row);
            if (element[0].style.height !== height) element[0].style.height = height;
            if (element[0].style.minHeight !== minHeight) element[0].style.minHeight = minHeight;
            element.attr({ 'list-entry-uuid': uuid, 'selection-key': uuid });
            // Fades in entries that others add while the list is shown. A CSS animation would restart a moment later, when the rows
            // are sorted.
            if (scope.animationsAreActive$.getValue() && !matchMedia('(prefers-reduced-motion: reduce)').matches)
              element[0].animate({ opacity: [0, 1] }, 100);
            stopMeasuring();
            stopMeasuring = pane.observe(element[0]);
            if (listEntry && listEntry.listId === last?.listEntry?.listId) {
              contentScope?.$broadcast(badgeEvents.rerender, listEntry);
              return;
            }
            contentScope?.$destroy();
            contentScope = scope.$new() as angular.IScope;
            jQuery(cell).empty();
            const link = listEntry ? getCardLink(scope.badgeConfig$.getValue()) : linkTitle;
            link(contentScope, (content) => cell.append(...content!), { parentBoundTranscludeFn });
          }

          const unsubscribe = row$.stream((row, last) => {
            if (row === last) return;
            element.data('row', row).attr('aria-rowindex', row.index + 1);
            // cards follow their entry by themselves, except for virtual occurrences
            const isOther = row.key !== last?.key || row.type !== last?.type;
            if (isOther || (!row.uuid && row.listEntry !== last?.listEntry)) show(row, last);
          });
          if (linkSwipeMenu) prepareSwipeMenu(scope, element);
          onScopeEnd(scope, unsubscribe, () => stopMeasuring());
        };
      },
    })),
  );
