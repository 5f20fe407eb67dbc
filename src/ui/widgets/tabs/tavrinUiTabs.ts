/*
 * Keeps the selected tab in selectedTab$ and moves a highlight under it. select writes the new tab
 * and then tells the caller, and selectedKey$ is computed from what was written. The attribute
 * directive puts the key of a tab into the DOM as tab-key, and the glider compares that text with
 * its own selectedTabKey$ to find the element to lie under. The glider also sets the selected
 * class, the ARIA state and the tabindex, so these change together with its position.
 */
import type { ObservableValue } from '../../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  tabs$: ObservableValue<readonly unknown[]>;
  selectedTab$: ObservableValue<unknown>;
  onTabSelected: (locals: { tab: unknown }) => unknown;
  getKeyForTab?: (locals: { tab: unknown }) => unknown;
  getTitleForTab?: (locals: { tab: unknown }) => unknown;
  isTabDisabled?: (locals: { tab: unknown }) => unknown;
}

/** Tabs of which one is selected. They can be any values, and the caller provides their names and keys. */
module('tavrin.ui').component('tavrinUiTabs', {
  templateUrl: '/templates/tavrinUi/tavrin-ui-tabs',
  controller: inject(
    ['$scope', '$element', '$attrs', 'tavgularComponentBindings'],
    ($scope, $element, $attrs, tavgularComponentBindings) => {
      const { tabs$, selectedTab$, onTabSelected, ...of } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        tabs$: '$',
        selectedTab$: '=',
        onTabSelected: '&',
        getKeyForTab: '?&',
        getTitleForTab: '?&',
        isTabDisabled: '?&',
      });
      // Without getKeyForTab the tab is its own key, which suits tabs that are strings or numbers.
      const getKey = (tab: unknown) => (of.getKeyForTab ? of.getKeyForTab({ tab }) : tab);
      const isDisabled = (tab: unknown) => Boolean(of.isTabDisabled?.({ tab }));

      function select(tab: unknown) {
        // Keys are compared rather than tabs, so a newly loaded object with the key of the
        // selected tab does not count as another selection.
        if (isDisabled(tab) || getKey(tab) === getKey(selectedTab$.getValue())) return;
        // The value is set before the callback runs, so a caller that reads selectedTab$ there
        // finds the new tab.
        selectedTab$.setValue(tab);
        onTabSelected({ tab });
      }

      expose($scope, {
        tabs$,
        selectedTab$,
        selectedKey$: computed($scope, [selectedTab$], getKey),
        getKey,
        getTitle: (tab: unknown) => (of.getTitleForTab ? of.getTitleForTab({ tab }) : tab),
        isDisabled,
        select,
      });

      // arrow keys move between the tabs, and Tab leaves them
      $element.on('keydown', '[role=tab]', (event) => {
        // Other keys give undefined and keep their usual effect.
        const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key as string];
        if (!step || event.isDefaultPrevented()) return;
        const tabs = $element.find('[role=tab]:not([disabled])');
        // Both ends wrap around. With three enabled tabs, right from index 2 gives 3 % 3 = 0, and
        // left from index 0 gives -1, which jQuery's get counts from the end.
        const next = tabs.get((tabs.index(event.currentTarget) + step) % tabs.length);
        event.preventDefault();
        next?.focus();
        next?.click();
      });
    },
  ),
});

module('tavrin.ui').directive(
  'tavrinUiTab',
  inject(['ObservableValueFromTavgularExpression'], (ObservableValueFromTavgularExpression) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const key$ = ObservableValueFromTavgularExpression({ scope, expression: attributes.tavrinUiTab });
      onScopeEnd(
        scope,
        key$.stream((key) => element.attr('tab-key', String(key))),
      );
    },
  })),
);

/** The background of the selected tab, which moves when the selection changes. */
module('tavrin.ui').component('tavrinUiTabsGlider', {
  controller: inject(
    ['$scope', '$element', '$attrs', 'tavgularComponentBindings'],
    ($scope, $element, $attrs, tavgularComponentBindings) => {
      const { selectedTabKey$ } = tavgularComponentBindings<{ selectedTabKey$: ObservableValue<unknown> }>($scope, $attrs, {
        selectedTabKey$: '$',
      });
      const bar = $element.parent();
      $element.addClass('tavrin-ui-tabs__glider').css('visibility', 'hidden');

      function place() {
        const tabs = bar.find('.tavrin-ui-tab').toArray();
        // An attribute holds text, so the key is turned into a string as well: the number 7 finds
        // the tab with tab-key "7".
        const selected = tabs.find((tab) => tab.getAttribute('tab-key') === String(selectedTabKey$.getValue()));
        for (const tab of tabs) {
          // a font that is loaded later changes the size of the tabs, but not that of the bar
          size.observe(tab);
          tab.classList.toggle('tavrin-ui-tab--selected', tab === selected);
          if (tab.getAttribute('role') !== 'tab') {
            // these lead to pages of their own
            if (tab === selected) tab.setAttribute('aria-current', 'page');
            else tab.removeAttribute('aria-current');
            continue;
          }
          tab.setAttribute('aria-selected', String(tab === selected));
          // Only one tab can be reached with the Tab key: the selected one, or the first if none
          // is selected. Without that fallback the keyboard could not enter the bar.
          tab.tabIndex = tab === selected || (!selected && tab === tabs[0]) ? 0 : -1;
        }
        $element.css(
          selected
            ? {
                visibility: '',
                width: `${selected.offsetWidth}px`,
                height: `${selected.offsetHeight}px`,
                transform: `translate(${selected.offsetLeft}px, ${selected.offsetTop}px)`,
              }
            : { visibility: 'hidden' },
        );
      }

      // place uses this observer, so it must not be called before this line has run.
      const size = new ResizeObserver(place);
      size.observe(bar[0]);
      const content = new MutationObserver(place);
      // Attributes are not observed. place writes classes and attributes on the tabs and would
      // otherwise set itself off again.
      content.observe(bar[0], { childList: true, characterData: true, subtree: true });
      // The later run also catches tab-key values that were written after the first one, which the
      // mutation observer does not report.
      const timers = [setTimeout(place), setTimeout(place, 200)];
      const unsubscribe = selectedTabKey$.onChange(place);
      onScopeEnd($scope, () => {
        content.disconnect();
        size.disconnect();
        timers.forEach(clearTimeout);
        unsubscribe();
      });
    },
  ),
});
