/*
 * Creates a small dialog that only displays the translated password requirements. It has no
 * controller and no close handler of its own: the inline template holds a single list row, whose
 * text comes from the `translate` attribute.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'ChoosePasswordHelpDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('PROFILE.SETTINGS.PASSWORD.TITLE'),
        template: `<tavrin-ui-dialog-content class="tavrin-ui-list-container--gaps-around-rows">
          <tavrin-ui-list><tavrin-ui-list-section><tavrin-ui-list-row>
            <tavrin-ui-list-row-title translate="PASSWORD_REQUIREMENTS"></tavrin-ui-list-row-title>
          </tavrin-ui-list-row></tavrin-ui-list-section></tavrin-ui-list>
        </tavrin-ui-dialog-content>`,
      }),
  ),
);
