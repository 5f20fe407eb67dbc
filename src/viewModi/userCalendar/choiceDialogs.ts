/*
 * Builds the dialogs in which a user picks a list, a date field, an iCal feed or a person for the
 * calendar. The list, field and feed dialogs only hand the choice back through their close
 * handlers, so whoever opens them has to store it. The person filter is different: it writes the
 * settings of the view itself. Picking a list may open the date field dialog as a second step, and
 * its result becomes part of the choice with which the list dialog closes.
 */
import { keyBy } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { defaultListIconClassNames } from '../../shared/constants/lists';
import type { List, ListElement, User, Workspace } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { DialogPage } from '../../ui/contracts';
import { followView } from '../userViewShared/userViewFrame';
import { getLeastUsedColor } from './calendarSources';
import type { ChosenFeed, ChosenSource, UserCalendarViewSettings } from './contracts';

/** Returns a function that closes the dialog with a choice. Any other way to close it rejects. */
function resolveOnChoice<Choice>($dialog: DialogPage<Choice>) {
  // Stays undefined until a choice is made, so a submit without one rejects just like a cancel.
  // The handler tests for truthiness, which fits the objects chosen here; a choice such as 0 would
  // be rejected.
  let chosen: Choice | undefined;
  $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit && chosen ? resolve(chosen) : reject()));
  return (choice: Choice) => {
    // The close handler reads this variable, so it has to be set before the dialog is submitted.
    chosen = choice;
    $dialog.submit();
  };
}

