/*
 * Provides the dialogs for connecting a list or a workspace with this edition. For lists, an
 * edition can register its own dialog, as the general edition does, and the notice is the
 * fallback. For workspaces, the notice is the only answer. As it rejects, callers cannot mistake
 * it for a connection.
 */
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Explains that this edition cannot connect lists or workspaces of other editions. Closing the dialog always rejects. */
const makeNotice = ($injector: Injector) =>
  $injector.get('TavrinUiDialogService').createDialog({
    isForm: false,
    template: `<tavrin-ui-dialog-content class="tavrin-ui-list-container--gaps-around-rows">
      <tavrin-ui-list><tavrin-ui-list-section>
        <tavrin-ui-list-row information>
          <tavrin-ui-list-row-title translate="VELMORA.CONNECTING_THIS_RESOURCE_IS_NOT_SUPPORTED"></tavrin-ui-list-row-title>
        </tavrin-ui-list-row>
      </tavrin-ui-list-section></tavrin-ui-list>
    </tavrin-ui-dialog-content>`,
    controller: inject(['$dialog'], ($dialog) => $dialog.setCloseHandler(({ reject }) => reject())),
  });

lazyModule('tavrin.dialogs')
  .factory(
    'IntegrateListIntoAppDialog',
    inject(['$injector', 'appConfig'], ($injector, appConfig) => (parameters) => {
      // The parameters are used twice: for the lookup, which may depend on them, and for making
      // the dialog that was found.
      const makeDialogOfEdition = appConfig.getInContext('IntegrateListIntoAppDialog', parameters);
      return makeDialogOfEdition ? makeDialogOfEdition(parameters) : makeNotice($injector);
    }),
  )
  .factory(
    'IntegrateWorkspaceIntoAppDialog',
    inject(['$injector'], ($injector) => () => makeNotice($injector)),
  );
