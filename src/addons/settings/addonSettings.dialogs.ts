import { startAttempt } from '../../binding/failureToast';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogContainerController, DialogPage } from '../../ui/contracts';
import type { Addon, ListAddon, UserAddon } from '../contracts';

/** Milliseconds to wait for a save that the closing page starts. */
const DISABLE_DELAY = 500;

type Named = Pick<Addon, 'id' | 'key' | 'name'>;

/** Shared by the settings pages of all add-ons. */
export interface AddonSettingsLogic {
  /** Resolves with true only if the user clicks the remove button. */
  confirmRemoval(addon: Named): PromiseLike<boolean>;
  /** Asks for confirmation, leaves the page and disables the add-on. Without a list, this is the user's add-on. */
  remove(
    page: { $scope: angular.IScope; $dialog: DialogPage; onConfirmed?: () => void } & (
      | { addon: ListAddon; list: List }
      | { addon: UserAddon; list?: undefined }
    ),
  ): Promise<void>;
  /** Replaces the add-on's value in the current settings of the list. */
  saveListSettings(list: List, addon: Named, value: object): Promise<unknown>;
  /**
   * Starts an attempt to change the settings. Returns the function that tells the user why it has failed, with the server's description of
   * the failure if there is one.
   */
  startAttempt(textId: TextId): (error?: unknown) => void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    AddonSettingsLogic: AddonSettingsLogic;
  }
}

lazyModule('tavrin.dialogs').factory(
  'AddonSettingsLogic',
  inject(
    ['$injector', '$timeout', '$translate', 'AuthenticationService', 'TavrinAddonService', 'TavrinConfirmService', 'TavrinStore'],
    ($injector, $timeout, $translate, AuthenticationService, TavrinAddonService, TavrinConfirmService, TavrinStore): AddonSettingsLogic => {
      const loadList = ({ id }: List) => TavrinStore.list({ id }).load();

      const confirmRemoval = ({ name }: Named) =>
        TavrinConfirmService.confirmDelete({
          title: $translate.instant('LIST_ADD_ONS.REMOVE_CONFIRMATION.TITLE', { name: $translate.instant(name) }),
          text: $translate.instant('LIST_ADD_ONS.REMOVE_CONFIRMATION.TEXT'),
          okButtonText: $translate.instant('BUTTONS.REMOVE'),
        }).catch(() => false);

      /** Finds the row that opens the overview in the menu beside the page. */
      function findMenuRow($scope: angular.IScope) {
        const menu = ($scope.$eval('dialogContainerController') as DialogContainerController).masterDialog$.getValue();
        return menu && document.querySelector<HTMLElement>(`[dialog-id="${menu.id}"] .tavrin-addons-menu-row`);
      }

      return {
        confirmRemoval,
        startAttempt: (textId) => startAttempt($injector, { textId }),
        saveListSettings: async (list, { key }, value) =>
          TavrinStore.dispatch(TavrinStore.list({ id: list.id }).update({ settings: { [key]: value } })),
        async remove({ $scope, $dialog, addon, list, onConfirmed }) {
          if (!(await confirmRemoval(addon))) return;
          const tellFailure = startAttempt($injector, { textId: 'ADD_ONS.ERRORS.DISABLE_FAILED' });
          onConfirmed?.();
          // the overview may load slowly, and the page saves when it is replaced, so the delay starts when the page is destroyed
          const hasLeft = new Promise<void>((resolve) => onScopeEnd($scope, resolve));
          const menuRow = findMenuRow($scope);
          if (menuRow) menuRow.click();
          else $dialog.cancel();

          try {
            await hasLeft;
            await $timeout(DISABLE_DELAY);
            if (list) await TavrinAddonService.disableListAddon(await loadList(list), addon);
            else await TavrinAddonService.disableUserAddon(AuthenticationService.currentUser, addon);
          } catch {
            tellFailure();
          }
        },
      };
    },
  ),
);

/** Shows the icon, the name and the submit button of a page that has `addon` and `savingInProgress$` on its scope. */
lazyModule('tavrin.dialogs').directive(
  'tavrinAddonSettingsHeader',
  inject([], () => ({
    restrict: 'E',
    template: (
      _element: JQLite,
      { submitTitle = 'BUTTONS.SAVE', submitDisabled = 'false' }: angular.IAttributes,
    ) => `<tavrin-ui-dialog-header>
      <tavrin-ui-dialog-title>
        <span><i ng-class="::addon.iconClassNames"></i> <span ng-bind="::addon.name | translate"></span></span>
      </tavrin-ui-dialog-title>
      <tavrin-ui-dialog-submit-button>
        <button type="button" class="tavrin-button-primary tavrin-button-small" tav-disabled="${submitDisabled}"
          ng-click="$dialog.submit($dialog.reasonsToClose.submitButtonClicked)">
          <i class="tvi tvi-spinner fa-spin" tav-if="savingInProgress$"></i>
          <span tav-if="!savingInProgress$" ng-bind="::(addon.enabled ? '${submitTitle}' : 'BUTTONS.ENABLE') | translate"></span>
        </button>
      </tavrin-ui-dialog-submit-button>
    </tavrin-ui-dialog-header>`,
  })),
);
