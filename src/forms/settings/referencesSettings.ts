/*
 * Supplies the settings of a form control that refers to entries of another list, and lets the
 * user change the public role of that list. The target list, its filters, form views and elements
 * are derived from the control and the shared cache of lists, so they follow a newly chosen
 * target. Switches and chosen uuids live in local observables that are written to the control as
 * one group, while the target list and the hidden elements are passed to update functions
 * directly. The public role is stored with the target list and not in the control.
 */
import { xor } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { CODES, type List, type ListElement, type RoleId } from '../../shared/records';
import { roles } from '../../shared/roles';
import { settingsController } from './connectSettings';

/**
 * A role counts only while the list is public. A list with publicAccess but without isPublic
 * yields undefined, and so does a list that was not found.
 */
const publicRoleOf = (list: List | undefined) => (list?.isPublic && list.publicAccess ? roles[list.publicAccess.roleId] : undefined);

/**
 * Does nothing if the role is already in force, changes the role of existing public access, and
 * otherwise publishes the list with that role.
 */
async function setPublicRole($injector: Injector, list: List, roleId: RoleId) {
  const TavrinStore = $injector.get('TavrinStore');
  const translate = $injector.get('$translate').instant;
  if (publicRoleOf(list)?.id === roleId) return;

  if (list.publicAccess) {
    // The update needs the uuid of the access record, so the accesses are loaded and the one of
    // the public provider is picked. If there is none, nothing is dispatched.
    const accesses = TavrinStore.listAccesses({ listId: list.id });
    const access = (await accesses.load()).find(({ provider }) => provider === CODES.accessProviders.PUBLIC);
    if (access) await TavrinStore.dispatch(accesses.update({ uuid: access.uuid, roleId }));
    return;
  }
  // For a list without public access, choosing a role means publishing it, so the user has to
  // confirm first. A refusal leaves the list unchanged.
  const isConfirmed = await $injector.get('TavrinConfirmService').confirmAsBoolean({
    title: translate('LIST_ADD_ONS.PUBLISH.NAME'),
    text: translate('LIST_ADD_ONS.PUBLISH.PUBLISH_CONFIRM_MESSAGE'),
    okButtonText: translate('BUTTONS.PUBLISH'),
  });
  if (isConfirmed) await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).publish({ roleId }));
}

