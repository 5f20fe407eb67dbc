import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, loadResource, onScopeEnd } from '../../binding/screen';
import type { FormControl, FormPage, FormService, FormViewSettings } from '../../forms/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { CODES, type List, type ListElement } from '../../shared/records';
import { roles } from '../../shared/roles';
import type { ViewModel } from '../../workspaces/contracts';
import { type FormSource, makeFormRun } from './formRun';

const modes = {
  edit: { id: 'EDIT_FORM', translateId: 'FORMS.MODES.QUESTIONS' },
  use: { id: 'USE_FORM', translateId: 'FORMS.MODES.FORM' },
  results: { id: 'RESULTS_TABLE', translateId: 'FORMS.MODES.RESULTS' },
};
type Mode = (typeof modes)['edit'];

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
}

/** Also reads forms with a control of unknown type, since the designer must show it so that the user can delete it. */
function readPages(
  FormService: FormService,
  source: { view: ViewModel; list: List; listElements: readonly ListElement[] },
  generatedKey: string,
): FormPage[] {
  const settings = source.view.getSettings<FormViewSettings>();
  const { pages } = settings;
  if (pages?.length) {
    const complete = (control: FormControl) =>
      FormService.getControlDefinition(control.type) ? FormService.completeControl(control, source.listElements) : control;
    return pages.map((page) => ({ ...page, controls: (page.controls ?? []).map(complete) }));
  }
  // keep the key of the generated control; otherwise renaming its field would remove the control while its dialog is open
  return FormService.getPagesForView({ ...source, view: { settings } }).map((page) => ({
    ...page,
    controls: [{ ...page.controls[0], key: generatedKey }],
  }));
}

lazyModule('tavrin.viewModi.form')
  .component('tavrinFormView', {
    templateUrl: '/lazy-modules/tavrin.viewModi.form/form-view',
    controller: inject(
      [
        '$attrs',
        '$scope',
        'AuthenticationService',
        'CollectionService',
        'FormService',
        'tavgularComponentBindings',
        'tavrinLazyLoad',
        'TavrinStore',
      ],
      ($attrs, $scope, AuthenticationService, CollectionService, FormService, tavgularComponentBindings, tavrinLazyLoad, TavrinStore) => {
        const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', listElements: '*', view: '*' });
        const { id: listId, workspaceId } = given.list;
        CollectionService.setCollectionLoadingTo(false);

        const list$ = followResource($scope, TavrinStore.list({ id: listId }), given.list);
        const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
        const view$ = followChanges($scope, given.view, () => given.view);
        const generatedKey = createUuid();
        const pages$ = computed($scope, { view: view$, list: list$, listElements: listElements$ }, (source) =>
          readPages(FormService, source, generatedKey),
        );

        const modes$ = ObservableValue<Mode[]>([]);
        const mode$ = ObservableValue<Mode | null>(null);
        function offer(offered: Mode[]) {
          modes$.setValue(offered);
          if (!offered.some(({ id }) => id === mode$.getValue()?.id)) mode$.setValue(offered[0]);
        }

        async function findModes(): Promise<Mode[]> {
          const { roleId, provider, elementRestrictions, entryRestrictions } = await TavrinStore.access({ listId, workspaceId }).load();
          const { permissions } = roles[roleId];
          // all users share the questions, so neither readers nor visitors nor people who see only a part of the list may change them
          const isLimited = given.view.isPublic && Boolean(elementRestrictions || entryRestrictions);
          const canEditForm = permissions.includes('createListViews') && provider !== CODES.accessProviders.PUBLIC && !isLimited;
          const canRead = permissions.includes('getListEntries');
          // nobody can fill in questions for fields that they do not see, and for others the form is fine
          const isSeen = ({ elementId }: FormControl) => !elementId || listElements$.getValue().some(({ id }) => id === elementId);
          const canFillIn = !(elementRestrictions && canRead) || pages$.getValue().every(({ controls }) => controls.every(isSeen));
          const offered = [canEditForm ? modes.edit : [], canFillIn ? modes.use : [], canRead ? modes.results : []].flat();
          if (canRead) await tavrinLazyLoad.load('tavrin.viewModi.form.designer');
          return offered;
        }

        if (AuthenticationService.isGuest()) offer([modes.use]);
        else {
          const { value$, hasFailed$ } = loadResource($scope, TavrinStore.accesses(), findModes);
          onScopeEnd(
            $scope,
            ObservableValue.onChange([value$, hasFailed$], (found) => offer(found ?? [modes.use])),
          );
        }

        expose($scope, {
          list$,
          listElements$,
          view$,
          pages$,
          modes$,
          mode$,
          canUpdateListViews$: computed($scope, [modes$], (offered) => offered.includes(modes.edit)),
        });
      },
    ),
  })

  /** Shows the form inside the view, in the state in which it was when the mode was opened. */
  .component('tavrinFormViewFilling', {
    controller: inject(
      ['$attrs', '$element', '$injector', '$scope', 'AuthenticationService', 'tavgularComponentBindings'],
      ($attrs, $element, $injector, $scope, AuthenticationService, tavgularComponentBindings) => {
        const { source$ } = tavgularComponentBindings<{ source$: ReadOnlyObservableValue<FormSource> }>($scope, $attrs, { source$: '$' });
        void makeFormRun($injector, $scope, {
          getSource: source$.getValue,
          formOptions: { cancelable: false, waitForServerResponse: AuthenticationService.isGuest() },
          getDialogOptions: () => ({ mode: 'inline', inlineContainer: $element }),
        }).start();
      },
    ),
  });
