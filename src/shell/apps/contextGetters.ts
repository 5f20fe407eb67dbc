/*
 * Defines what the general edition does where the client asks for a dialog, a value or a function
 * that depends on a context. Each getter is an injectable that `appConfig` runs on request, with
 * the caller's context as a local. `makeDefaultGetters` builds a new record on each call, so an
 * edition that replaces entries changes only its own copy. Some getters read `appConfig` again and
 * thereby respect what the edition has changed. The helpers above the record select workspaces and
 * determine how pages slide.
 */
import { sortBy } from 'lodash-es';
import { detectBrowser } from '../../binding/browser';
import type { FormViewSettings } from '../../forms/contracts';
import { inject } from '../../framework/injectables';
import { TavrinControlsShared } from '../../shared/constants';
import type { List, ResourceTag, WorkspaceWithLists } from '../../shared/records';
import { escapeHtml } from '../../shared/utils/html';
import { isOfEdition } from '../../shared/utils/isOfEdition';
import type { ContextGetters, DialogName, EntryWords, Getter } from '../contracts';
import { contextOf } from './contextOf';
import { installApp } from './installApp';
import { shareHandler } from './shareHandler';
import { findTaskStates, makeVirtualMappings } from './virtualMappings';

/**
 * Running this getter does not open anything. It returns what `makeDialog` gives, a factory that
 * the caller invokes with the dialog's parameters.
 */
const dialog = <Name extends DialogName>(name: Name, moduleName = 'tavrin.dialogs') =>
  inject(['tavrinLazyLoad'], (tavrinLazyLoad) => tavrinLazyLoad.makeDialog(moduleName, name));

/** For values that do not depend on the context. */
const always = <Value>(value: Value) => inject([], () => value);

/**
 * The three `VirtualElementsService` entries for elements, keys and ids take their functions from
 * this one object, so they all work with the same `findTaskStates`.
 */
const virtualMappings = makeVirtualMappings(findTaskStates);

/**
 * An entry can be missing, be null, or be a getter that returns null. `getInContext` gives null in
 * all three cases.
 */
type Getters = { [Key in keyof ContextGetters]?: Getter<ContextGetters[Key] | null> | null };

const slidingStates = ['list', 'workspace', 'userView'];
/**
 * The dot is part of the prefix so that only child states match: `list.entry` slides, `listing`
 * does not. A transition without a name counts as an empty string and matches nothing.
 */
const slides = (name = '') => slidingStates.some((state) => name === state || name.startsWith(`${state}.`));

/** On phones, lists and views slide in on top of the home screen. */
export function getSlide(from?: string, to?: string): { slide: 'in' | 'out' } | null {
  // Only transitions between the home screen and a sliding state are animated. From `workspace` to
  // `list`, for example, neither condition holds and the result is null.
  if (from === 'index' && slides(to)) return { slide: 'in' };
  if (slides(from) && to === 'index') return { slide: 'out' };
  return null;
}

/** Returns the workspaces that belong to the edition or contain lists that do, with only these lists. */
export function selectForEdition(workspaces: readonly WorkspaceWithLists[], appType: string): WorkspaceWithLists[] {
  // Fixes the edition so that the same check can serve for lists and for workspaces.
  const isConnected = (resource: { resourceTags?: ResourceTag[] }) => isOfEdition(resource, appType);
  // Lists are filtered before workspaces, because the second step counts the lists that are left.
  // A workspace of another edition with one matching list out of two stays with that one; a
  // workspace of this edition stays even with none. The spread creates new workspace objects, so
  // the `lists` of the originals keep their content.
  return workspaces
    .map((workspace) => ({ ...workspace, lists: workspace.lists.filter(isConnected) }))
    .filter((workspace) => workspace.lists.length > 0 || isConnected(workspace));
}