lazyModule('tavrin.forms.settings').component('tavrinFormViewReferencesInputControlSettings', {
  templateUrl: '/lazy-modules/tavrin.forms.settings/references-input',
  controller: settingsController(
    ({ scope, control, control$, update, updateElementData, writeTogether, translate, SelectDialog }, $injector) => {
      const TavrinStore = $injector.get('TavrinStore');
      const { allListsById$, allWorkspacesById$ } = $injector.get('WorkspacesAndListsLiveCache');
      // The fallback -1 relies on no list having that id, so a control without an element yields
      // undefined. The target list below is looked up in the same way.
      const formList$ = computed(scope, [allListsById$], (lists): List | undefined => lists[control.element?.listId ?? -1]);
      const targetListId$ = computed(scope, [control$], ({ element }) => element?.elementData.childList?.id);
      const targetList$ = computed(scope, [allListsById$, targetListId$], (lists, id): List | undefined => lists[id ?? -1]);

      // Without a target list this gives an empty array and sends no request. The array is also
      // the initial value, so the code below can search and filter before loading has finished.
      const loadForTarget = <Item>(load: (listId: number) => PromiseLike<Item[]>) =>
        scope.AsyncComputedObservableValue([targetListId$], (listId) => (listId ? load(listId) : []), [] as Item[]);
      const filters$ = loadForTarget((listId) => TavrinStore.listFilters({ listId }).load());
      const formViews$ = loadForTarget(async (listId) =>
        (await TavrinStore.listViews({ listId }).load()).filter(({ type }) => type === CODES.viewTypes.FORM),
      );
      // Static elements are dropped here, so they are also missing from shownCount$.
      const elements$ = loadForTarget(async (listId) =>
        (await TavrinStore.elements({ listId }).load()).filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory].isStatic),
      );

      const multiple$ = ObservableValue(Boolean(control.multiple));
      const allowSearch$ = ObservableValue(Boolean(control.allowSearch));
      // A stored form view implies that entries may be created, so the switch starts on even if
      // allowCreation itself is not set.
      const allowCreation$ = ObservableValue(Boolean(control.formViewUUID || control.allowCreation));
      const filterUuid$ = ObservableValue(control.filterUUID ?? null);
      const formViewUuid$ = ObservableValue(control.formViewUUID ?? null);
      // The keys are the property names of the control, which is why the values can be passed on
      // unchanged.
      writeTogether(
        {
          multiple: multiple$,
          allowSearch: allowSearch$,
          allowCreation: allowCreation$,
          filterUUID: filterUuid$,
          formViewUUID: formViewUuid$,
        },
        (values) => values,
      );
      // Switching creation on picks the first loaded form view, and switching it off clears the
      // choice. With the views A and B, on stores the uuid of A and off stores null. If no form
      // view is loaded, both store null.
      onScopeEnd(
        scope,
        allowSearch$.onChange((allowSearch) => updateElementData({ allowSearch })),
        allowCreation$.onChange((isAllowed) => formViewUuid$.setValue((isAllowed && formViews$.getValue()[0]?.uuid) || null)),
      );

      // Undefined while the filters are loading or if the chosen uuid is not among them. The uuid
      // itself is kept in both cases.
      const filter$ = computed(scope, [filters$, filterUuid$], (filters, chosen) => filters.find(({ uuid }) => uuid === chosen));
      const formView$ = computed(scope, [formViews$, formViewUuid$], (views, chosen) => views.find(({ uuid }) => uuid === chosen));
      const hiddenUuids$ = computed(scope, [control$], ({ hiddenListElementUuids }) => hiddenListElementUuids);

      expose(scope, {
        targetList$,
        multiple$,
        allowSearch$,
        allowCreation$,
        filters$,
        filter$,
        filterUuid$,
        formViews$,
        formView$,
        formViewUuid$,
        elements$,
        hiddenUuids$,
        shownCount$: computed(
          scope,
          [elements$, hiddenUuids$],
          (elements, hidden) => elements.filter(({ uuid }) => !hidden?.includes(uuid)).length,
        ),
        workspaceName$: computed(
          scope,
          [allWorkspacesById$, targetList$],
          (workspaces, list) => list && workspaces[list.workspaceId]?.name,
        ),
        entryWords$: computed(scope, [targetList$], (list) => $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list)),
        publicRoleTitle$: computed(scope, [targetList$], (list) =>
          translate(publicRoleOf(list)?.translateId ?? 'PROFILE.SETTINGS.SOUND.DISABLED'),
        ),
        /** The reasons why visitors of the public form cannot use the target list. */
        publicProblems$: computed(scope, [formList$, targetList$], (form, target) => {
          // An unpublished target has no public role, so its permissions are empty and all three
          // problems are set. A published one whose role has getListEntries but not
          // createListEntries sets just cannotCreate.
          if (!form?.isPublic || !target) return {};
          const permissions = publicRoleOf(target)?.permissions ?? [];
          return {
            notPublished: !target.isPublic && translate('FORMS.TARGET_NOT_PUBLISHED', { form: form.name, target: target.name }),
            cannotRead: !permissions.includes('getListEntries'),
            cannotCreate: !permissions.includes('createListEntries'),
          };
        }),

        getListDialog: () =>
          $injector.get('appConfig').getInContext('SelectListDialog')?.({
            // Offers the workspace of the form's own list as an array with one item, or an empty
            // array while that workspace is unknown.
            getWorkspacesWithLists: () => [allWorkspacesById$.getValue()[formList$.getValue()?.workspaceId ?? -1] ?? []].flat(),
          }),
        // A null result keeps the present target. Otherwise the uuid and the record are written
        // together, because targetListId$ reads the id from the record.
        onTargetListSelected: (list: List | null) => list && updateElementData({ childListUUID: list.uuid, childList: list }),
        getPublicRoleDialog: (list: List) =>
          $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectPublicRoleDialog')({ list }),
        updatePublicAccessRoleOfTargetList: (list: List, { id }: { id: RoleId }) => setPublicRole($injector, list, id),
        getFilterDialog: () =>
          SelectDialog({
            titleTranslateId: 'FILTERS.FILTERS_POPUP.TITLE',
            options: filters$.getValue(),
            key: 'uuid',
            displayKey: 'name',
            nullable: true,
            initialOption: filter$.getValue(),
          }),
        getSubformDialog: () =>
          SelectDialog({
            titleTranslateId: 'CHOOSE_VIEW_DROPDOWN.VIEWS',
            options: formViews$.getValue(),
            key: 'uuid',
            displayKey: 'name',
            nullable: true,
            initialOption: formView$.getValue(),
          }),
        getElementIcon: $injector.get('CollectionService').getIconClassNamesForListElement,
        // xor removes the uuid if it is present and appends it if not: [a, b] becomes [a] for b
        // and [a, b, c] for c.
        toggleListElementVisibility: ({ uuid }: ListElement) =>
          update({ hiddenListElementUuids: xor(hiddenUuids$.getValue() ?? [], [uuid]) }),
      });
    },
  ),
});
