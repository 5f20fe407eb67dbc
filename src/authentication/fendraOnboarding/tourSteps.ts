/*
 * Plans the tour as a flat array of functions, made up of a part for the open view followed by a
 * part that is the same for all views. Steps show a coach mark, open or close a dialog, wait,
 * scroll or tick off a checklist item. They have to run in order, each one after the promise of
 * the previous one has settled, because the steps inside a dialog depend on the one that opens it.
 */
import type { Injector } from '../../framework/injectables';
import { listViewModi } from '../../shared/constants/views';
import type { List } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { isTaskList } from '../../shared/utils/entries/taskLists';
import { wait } from '../../shared/utils/wait';
import type { DialogHandle, DialogMode } from '../../ui/contracts';
import type { CoachMarkOptions } from '../contracts';

/**
 * A step may return a promise or nothing, so the runner has to await the result in either case.
 */
type TourStep = () => unknown;

const anchor = (id: string) => `[data-onboarding-anchor-id="${id}"]`;
const ADD_ELEMENTS = anchor('tavrin-entry-details-dialog:add-elements');
const FIRST_CARD = '.tavrin-badge';
const FIRST_TABLE_ROW = 'tavrin-table-view .virtual-scroller-sticky-columns-canvas .tavrin-collection-row-container';

