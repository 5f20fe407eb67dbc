import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { SheetAction, TavrinUiActionSheet } from '../contracts';
import { contentInPage } from './contentInPage';
import type { DialogToggleController } from './dialogToggle';

const windowClassNames = ['tavrin-ui-action-sheet-window'];
const maxWidth = 350;

const cancelRow = `<tavrin-ui-dialog-footer>
  <tavrin-ui-list><tavrin-ui-list-section><tavrin-ui-list-row action class="tavrin-ui-action-sheet__cancel">
    <tavrin-ui-list-row-title><b class="tavrin-bold-text" translate="BUTTONS.CANCEL"></b></tavrin-ui-list-row-title>
  </tavrin-ui-list-row></tavrin-ui-list-section></tavrin-ui-list>
</tavrin-ui-dialog-footer>`;

/** Opens a menu whose actions are defined in code. */
module('tavrin.ui').factory(
  'TavrinUiActionSheet',
  inject(
    ['TavrinUiDialogService', 'tavrinIsOnMobilePhone'],
    (TavrinUiDialogService, tavrinIsOnMobilePhone): TavrinUiActionSheet =>
      (actions) =>
        TavrinUiDialogService.createDialog({
          mode: 'dropdown',
          showHeader: false,
          windowClassNames,
          maxWidthInDropdownMode: maxWidth,
          templateUrl: '/templates/tavrinUi/tavrin-ui-action-sheet',
          controller: inject(['$scope', '$dialog'], ($scope, $dialog) => {
            expose($scope, {
              actions$: ObservableValue(actions),
              run(action: SheetAction, event: Event) {
                action.onClick(event);
                $dialog.cancel();
              },
              hasCancelRow: tavrinIsOnMobilePhone,
              cancel: () => $dialog.cancel(),
            });
          }),
        }),
  ),
);

/** Defines a menu inside of a toggle, with its rows in the template. */
module('tavrin.ui').directive(
  'tavrinUiActionSheet',
  inject(['$compile', 'TavrinUiDialogService', 'tavrinIsOnMobilePhone'], ($compile, TavrinUiDialogService, tavrinIsOnMobilePhone) => ({
    restrict: 'E',
    require: '^^tavrinUiDialogToggle',
    compile(template) {
      const rows = template.html();
      template.empty();
      const markup = `<tavrin-ui-dialog-content>
        <tavrin-ui-list><tavrin-ui-list-section>${rows}</tavrin-ui-list-section></tavrin-ui-list>
      </tavrin-ui-dialog-content>${tavrinIsOnMobilePhone ? cancelRow : ''}`;

      return (scope, _element, _attributes, controller) => {
        const toggle = controller as DialogToggleController;
        toggle.setCustomDialogGetter(() =>
          TavrinUiDialogService.createDialog({
            mode: 'dropdown',
            showHeader: false,
            windowClassNames,
            maxWidthInDropdownMode: tavrinIsOnMobilePhone ? null : maxWidth,
            ...contentInPage(scope, (pageScope, place) => {
              place.append(jQuery(`<div>${markup}</div>`).contents() as JQLite);
              $compile(place.contents() as JQLite)(pageScope);
              // this handler runs after those of the row
              place.on('click', '.tavrin-ui-list__row', ({ currentTarget }) => {
                if (!currentTarget.hasAttribute('tavrin-ui-action-sheet-keep-open-on-click')) toggle.cancel();
              });
            }),
          }),
        );
      };
    },
  })),
);
