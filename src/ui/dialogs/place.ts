import { throttle } from 'lodash-es';
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import { focusWithoutScrolling, getFocused } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { DialogConfig, DialogMode, DockSettings } from '../contracts';

interface Container {
  $injector: Injector;
  scope: angular.IScope;
  created: DialogConfig;
  mode$: ObservableValue<DialogMode | undefined>;
}

const placeOfDropdown = { left: '', right: '', top: '', bottom: '', maxHeight: '', maxWidth: '' };

/** Moves the container's element to its position: the page's body, a dock area, or permanently an element of the page. */
export function followPlace({
  $injector,
  scope,
  element,
  created,
  dockSettings$,
  mode$,
}: Container & { element: JQLite; dockSettings$: ReadOnlyObservableValue<DockSettings> }) {
  if (created.mode === 'inline' && created.inlineContainer) {
    element.appendTo(created.inlineContainer as Element);
    mode$.setValue('inline');
    return;
  }
  /** Moving an element removes the focus, so restore it. */
  function keepingFocus(move: () => void) {
    const focused = getFocused();
    move();
    if (focused && element[0].contains(focused)) focusWithoutScrolling(focused);
  }

  let last: DockSettings | undefined;
  const unsubscribe = dockSettings$.stream((settings) => {
    const hasOtherMode = settings.dockMode !== last?.dockMode;
    const hasMoved = hasOtherMode || settings.sortOrder !== last?.sortOrder;
    last = settings;
    if (settings.dockMode === 'none') {
      if (!hasOtherMode) return;
      keepingFocus(() => {
        // CSS can only position the toasts relative to a part of the dialog if they come after it
        const toasts = document.body.querySelector(':scope > .tavrin-ui-toasts-container');
        if (toasts) toasts.before(element[0]);
        else element.appendTo(document.body);
      });
      mode$.setValue(created.mode);
    } else if (hasMoved) {
      const anchor = $injector.get('TavrinUiDialogService').getAnchorForDockedDialog(settings);
      if (anchor.length > 0) keepingFocus(() => anchor.after(element));
      mode$.setValue('inline');
      if (hasOtherMode) $injector.get('TavrinGlobalEventService').triggerResize();
    }
  });
  onScopeEnd(scope, unsubscribe);
}

/** Keeps a dropdown next to its toggle. */
export function followToggleElement({
  $injector,
  scope,
  box,
  created,
  toggleElement,
  mode$,
}: Container & { box: JQLite; toggleElement: JQLite }) {
  const reposition = () => {
    // the toggle may have been removed with its menu, and the dropdown then stays in place
    if (mode$.getValue() !== 'dropdown' || !toggleElement[0].isConnected) return;
    $injector.get('tavrinUiDialogDropdownPositioning')({
      toggleElement,
      dropdownElement: box,
      maxHeightInDropdownMode: created.maxHeightInDropdownMode!,
      maxWidthInDropdownMode: created.maxWidthInDropdownMode!,
      preferredDropdownPositionX: created.preferredDropdownPositionX,
      preferredDropdownPositionY: created.preferredDropdownPositionY,
      coverUpToggleElement: created.coverUpToggleElement!,
      showDropdownArrow: created.showDropdownArrow!,
    });
  };
  const onResize = throttle(reposition, 100);
  const ends = [
    mode$.stream((mode, lastMode) => {
      if (mode === 'dropdown') requestAnimationFrame(reposition);
      else if (lastMode === 'dropdown') scope.$applyAsync(() => box.css(placeOfDropdown));
    }),
    $injector.get('$rootScope').$on('tavrin-resize', onResize),
    onResize.cancel,
  ];
  onScopeEnd(scope, () => {
    for (const end of ends) end();
  });
}