/** Returns the steps of the tour for the view that is open on the list page. */
export function planTour($injector: Injector, list: List, completeChecklistItem: TourStep): TourStep[] {
  const [$translate, appConfig, urls] = [$injector.get('$translate'), $injector.get('appConfig'), $injector.get('TavrinUrlService')];
  // Use the current record, because the setup adds tags to its list after creating it.
  const current = $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[list.id] ?? list;
  const isTasks = isTaskList({ list: current, appType: $injector.get('globals').appType });
  // Both names are needed for 'custom'. A task list with a singular but no plural name is still
  // described as 'task'.
  const entryType = list.itemName && list.itemNamePlural ? 'custom' : isTasks ? 'task' : 'generic';

  // The texts are translated and the selector is passed on only when the returned step runs. Its
  // target may therefore be missing while the tour is being planned, for example inside a dialog
  // that is not open yet.
  function coachMark(
    selector: string,
    { title, text, ...options }: CoachMarkOptions & { title: TextId; text: TextId },
    entryName = list.itemNamePlural,
  ): TourStep {
    const translate = (id: TextId) => $translate.instant(id, { entryType, entryName: entryName ?? '' });
    return () =>
      $injector.get('openUserInterfaceOnboardingDialog')(selector, { ...options, title: translate(title), text: translate(text) });
  }

  /** Shows coach marks in a dialog, and none if the dialog does not open. If the user skips the tour, the dialog stays open. */
  function inDialog(
    makeDialog: () => PromiseLike<DialogHandle | undefined> | DialogHandle | undefined,
    mode: DialogMode,
    steps: TourStep[],
  ) {
    // Shared by the steps of one inDialog call. It stays undefined until the open step has run,
    // and also if there was no dialog to make.
    let dialog: DialogHandle | undefined;
    // Waits for the dialog to be made but not for open(), whose promise settles when the dialog
    // closes. Awaiting it would hold up the coach marks that belong inside the dialog.
    async function open() {
      dialog = await makeDialog();
      // The tour continues in whichever way the dialog is closed.
      dialog?.open({ mode }).catch(() => {});
    }
    // Three steps become five: open, the three steps, and a final one that submits the dialog.
    // Without a dialog, the last four do nothing, so the tour moves on without waiting or pointing
    // at missing elements.
    return [open, ...[...steps, () => dialog?.submit()].map((step) => () => dialog && step())];
  }

  // An empty list has no first entry, so this gives undefined and inDialog skips the whole part.
  async function makeDetailsOfFirstEntry() {
    const [listEntry] = await $injector.get('TavrinStore').entries({ listId: list.id }).load({ skip: 0, limit: 1 });
    return listEntry && appConfig.getInContext('EntryDetailsDialog', { list })?.({ list, listEntry });
  }
  // These five functions and their dialog variable are shared by all view types below. That works
  // because the plan includes the steps of one view type at most.
  const addElements = inDialog(makeDetailsOfFirstEntry, 'modal', [
    () => wait(600),
    () => document.querySelector(ADD_ELEMENTS)?.scrollIntoView({ block: 'center' }),
    coachMark(ADD_ELEMENTS, {
      event: 'add-elements',
      title: 'IN_APP_ONBOARDING.ADD_ELEMENTS',
      text: 'IN_APP_ONBOARDING.ADD_ELEMENTS_DESCRIPTION',
    }),
  ]);
  const addEntries = (selector: string, text: TextId) =>
    coachMark(selector, { event: 'add-entries', title: 'IN_APP_ONBOARDING.ADD_ENTRIES', text });
  // Passes the singular name, as the text is about one entry. If it is undefined, the default
  // parameter of coachMark applies and the plural is used.
  const addDetails = (selector: string) =>
    coachMark(
      selector,
      {
        event: 'add-entry-details',
        title: 'IN_APP_ONBOARDING.ADD_DETAILS_TO_ENTRIES',
        text: 'IN_APP_ONBOARDING.ADD_DETAILS_TO_ENTRIES_DESCRIPTION',
      },
      list.itemName,
    );
  const stepsForCards = (addEntriesText: TextId) => [
    addEntries('.tavrin-add-item-control', addEntriesText),
    coachMark(FIRST_CARD, {
      event: 'drag-and-drop',
      title: 'IN_APP_ONBOARDING.DRAG_AND_DROP',
      text: 'IN_APP_ONBOARDING.DRAG_AND_DROP_DESCRIPTION',
      image: '/lazy-modules/tavrin.fendra.onboarding/drawing-drag-and-drop',
    }),
    ...addElements,
    addDetails(FIRST_CARD),
  ];
  // A view type without an entry here gets no steps of its own, and its tour begins at the
  // navigation bar.
  const stepsByViewType: Partial<Record<number, TourStep[]>> = {
    [listViewModi.KANBAN]: stepsForCards('IN_APP_ONBOARDING.ADD_ENTRIES_DESCRIPTION_KANBAN'),
    [listViewModi.LIST]: stepsForCards('IN_APP_ONBOARDING.ADD_ENTRIES_DESCRIPTION_LIST'),
    [listViewModi.TABLE]: [
      addEntries(anchor('tavrin-table-view:add-entry'), 'IN_APP_ONBOARDING.ADD_ENTRIES_DESCRIPTION_TABLE'),
      ...addElements,
      addDetails(FIRST_TABLE_ROW),
    ],
  };

  const makeAddActions = () =>
    $injector.get('TavrinUiDialogService').createDialog({
      title: $translate.instant('BUTTONS.ADD'),
      isForm: false,
      templateUrl: '/lazy-modules/tavrin.fendra.onboarding/tour-add-actions',
    });
  const appsUrl = urls.getAbsoluteMarketingPath(urls.marketingPageIds.apps);

  // For a table this makes 7 + 13 = 20 steps, and for a board or list 8 + 13 = 21. The three
  // completeChecklistItem steps stand outside inDialog, so progress is counted even if a dialog
  // does not open.
  return [
    ...(stepsByViewType[$injector.get('CollectionService').getView()?.type ?? -1] ?? []),
    coachMark(anchor('tavrin-navigation-bar:list-views'), {
      event: 'switch-views',
      title: 'IN_APP_ONBOARDING.CREATE_AND_SWITCH_VIEWS',
      text: 'IN_APP_ONBOARDING.CREATE_AND_SWITCH_VIEWS_DESCRIPTION',
      image: '/lazy-modules/tavrin.fendra.onboarding/drawing-views',
    }),
    coachMark(anchor('tavrin-navigation-bar:list-users'), {
      event: 'invite-users',
      title: 'IN_APP_ONBOARDING.INVITE_USERS',
      text: 'IN_APP_ONBOARDING.INVITE_USERS_DESCRIPTION',
      image: '/lazy-modules/tavrin.fendra.onboarding/drawing-people',
    }),
    completeChecklistItem,
    ...inDialog(makeAddActions, 'overlay', [
      () => wait(300),
      coachMark(anchor('tavrin-fendra-generic-actions:templates'), {
        event: 'explore-templates',
        title: 'IN_APP_ONBOARDING.EXPLORE_TEMPLATES',
        text: 'IN_APP_ONBOARDING.EXPLORE_TEMPLATES_DESCRIPTION',
        image: '/lazy-modules/tavrin.fendra.onboarding/drawing-templates',
      }),
    ]),
    completeChecklistItem,
    ...inDialog(() => appConfig.getInContext('HelpDialog')?.(), 'overlay', [
      () => wait(300),
      coachMark(anchor('tavrin-fendra-help-dialog:apps'), {
        event: 'native-apps',
        title: 'IN_APP_ONBOARDING.NATIVE_APPS',
        text: 'IN_APP_ONBOARDING.NATIVE_APPS_DESCRIPTION',
        image: '/lazy-modules/tavrin.fendra.onboarding/drawing-devices',
        learnMoreLink: appsUrl,
        onToggleCloneClicked: () => urls.openInNewTab(appsUrl),
      }),
    ]),
    completeChecklistItem,
  ];
}