/** Default dialogs and values of the general edition. Null or a missing entry means that there is none. */
export const makeDefaultGetters = (): Getters => ({
  WelcomeDialog: null,
  NavigationDialog: null,
  ChooseHowToCreateListDialog: dialog('ChooseHowToCreateListDialog'),
  EntryDetailsDialog: dialog('EntryDetailsDialog'),
  HelpDialog: null,
  MSTeamsTabConfigDialog: dialog('MSTeamsTabConfigDialog', 'tavrin.integrations.msteams'),
  NotificationSettingsDialog: dialog('NotificationSettingsDialog'),
  GlobalAddEntryDialog: dialog('GlobalAddEntryDialog'),
  OwnershipTransferBeforeUninstallingAppDialog: dialog('OwnershipTransferBeforeUninstallingAppDialog'),
  WorkspaceSettingsDialog: null,
  WorkspaceAppsDialog: null,
  ShortcutsDialog: dialog('ShortcutsDialog'),
  ListDialog: null,
  ListSettingsDialog: null,
  PublishListDialog: dialog('PublishListDialog'),
  IntegrateWorkspaceIntoAppDialog: dialog('IntegrateWorkspaceIntoAppDialog'),
  SelectListDialog: dialog('SelectListDialog'),

  'ListSettingsDialog.showFormViewSelection': inject(['appConfig'], (appConfig) =>
    appConfig.get('isListViewTypeSupported')(TavrinControlsShared.listViewModi.FORM),
  ),
  canListBeShared: always(true),
  getAutomationSuggestionsForList: always(() => []),
  'TaskDetailsDialog.showAssignmentsControl': always(true),
  transformWorkspacesWithLists: inject(
    [contextOf('transformWorkspacesWithLists'), 'globals', 'AuthenticationService', 'SharedAppLogic'],
    ({ workspaces }, { appType }, AuthenticationService, SharedAppLogic) =>
      sortBy(
        selectForEdition(workspaces, appType),
        SharedAppLogic.getSortCriteriaForWorkspaces(AuthenticationService.getUserSettings().sortedWorkspaceIds),
      ),
  ),
  transformListElementsForSimpleListExport: inject(
    [contextOf('transformListElementsForSimpleListExport')],
    ({ listElements }) => listElements,
  ),
  loadPreferredListViewParams: inject([contextOf('loadPreferredListViewParams')], ({ similarViewAllId }) => ({
    viewType: 'any',
    autoCreatePreferredViewType: false,
    similarViewAllId,
  })),
  getListViewSettings: inject([contextOf('getListViewSettings')], ({ view }) => view.settings),
  additionalFilterTerms: always([]),
  isElementMappingPerfect: always(false),
  notificationClickHandler: null,
  foregroundPushNotificationHandler: null,
  mobileShareHandler: shareHandler,
  getAnimationParamsForStateTransitionOnMobilePhone: always((transition: { from(): { name?: string }; to(): { name?: string } }) =>
    getSlide(transition.from().name, transition.to().name),
  ),
  'tavrinChatContent.convertCommentToTaskLogic': null,
  'tavrinChatContent.openPrivateChat': null,
  'BackgroundsService.transparentByDefault': inject(['tavrinIsOnMobile'], (isOnMobile) => isOnMobile && detectBrowser().system === 'iOS'),

  getEntryInterpolateParamsForList: inject(['utils'], (utils) => (list?: List | null): EntryWords => {
    // Both forms of the custom name are needed. A list with only a singular name is treated as if
    // it had none.
    if (list?.itemName && list.itemNamePlural) {
      return { entryType: 'custom', entryName: list.itemName, entryNamePlural: list.itemNamePlural };
    }
    // Without a list the type is `generic`, and `isTaskList` is not called.
    return { entryType: list && utils.isTaskList({ list }) ? 'task' : 'generic' };
  }),
  getWorkspaceInterpolateParams: always(() => ({})),
  getCreateEntryDialogForList: inject(
    ['$q', 'appConfig', contextOf('getCreateEntryDialogForList'), 'tavrinLazyLoad', 'AuthenticationService', 'TavrinStore'],
    ($q, appConfig, { list$, listElements$, entryPrototype, title }, tavrinLazyLoad, AuthenticationService, TavrinStore) => {
      // The list is read once, when the getter runs. If `list$` changes later, the dialog still
      // belongs to the list from the start, whereas the elements are read only when the form is
      // put together.
      const list: List = list$.getValue();
      // A list can name a form view through which its entries are created. Without this setting
      // the general dialog is used.
      const uuid = list.settings?.createEntriesUsingFormViewUUID;

      // Prepares the form dialog from the settings of the view. The given `uuid` shadows the outer
      // one, which at this point is known to exist.
      const openForm = async (uuid: string) => {
        // The code for forms and the view do not depend on each other and are loaded at the same
        // time. If either fails, the whole promise rejects and the general dialog takes over.
        const [{ FormDialog, FormService }, view] = await Promise.all([
          tavrinLazyLoad.load('tavrin.forms', ['FormDialog', 'FormService']),
          TavrinStore.listView({ listId: list.id, uuid }).load(),
        ]);
        const { findDuplicates, elementIdsForDuplicateCheck, showProgress, showNumberingForControls, captcha } =
          view.settings as FormViewSettings;
        // The captcha setting of the view is passed on only for guests; for others it is null.
        // `entryPrototype` supplies the initial values of the new entry.
        return FormDialog({
          list,
          formViewId: view.id,
          pages: FormService.getPagesForView({ view, listElements: listElements$.getValue(), list }),
          findDuplicates,
          elementIdsForDuplicateCheck,
          showProgress,
          showNumberingForControls,
          entryDefaults: entryPrototype,
          cancelable: true,
          hideBranding: true,
          captcha: AuthenticationService.isGuest() ? captcha : null,
        });
      };

      // this dialog is available in every edition
      const openGeneralDialog = () =>
        appConfig.getInContext('GlobalAddEntryDialog')!({ selectedList: list, showListSelection: false, title });
      // This path does not wait for the form module or the view, because neither is needed.
      if (!uuid) return openGeneralDialog();
      // `$q.when` turns the native promise into one that settles within a digest, so callers see
      // the result on the screen without starting one. A form that can't be prepared must not
      // prevent the user from adding an entry, hence the general dialog after an error.
      return $q.when(openForm(uuid)).catch((error) => {
        console.error('getCreateEntryDialogForList failed', error);
        return openGeneralDialog();
      });
    },
  ),

  'tavrinUiBadge.isEntryValueEditable': always(true),
  'tavrinUiBadge.getEntryDisplayString': inject(
    [contextOf('tavrinUiBadge.getEntryDisplayString'), 'CollectionService'],
    ({ list, listEntry }, CollectionService) => CollectionService.getDisplayString({ list, listEntry, escapeHtmlAndAngular: false }),
  ),
  'tavrinUiBadge.getEntryDisplayStringClassNames': inject(
    [contextOf('tavrinUiBadge.getEntryDisplayStringClassNames'), 'TavrinDisplayStringDomInterface'],
    ({ listEntry }, { classes }) => (listEntry.displayString ? '' : classes.displayStringDefault),
  ),
  renderEntryAsHtmlForPrint: inject([contextOf('renderEntryAsHtmlForPrint')], ({ listEntry }) => escapeHtml(listEntry.displayString ?? '')),

  'VirtualElementsService.setupVirtualElementsForUserView': inject(
    ['$injector', contextOf('VirtualElementsService.setupVirtualElementsForUserView')],
    ($injector, context) => $injector.get('VirtualTaskStates').setUp(context),
  ),
  'VirtualElementsService.concretizeVirtualElement': virtualMappings.findElement,
  'VirtualElementsService.concretizeVirtualCategoryKeys': virtualMappings.toIds,
  'VirtualElementsService.virtualizeConcreteCategoryIds': virtualMappings.toKeys,
  installApp,
  supportedRecurrenceRuleTypes: always([TavrinControlsShared.recurrence.types.auto]),
});
