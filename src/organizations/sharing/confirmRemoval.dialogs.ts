import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const texts = {
  list: ['SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_LIST', 'SHARE_DIALOG.CONFIRM_REMOVING_MEMBER_FROM_LIST'],
  workspace: ['SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_WORKSPACE', 'SHARE_DIALOG.CONFIRM_REMOVING_MEMBER_FROM_WORKSPACE'],
};

lazyModule('tavrin.dialogs').factory(
  'confirmMemberRemoval',
  inject(['$translate', 'TavrinConfirmService'], ($translate, TavrinConfirmService) => (resource, name) => {
    const [title, text] = texts[resource];
    return TavrinConfirmService.confirmDelete({
      title: $translate.instant(title),
      text: $translate.instant(text, { user: name }),
      okButtonText: $translate.instant('BUTTONS.REMOVE'),
    });
  }),
);
