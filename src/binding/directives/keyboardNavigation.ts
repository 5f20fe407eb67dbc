import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { ObservableValue as Observable } from '../contracts';
import { inDigest } from '../digest';
import { ObservableValue } from '../observableValue';
import { onScopeEnd } from '../scopeEnd';
import { uniqueId } from '../utils/uniqueId';

/** The focused item and its group. */
type Position = { groupKey: string; itemKey: string } | null;

const focusable = ['a[href]', 'button', 'input', 'textarea', 'select', 'details', '[tabindex]:not([tabindex="-1"])', '[contenteditable]']
  .map((selector) => `${selector}:not([disabled], [hidden], [aria-hidden], [contenteditable="false"])`)
  .join();

const isTextField = (target: HTMLElement) => target.matches('input, textarea') || target.isContentEditable;

/** Whether Tab stops at the element. For an editable text, the property `tabIndex` is -1 although it is a stop. Links in it are none. */
function isStop(element: HTMLElement) {
  if (element.getClientRects().length === 0 || element.closest('[inert]')) return false;
  if (!element.isContentEditable) return element.tabIndex >= 0;
  return !element.parentElement?.isContentEditable && element.getAttribute('tabindex') !== '-1';
}

module('kelbro.utils')
  /** A group of items. Tab moves from one group to the next. */
  .directive(
    'tvnGroup',
    inject([], () => ({
      restrict: 'A',
      link: (_scope, element) => void element.attr('tvn-group-key', uniqueId('tvnGroup')),
    })),
  )

  /** An item that can be reached with the arrow keys. Enter and Space click it, or run its `tvn-action`. */
  .directive(
    'tvnItem',
    inject([], () => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
        const { tvnDelegateFocus } = attributes;
        const handsFocusOn = tvnDelegateFocus !== undefined;
        const getOwnFocusable = (): HTMLElement | null => (handsFocusOn ? element[0].querySelector<HTMLElement>(focusable) : element[0]);

        element.on('tvn-item-focus', () => {
          if (handsFocusOn && !['', 'true'].includes(tvnDelegateFocus)) {
            inDigest(scope, () => scope.$eval(tvnDelegateFocus));
            return;
          }
          const target = getOwnFocusable();
          if (target !== document.activeElement) target?.focus();
        });

        element.attr('tvn-item-key', uniqueId('tvnItem'));
        if (!handsFocusOn) element.attr('tabindex', 0);

        element.on('tvn-action', ($event) => {
          if (attributes.tvnAction) inDigest(scope, () => scope.$eval(attributes.tvnAction, { $event }));
          // If the row has passed the focus to a button, click that button. The event also reaches the row.
          else (getOwnFocusable() ?? element[0]).click();
        });
        element.trigger('tvn-item-rendered');
      },
    })),
  )

  /** Handles keyboard navigation between the groups and items inside of it. Of nested containers, the innermost one handles the key. */
  .directive(
    'tavrinKeyboardNavigation',
    inject(['EventKeyCodes', 'tavrinIsOnMobile', 'utils'], (keys, tavrinIsOnMobile, utils) => {
      /** Whether the field needs the arrow key itself, to move the text cursor or to change its value. */
      function isKeyOfField(field: HTMLElement, direction: 1 | -1) {
        if (!isTextField(field)) return false;
        if (!utils.canGetCaretPositionOfElement(field)) return true;
        const caret = utils.getCaretPositionInElement(field);
        if (direction === -1) return caret !== 0;
        const text = field.isContentEditable
          ? // browsers end an editable text with a break that holds no line
            utils.getPlainTextValueOfContentEditableElement({ element: field }).replace(/\n$/, '')
          : (field as HTMLInputElement).value;
        return caret < text.length;
      }

      function link(scope: angular.IScope, element: JQuery, attributes: angular.IAttributes) {
        const container: HTMLElement = element[0];
        const { autofocus, continuousAutofocus, wraps } = {
          autofocus: true,
          continuousAutofocus: false,
          // If false, Tab also stops at elements outside of groups, and leaves the container at its ends.
          wraps: true,
          ...scope.$eval(attributes.tavrinKeyboardNavigation),
        };
        const position$: Observable<Position> = ObservableValue.withOptions<Position>(null, { distinctUntilChanged: true });

        const findAll = (selector: string): HTMLElement[] => [...container.querySelectorAll<HTMLElement>(selector)];
        const getItems = () => findAll('[tvn-item]');
        const getFirstItem = (group: HTMLElement) => (group.matches('[tvn-item]') ? group : group.querySelector<HTMLElement>('[tvn-item]'));
        const hasFocusInside = (ancestor: HTMLElement) => ancestor !== document.activeElement && ancestor.contains(document.activeElement);

        function getPositionOf(item: Element | null | undefined): Position {
          const group = item?.closest('[tvn-group]');
          if (!item || !group) return null;
          const itemKey = item.getAttribute('tvn-item-key');
          const groupKey = group.getAttribute('tvn-group-key');
          if (itemKey && groupKey) return { groupKey, itemKey };
          console.error(
            "Either the group or the item doesn't have a key. This usually happens if an input uses autofocus, which shouldn't be needed in combination with tavrin-keyboard-navigation.",
            group,
            groupKey,
            item,
            itemKey,
          );
          return null;
        }

        const getItemAt = (position: Position) =>
          getItems().find(
            (item) =>
              item.getAttribute('tvn-item-key') === position?.itemKey && item.closest(`[tvn-group-key="${position?.groupKey}"]`) !== null,
          );

        function focusItem(item: HTMLElement | undefined) {
          if (item && !hasFocusInside(item)) jQuery(item).triggerHandler('tvn-item-focus');
        }

        /** The first element follows after the last one. */
        const step = (elements: HTMLElement[], index: number, direction: 1 | -1) => elements.at((index + direction) % elements.length);

        function moveToGroup(direction: 1 | -1) {
          // skip groups without a focusable element
          const groups = findAll('[tvn-group]').filter(getFirstItem);
          const index = groups.findIndex((group) => group.getAttribute('tvn-group-key') === position$.getValue()?.groupKey);
          const group = step(groups, index, direction);
          if (group) position$.setValue(getPositionOf(getFirstItem(group)));
        }

        /**
         * Tab stops once in each group, and then at the buttons of the focused item. Returns false at the ends, so that the browser handles
         * the key.
         */
        function moveOn(from: HTMLElement, direction: 1 | -1): boolean {
          const groupOf = (element: Element) => element.closest('[tvn-group]');
          const [ownGroup, ownItem] = [groupOf(from), from.closest('[tvn-item]') ?? from];
          const all = findAll(focusable).filter(isStop);
          // the focused element may be no stop itself, such as a row whose neighbor was deleted
          const side = direction === 1 ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING;
          const ahead = all.filter((stop) => {
            if (!(from.compareDocumentPosition(stop) & side)) return false;
            const group = groupOf(stop);
            if (group && group === ownGroup) return ownItem.contains(stop);
            return !group || all.find((other) => groupOf(other) === group) === stop;
          });
          const next = ahead.at(direction === 1 ? 0 : -1);
          (next ?? all.at(direction === 1 ? -1 : 0))?.focus();
          return next !== undefined;
        }

        function moveToItem(direction: 1 | -1) {
          const items = getItems();
          const index = items.findIndex((item) => item.getAttribute('tvn-item-key') === position$.getValue()?.itemKey);
          position$.setValue(getPositionOf(step(items, index, direction)));
        }

        /** Returns whether the key was handled. */
        function handleKey(event: JQuery.TriggeredEvent): boolean {
          const { target, shiftKey, ctrlKey, metaKey } = event;
          const keyCode: number = event.keyCode || event.which || 0;
          const isModified = shiftKey || ctrlKey || metaKey;
          const position = position$.getValue();

          if (keyCode === keys.Tabulator && !wraps) return moveOn(target, shiftKey ? -1 : 1);
          if (!position) {
            if (![keys.Tabulator, keys.UpArrow, keys.DownArrow].includes(keyCode)) return false;
            // a dropdown moves through all of its controls
            if (keyCode !== keys.Tabulator && container.closest('.tavrin-ui-dialog-window--dropdown')) return false;
            position$.setValue(getPositionOf(getItems()[0]));
            return true;
          }
          switch (keyCode) {
            case keys.Tabulator:
              moveToGroup(shiftKey ? -1 : 1);
              return true;
            case keys.UpArrow:
            case keys.LeftArrow:
            case keys.DownArrow:
            case keys.RightArrow: {
              const direction = [keys.UpArrow, keys.LeftArrow].includes(keyCode) ? -1 : 1;
              if (isModified || isKeyOfField(target, direction)) return false;
              moveToItem(direction);
              return true;
            }
            case keys.Enter:
            case keys.Space:
              if (isModified) return false;
              if (keyCode === keys.Enter && target.closest('[tvn-focus-next-on-enter]')) {
                moveToItem(1);
                return true;
              }
              if (isTextField(target)) return false;
              // a separate button inside of the item, such as "Delete"
              if (target.matches('button, a[href]') && !target.matches('[tvn-item], [tvn-delegate-focus] *')) return false;
              jQuery(getItemAt(position)!).triggerHandler('tvn-action');
              return true;
            default:
              return false;
          }
        }

        let isDestroyed = false;
        const isOwn = ({ target }: JQuery.TriggeredEvent) => !isDestroyed && target.closest?.('[tavrin-keyboard-navigation]') === container;

        element.on('keydown', (event: JQuery.TriggeredEvent) => {
          if (!isOwn(event) || event.isDefaultPrevented() || !container.querySelector('[tvn-group]')) return;
          if (handleKey(event)) event.preventDefault();
        });
        element.on('focusin', (event: JQuery.TriggeredEvent) => {
          if (isOwn(event)) position$.setValue(getPositionOf(event.target.closest('[tvn-item]')));
        });
        element.on('focusout', (event: JQuery.TriggeredEvent) => {
          if (isOwn(event)) position$.setValue(null);
        });
        const endFocusing = position$.onChange((position) => {
          if (position) focusItem(getItemAt(position));
        });

        let timer: ReturnType<typeof setTimeout> | undefined;
        if (autofocus && !tavrinIsOnMobile) {
          const renderedKeys = new Set<string | null>();
          /** A form has no focus for a moment while it is sent. */
          let isUsed = false;
          const focusFirstRendered = () => {
            if (!isUsed && !hasFocusInside(container)) {
              focusItem(
                getItems().find(
                  (item) => item.getAttribute('tvn-autofocus') !== 'false' && renderedKeys.has(item.getAttribute('tvn-item-key')),
                ),
              );
            }
            renderedKeys.clear();
            if (!continuousAutofocus) element.off('tvn-item-rendered', collect);
          };
          const collect = (event: JQuery.TriggeredEvent) => {
            if (!isOwn(event)) return;
            if (renderedKeys.size === 0) isUsed = hasFocusInside(container);
            renderedKeys.add(event.target.getAttribute('tvn-item-key'));
            clearTimeout(timer);
            timer = setTimeout(focusFirstRendered, 100);
          };
          element.on('tvn-item-rendered', collect);
          element.on('focusin', () => {
            isUsed = true;
          });
        }

        onScopeEnd(scope, () => {
          isDestroyed = true;
          clearTimeout(timer);
          endFocusing();
        });
      }

      // runs before the items are linked, because they register themselves with this element
      return { restrict: 'A', link: { pre: link } };
    }),
  );
