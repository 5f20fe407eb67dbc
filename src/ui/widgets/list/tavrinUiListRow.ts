/*
 * Builds a row from its transcluded slots and keeps its classes and role in line with what it
 * contains. The template function picks the tag, the classes and the keyboard attributes from the
 * attributes of the element. The controller exists before the slots are linked, because they
 * report to it and it counts them. The link function then puts the slots in place and tells the
 * section when the row comes, goes or changes its index. Focus and keys are not handled per row,
 * but by shared listeners on the body.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';
import { followRowRole } from './rowRole';
import type { SectionController } from './tavrinUiListSection';

type Child = 'superTitle' | 'subTitle' | 'left' | 'right' | 'rightWithAbsolutePosition';

export interface ListRowController {
  onSuperTitleAdded(): void;
  onSuperTitleRemoved(): void;
  onSubTitleAdded(): void;
  onSubTitleRemoved(): void;
  onRowLeftAdded(): void;
  onRowLeftRemoved(): void;
  onRowRightAdded(right: { hasAbsolutePosition: boolean }): void;
  onRowRightRemoved(right: { hasAbsolutePosition: boolean }): void;
  /** Called by a switch or checkbox that only displays a state, so that the row becomes the control. */
  takeState(role: 'switch' | 'checkbox', state$: ReadOnlyObservableValue<unknown>, scope: angular.IScope, input?: HTMLElement): void;
  /** Called if an input inside of the row is the control, so that the row only passes clicks to it. */
  giveUpRole(): void;
}

/** CSS class modifiers of a row. Any one of the listed attributes adds the class. */
const roles: [attributes: string[], className: string][] = [
  [['action', 'primaryAction', 'destructiveAction', 'selectable'], 'selectable'],
  [['information'], 'information'],
  [['action'], 'color-primary'],
  [['primaryAction'], 'primary-action'],
  [['warning'], 'color-warning'],
  [['destructiveAction', 'error'], 'color-danger'],
  [['success'], 'color-secondary'],
  [['alignTop'], 'align-top'],
  [['alignCenter'], 'align-center'],
];

const classOfChild: Record<Child, string> = {
  superTitle: 'has-super-title',
  subTitle: 'has-sub-title',
  left: 'has-left',
  right: 'has-right',
  rightWithAbsolutePosition: 'has-absolute-positioned-content',
};

/**
 * The empty string in `classes` yields the base class. For example, a row with `action` and no
 * link gets `tavrin-ui-list__row`, `tavrin-ui-list__row--selectable` and
 * `tavrin-ui-list__row--color-primary`, because both the first and the third entry of `roles` list
 * that attribute.
 */
function rowTemplate(_element: JQLite, attributes: angular.IAttributes) {
  const anySet = (names: string[]) => names.some((name) => isAttributeTruthy(attributes, name));
  const isLink = ['uiSref', 'uiState', 'href', 'tavrinHref'].some((name) => attributes[name] !== undefined);
  const tag = attributes.tag || (isLink ? 'a' : 'div');
  const classes = ['', ...roles.filter(([names]) => anySet(names)).map(([, className]) => `--${className}`)];
  const extra = ['tapped-class-timeout="100"'];
  if (anySet(['action', 'destructiveAction', 'selectable'])) extra.push('tavrin-ui-mobile-tapped-class');
  // Make clickable rows usable with the keyboard. Links, buttons and labels already are.
  if (tag === 'div' && anySet(roles[0][0]) && attributes.tvnDelegateFocus === undefined) {
    // A role or tabindex that is written on the element is kept. The controller follows the role
    // only if it is `button`, so a row with another role of its own keeps it unchanged.
    if (attributes.role === undefined) extra.push('role="button"');
    if (attributes.tabindex === undefined) extra.push('tabindex="0"');
    if (attributes.disabled !== undefined) extra.push('aria-disabled="true"');
  }
  return `<${tag} class="${classes.map((name) => `tavrin-ui-list__row${name}`).join(' ')}" ${extra.join(' ')}></${tag}>`;
}

const block = (className: string) => jQuery(document.createElement('div')).addClass(`tavrin-ui-list__row__${className}`);