lazyModule('tavrin.viewModi.userCalendar')
  .factory(
    'AddCalendarSourceDialog',
    inject(
      ['$injector', '$translate', 'appConfig', 'TavrinStore', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
      ($injector, $translate, appConfig, TavrinStore, TavrinUiDialogService, { workspacesWithSharedLists$ }) =>
        ({ sources }) =>
          TavrinUiDialogService.createDialog<ChosenSource>({
            title: $translate.instant('ADD_ENTRY_CONTROL.CHOOSE_LIST'),
            templateUrl: '/lazy-modules/tavrin.viewModi.userCalendar/add-calendar-sources-dialog',
            isForm: false,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const choose = resolveOnChoice<ChosenSource>($dialog);
              // A snapshot from the moment the dialog opens. If several sources share a list,
              // keyBy keeps the last one, which is enough for addListAsSource because it only asks
              // whether the list has a source.
              const sourcesByListId = keyBy(sources, 'listId');

              async function chooseDateElement(list: List) {
                // Finds the date field by loading the fields of the list and keeping those of the
                // category 'Date'. A single match is used without asking. With none or several,
                // the second dialog opens, and if it gives no field, the caller makes no choice.
                const elements = await TavrinStore.elements({ listId: list.id }).load();
                const dateElements = elements.filter((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Date');
                if (dateElements.length === 1) return dateElements[0];
                return ignoreCancel(
                  $injector.get('SelectSourceElementDialog')({ list, dateElements, sources }).open({ containerKey: $dialog.containerKey }),
                );
              }

              // The workspaces are read once, so later changes in the live cache do not reach an
              // open dialog. Workspaces without lists are left out.
              expose($scope, {
                workspacesWithLists: workspacesWithSharedLists$
                  .getValue()
                  .filter((workspace) => workspace.lists.length > 0 && appConfig.get('isWorkspaceFolder')(workspace as Workspace)),
                defaultListIconClassNames,
                sourcesByListId,
                // Ignores a list that already has a source. If no date field is chosen, nothing is
                // submitted and this dialog stays open, so the user can pick another list. A
                // failure while loading the fields is logged and reported, and also leaves the
                // dialog open.
                async addListAsSource(list: List, workspace: Workspace) {
                  if (sourcesByListId[list.id]) return;
                  const tellFailure = startAttempt($injector, { textId: 'USER_VIEWS.LOADING_FAILED' });
                  try {
                    const dateElement = await chooseDateElement(list);
                    // The list is copied before the workspace name is added, so the object from
                    // the cache does not gain a property.
                    if (dateElement) choose({ list: { ...list, workspaceName: workspace.name }, dateElement });
                  } catch (error) {
                    console.error('The fields of the list could not be loaded.', error);
                    tellFailure();
                  }
                },
              });
            }),
          }),
    ),
  )

  .factory(
    'SelectSourceElementDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) =>
        ({ list, dateElements, sources }) =>
          TavrinUiDialogService.createDialog<ListElement>({
            title: $translate.instant('USER_CALENDAR_VIEW.CHOOSE_DATE_ELEMENT_DIALOG.CHOOSE_ELEMENT'),
            templateUrl: '/lazy-modules/tavrin.viewModi.userCalendar/tavrin-user-calendar-choose-date-element',
            isForm: false,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // Preselects the first date field that a source already uses, compared by field id
              // alone. With fields 4 and 7 and a source on field 7, that is field 7; without a
              // match it is undefined. Selecting a field submits the dialog at once.
              expose($scope, {
                list,
                dateElements,
                selectedDateElement: dateElements.find(({ id }) => sources.some(({ dateElementId }) => dateElementId === id)),
                selectDateElement: resolveOnChoice<ListElement>($dialog),
              });
            }),
          }),
    ),
  )

  .factory(
    'AddICalDialog',
    inject(
      ['$translate', 'TavrinUiDialogService', 'TavrinUrlService'],
      ($translate, TavrinUiDialogService, TavrinUrlService) =>
        ({ colorsCount } = {}) =>
          TavrinUiDialogService.createDialog<ChosenFeed>({
            title: $translate.instant('USER_CALENDAR_VIEW.ICAL_DIALOG.TITLE'),
            templateUrl: '/lazy-modules/tavrin.viewModi.userCalendar/add-ical-dialog',
            isForm: true,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const name$ = ObservableValue('');
              const url$ = ObservableValue('');
              // the feed of a list on this server is valid too, whatever its scheme and host
              const isUrlValid$ = computed(
                $scope,
                [url$],
                (url) => TavrinUrlService.isValidUrl(url.trim()) || url.trim().startsWith(`${location.origin}/`),
              );
              // A name that consists only of spaces counts as missing, even if the URL is valid.
              const isValid$ = computed($scope, [name$, isUrlValid$], (name, isUrlValid) => name.trim() !== '' && isUrlValid);
              expose($scope, { name$, url$, isUrlValid$, isValid$ });

              // Closing in any way other than the submit button rejects. If the button is clicked
              // while the input is invalid, neither resolve nor reject is called, so the handler
              // leaves the result unsettled. Name and URL are trimmed here because the checks
              // above trim them too; the feed then carries exactly the URL that was checked.
              $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
                if (reasonToClose !== $dialog.reasonsToClose.submitButtonClicked) reject();
                else if (isValid$.getValue())
                  resolve({ name: name$.getValue().trim(), url: url$.getValue().trim(), color: getLeastUsedColor(colorsCount) });
              });
            }),
          }),
    ),
  )

  .factory(
    'UserCalendarFilterByUserDialog',
    inject(
      ['$translate', 'AuthenticationService', 'TavrinUiDialogService'],
      ($translate, { currentUser$ }, TavrinUiDialogService) =>
        ({ view, users$ }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('ELEMENTCATEGORIES.PERSONS'),
            templateUrl: '/lazy-modules/tavrin.viewModi.userCalendar/user-calendar-filter-by-user-dialog',
            isForm: false,
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { followSetting, saveSettings } = followView<UserCalendarViewSettings>($scope, view);
              const filterByUserId$ = followSetting('filterByUserId', null);
              // The current user comes first and is removed from the rest, so that nobody is
              // listed twice: for user 3 and the loaded users 1, 3 and 5, the order is 3, 1, 5.
              // Until the users are loaded, only the current user is listed.
              expose($scope, {
                currentUser$,
                people$: computed($scope, [currentUser$, users$], (me, users) => [
                  ...(me ? [me] : []),
                  ...(users ?? []).filter(({ id }) => id !== me?.id),
                ]),
                filterByUserId$,
                // Calling this without a user removes the filter, which is stored as null.
                // Choosing the same person again saves nothing but still closes the dialog.
                setFilterByUserId(user?: User) {
                  const filterByUserId = user?.id ?? null;
                  if (filterByUserId !== filterByUserId$.getValue()) saveSettings({ filterByUserId });
                  $dialog.submit();
                },
              });
            }),
          }),
    ),
  );
