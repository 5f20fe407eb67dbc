/*
 * Registers the directives that go into a row. The slots that concern the layout of the row report
 * to its controller when they link and again when their scope ends, and the row turns these
 * reports into CSS classes. The title needs no row, as it only sets a class on itself. The
 * attribute directive at the end passes clicks on a row to an input inside of it and makes the row
 * give up its own role.
 */
import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { ListRowController } from './tavrinUiListRow';

type Link = (scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, row: ListRowController) => void;

const slot = (name: string, require: string | undefined, link: Link) =>
  module('tavrin.ui').directive(
    name,
    inject([], () => ({ restrict: 'E', require, link })),
  );

slot('tavrinUiListRowSuperTitle', '^^tavrinUiListRow', (scope, _element, _attributes, row) => {
  row.onSuperTitleAdded();
  onScopeEnd(scope, row.onSuperTitleRemoved);
});

slot('tavrinUiListRowTitle', undefined, (_scope, element, attributes) => {
  if (isAttributeTruthy(attributes, 'containsBadges')) element.addClass('tavrin-ui-list__row__title--badge-container');
});

const tones = { information: 'information', warning: 'color-warning', error: 'color-danger', success: 'color-secondary' };

slot('tavrinUiListRowSubTitle', '^^tavrinUiListRow', (scope, element, attributes, row) => {
  for (const [name, className] of Object.entries(tones)) {
    if (isAttributeTruthy(attributes, name)) element.addClass(`tavrin-ui-list__row__sub-title--${className}`);
  }
  row.onSubTitleAdded();
  onScopeEnd(scope, row.onSubTitleRemoved);
});

slot('tavrinUiListRowLeft', '^^tavrinUiListRow', (scope, element, _attributes, row) => {
  element.addClass('tavrin-ui-list__row__left');
  row.onRowLeftAdded();
  onScopeEnd(scope, row.onRowLeftRemoved);
});

slot('tavrinUiListRowRight', '^^tavrinUiListRow', (scope, element, attributes, row) => {
  const hasAbsolutePosition = isAttributeTruthy(attributes, 'absolutePosition');
  element.addClass('tavrin-ui-list__row__right');
  element.toggleClass('tavrin-ui-list__row__right--absolute-position', hasAbsolutePosition);
  row.onRowRightAdded({ hasAbsolutePosition });
  // The flag is read once and used for both reports, so that the row counts down exactly what it
  // has counted up, even if the attribute changes in between.
  onScopeEnd(scope, () => row.onRowRightRemoved({ hasAbsolutePosition }));
});

/** For an input inside of a row. A click anywhere on the row focuses it. */
module('tavrin.ui').directive(
  'focusOnParentRowClick',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite) {
      const row = element.closest('.tavrin-ui-list__row');
      const focus = () => {
        if (document.activeElement !== element[0]) element[0].focus();
      };
      row.on('click', focus);
      onScopeEnd(scope, () => row.off('click', focus));
      // Outside of a row, `closest` gives an empty set and this lookup gives undefined, so the
      // directive then has no effect.
      const controller: ListRowController | undefined = element.inheritedData('$tavrinUiListRowController');
      controller?.giveUpRole();
    },
  })),
);