/** Handles focus and keys of all rows with listeners on the body. */
function followRows(body: JQLite) {
  const focused = 'tavrin-ui-list__row--focused';
  body.on('focusin', '.tavrin-ui-list__row', (event) => event.currentTarget.classList.add(focused));
  body.on('focusout', '.tavrin-ui-list__row', (event) => event.currentTarget.classList.remove(focused));
  // runs after all other handlers, which call `preventDefault` if they have used the key
  body.on('keydown', '.tavrin-ui-list__row, .tavrin-ui-list__section__header', (event) => {
    const { key } = event;
    const target = event.currentTarget as HTMLElement;
    // Only keys that are pressed while the row itself has the focus count. An input or button
    // inside of the row is another target and keeps its own use of Enter and Space. Links are left
    // to the browser.
    const isControl = target === event.target && target.hasAttribute('role') && !(target instanceof HTMLAnchorElement);
    if (!isControl || event.isDefaultPrevented() || event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return;
    if (key !== 'Enter' && key !== ' ') return;
    // Without this, Space would also scroll the page.
    event.preventDefault();
    target.click();
  });
}

module('tavrin.ui').directive(
  'tavrinUiListRow',
  inject(['ObservableValueFromTavgularExpression'], (ObservableValueFromTavgularExpression) => {
    // AngularJS runs this factory once per injector, so the listeners are added once and not for
    // every row.
    followRows(jQuery(document.body));

    return {
      restrict: 'E',
      replace: true,
      scope: true,
      transclude: {
        left: '?tavrinUiListRowLeft',
        superTitle: '?tavrinUiListRowSuperTitle',
        title: '?tavrinUiListRowTitle',
        columns: '?tavrinUiListRowColumn',
        subTitle: '?tavrinUiListRowSubTitle',
        right: '?tavrinUiListRowRight',
      },
      require: '^^tavrinUiListSection',
      template: rowTemplate,
      controllerAs: 'listRowController',
      controller: inject(['$scope', '$element'], function (this: angular.IController, $scope, $element) {
        // Numbers instead of flags, since a slot can hold several elements, or a new one can be
        // linked before the old one is gone. With two subtitles the count is 2, and after one is
        // removed it is 1, so the class stays until it reaches 0.
        const counts: Record<Child, number> = { superTitle: 0, subTitle: 0, left: 0, right: 0, rightWithAbsolutePosition: 0 };
        let hasEnded = false;
        onScopeEnd($scope, () => {
          hasEnded = true;
        });
        const count = (child: Child, difference: 1 | -1) => {
          // Slots also report their removal when the whole row goes away. Classes of a row that
          // has ended are no longer changed.
          if (hasEnded) return;
          counts[child] += difference;
          $element.toggleClass(`tavrin-ui-list__row--${classOfChild[child]}`, counts[child] > 0);
        };
        // An absolutely positioned slot is counted under both `right` and
        // `rightWithAbsolutePosition`. The added and removed reports must carry the same flag, or
        // the second count would not return to 0.
        const countRight =
          (difference: 1 | -1) =>
          ({ hasAbsolutePosition }: { hasAbsolutePosition: boolean }) => {
            count('right', difference);
            if (hasAbsolutePosition) count('rightWithAbsolutePosition', difference);
          };

        // The template has already put its role on the element at this point. Without the role
        // `button`, as on a plain row, this is undefined, and `takeState` and `giveUpRole` do
        // nothing.
        const rowRole = $element.attr('role') === 'button' ? followRowRole($element[0]) : undefined;

        Object.assign(this, {
          onSuperTitleAdded: () => count('superTitle', 1),
          onSuperTitleRemoved: () => count('superTitle', -1),
          onSubTitleAdded: () => count('subTitle', 1),
          onSubTitleRemoved: () => count('subTitle', -1),
          onRowLeftAdded: () => count('left', 1),
          onRowLeftRemoved: () => count('left', -1),
          onRowRightAdded: countRight(1),
          onRowRightRemoved: countRight(-1),
          takeState(role, state$, scope, input) {
            if (!rowRole) return;
            // The value can be of any type, so undefined, null and 0 count as not checked.
            const unsubscribe = state$.stream((state) => rowRole.setState({ role, input, isChecked: Boolean(state) }));
            onScopeEnd(scope, () => {
              // Unsubscribes first, so that no late value sets the state again. Without a state
              // the row goes back to being a button, or a group if it holds other controls.
              unsubscribe();
              rowRole.setState(undefined);
            });
          },
          giveUpRole() {
            if (!rowRole) return;
            // `stop` makes the shared observer skip this row. Otherwise the next change inside of
            // it would set the role again.
            rowRole.stop();
            $element.removeAttr('role tabindex aria-labelledby');
          },
        } satisfies ListRowController);
      }),

      link(
        scope: angular.IScope & { index$?: ReadOnlyObservableValue<number>; $index?: number },
        element: JQLite,
        attributes: angular.IAttributes,
        section: SectionController,
        transclude?: angular.ITranscludeFunction,
      ) {
        section.onRowAdded();
        onScopeEnd(scope, section.onRowRemoved);

        // The content is appended in the callback, which runs before the content is linked. Slots
        // search upwards for the row controller and would not find it if they were attached later.
        // An undefined slot stands for the content that belongs to no named slot.
        const put = (slot: string | undefined, target: JQLite) => transclude!((content) => target.append(content!), undefined, slot);
        const has = (slot: string) => transclude!.isSlotFilled(slot);

        if (has('left')) put('left', element);
        const main = block('main');
        // The order of these calls is the order on screen: left, then the center block with main
        // and right, then the remaining content. Inside of main, the order comes from `blocks`,
        // whatever the order in the markup.
        const center = block('center-and-right').append(main).appendTo(element);
        const blocks = { superTitle: 'super-title', title: 'title', columns: 'main__columns', subTitle: 'sub-title' };
        for (const [slot, className] of Object.entries(blocks)) if (has(slot)) put(slot, block(className).appendTo(main));
        if (has('right')) put('right', center);
        put(undefined, element);
        if (!has('title') && !has('columns')) console.error('tavrinUiListRow: Either title or columns should be provided');

        if (attributes.tavDisabled) {
          // With null, jQuery removes the attribute.
          const unsubscribe = ObservableValueFromTavgularExpression({ scope, expression: attributes.tavDisabled }).stream((isDisabled) =>
            element.attr('aria-disabled', isDisabled ? 'true' : null),
          );
          onScopeEnd(scope, unsubscribe);
        }

        // A row that only moves is neither added nor removed, so its new index is what makes the
        // section update. If the scope has no `index$` but an `$index`, a watcher does the same.
        if (scope.index$) {
          onScopeEnd(scope, scope.index$.onChange(section.onRowIndicesChanged));
        } else if (scope.$index !== undefined) {
          scope.$watch('$index', section.onRowIndicesChanged);
          if (import.meta.env.DEV) console.warn('tavrinUiListRow: tav-repeat needs no watcher for its rows, ng-repeat does.');
        }
      },
    };
  }),
);
