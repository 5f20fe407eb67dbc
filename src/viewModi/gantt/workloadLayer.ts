/** Draws the panel under the timeline, with a row for each person and a cell for each column. */
import { unionBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { listVisibilityTypes } from '../../shared/constants/lists';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { isTaskDone } from '../../shared/utils/entries/tasks';
import { sortUsersByRole } from '../../shared/utils/roleSorting';
import type { UserWithAccess } from '../../shell/contracts';
import { drawOnChange, makeLayer } from '../timeAxis/drawing';
import { getWorkloadStatistics, UNASSIGNED_USER_ID, type Work } from '../timeAxis/workload';
import { makeWorkloadCells } from '../timeAxis/workloadCells';
import { loadNamedUsers, type NamedUser } from '../userViewShared/namedUsers';
import { findPart } from './findPart';
import type { Gantt } from './timeline';

/** Loads the people who can be assigned, and keeps them up to date. */
function followUsers({ $injector, scope, list, fields }: Gantt) {
  const TavrinStore = $injector.get('TavrinStore');
  const { id: listId, workspaceId } = list;
  const [listUsers$, workspaceUsers$] = [ObservableValue<UserWithAccess[]>([]), ObservableValue<UserWithAccess[]>([])];
  const [listUsers, workspaceUsers] = [TavrinStore.listUsers({ listId }), TavrinStore.workspaceUsers({ workspaceId })];
  const warn = (error: unknown) => console.warn('The people of the workload panel could not be loaded.', error);
  listUsers.load().then(listUsers$.setValue, warn);
  onScopeEnd(
    scope,
    listUsers.subscribe(listUsers$.setValue),
    workspaceUsers.subscribe(workspaceUsers$.setValue),
    TavrinStore.currentUser()
      .hasPermissionsStream({ workspaceId, permissions: ['getWorkspaceAccesses'] })
      .subscribe((isGranted) => isGranted && workspaceUsers.load().then(workspaceUsers$.setValue, warn)),
  );
  return computed(scope, [fields.list$, listUsers$, workspaceUsers$], ({ visibility }, ofList, ofWorkspace) =>
    visibility === listVisibilityTypes.LIST_MEMBERS ? ofList : sortUsersByRole(unionBy(ofList, ofWorkspace, 'id')),
  );
}

export function drawWorkload(gantt: Gantt) {
  const { $injector, scope, list, element, fields, rows, timeline } = gantt;
  const { axis$, visibleSections$, visibleDays$, scrollerLogic } = timeline;
  const $translate = $injector.get('$translate');
  const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list);
  const users$ = followUsers(gantt);
  const isShown$ = fields.showResourcePlanning$;
  const rules$ = fields.workloadRules$;
  const statistics$ = computed(
    scope,
    [
      isShown$,
      rows.rows$,
      fields.assignmentsElement$,
      fields.workloadElement$,
      fields.taskData$,
      timeline.unit$,
      rules$,
      // weeks begin on the user's first weekday
      $injector.get('TavrinLanguageService').dateLocale$,
    ],
    (isShown, _rows, assignments, workloadElement, taskData, unit, rules) => {
      const entries = rows.entries$.getValue();
      const counted = isShown && assignments && entries.isWhole() ? rows.getMatchingEntries() : [];
      const works = counted.flatMap((entry): Work | [] => {
        const timeSpan = entries.dates.getOwn(entries.find(entry.uuid));
        if (!timeSpan) return [];
        const hours = Number(getEntryValue(entry, workloadElement, 'number')) || 0;
        const userIds = getEntryValue(entry, assignments, 'persons') ?? [];
        return { uuid: entry.uuid, timeSpan, hours, userIds, isDone: Boolean(taskData && isTaskDone(entry, taskData)) };
      });
      return getWorkloadStatistics(works, unit, rules);
    },
  );

  /** People who have left keep their row as long as they have open tasks. */
  const formerIds$ = computed(
    scope,
    [statistics$, users$],
    (statistics, users) => {
      const members = new Set([UNASSIGNED_USER_ID, ...users.map(({ id }) => id)]);
      const withWork = [...statistics].filter(([, { days }]) => [...days.values()].some(({ openEntryUuids }) => openEntryUuids.size > 0));
      return users.length ? withWork.map(([id]) => id).filter((id) => !members.has(id)) : [];
    },
    { distinctUntilChanged: true },
  );
  const formerUsers$ = scope.AsyncComputedObservableValue([formerIds$], (ids) => loadNamedUsers($injector, ids), [] as NamedUser[]);

  const { fillCell, drawMarkers } = makeWorkloadCells({ $injector, timeline, rules$, entryWords });
  const panel = findPart(element, 'workload');
  const linkProfile = $injector.get('$compile')(
    '<tavrin-user-profile user="user" image-width="20" aria-hidden="true"></tavrin-user-profile>',
  );
  const drawUsers = makeLayer<{ key: number; name: string; user?: NamedUser }>(findPart(panel, 'workload-rows'), ({ key, name, user }) => {
    const label = drawElement('div', 'tavrin-workload__user', drawElement('span', 'tavrin-one-line-ellipsis', name));
    const profileScope = Object.assign(scope.$new(), { user });
    if (user) linkProfile(profileScope, (clone) => clone && label.prepend(clone[0]));
    else label.prepend(drawElement('span', 'tavrin-user-profile tavrin-user-profile--unassigned', '-'));
    scope.$applyAsync();
    const cells = drawElement('div', 'tavrin-gantt-view__cells');
    return {
      node: drawElement('div', 'tavrin-workload__row', drawElement('div', 'tavrin-time-axis__fixed', label), cells),
      destroy: () => profileScope.$destroy(),
      update() {
        const ofUser = statistics$.getValue().get(key);
        if (!ofUser) return cells.replaceChildren();
        const filled = visibleSections$.getValue().flatMap((column) => {
          return ofUser.columns.has(column.start) ? fillCell(drawElement('div', ''), ofUser, column) : [];
        });
        cells.replaceChildren(...filled, ...drawMarkers(ofUser, name));
      },
    };
  });

  drawOnChange(scope, [statistics$, users$, formerUsers$, axis$, visibleDays$], () => {
    const unassigned = { key: UNASSIGNED_USER_ID, name: $translate.instant('WIKI_VIEW.UNASSIGNED') };
    const people = [...users$.getValue(), ...formerUsers$.getValue()].map((user) => ({
      key: user.id,
      name: user.fullname || user.displayname || '',
      user,
    }));
    drawUsers(isShown$.getValue() ? [unassigned, ...people] : []);
  });
  drawOnChange(scope, [isShown$, scrollerLogic.canvasWidth$, scrollerLogic.scrollLeft$], () => {
    // Set here and not in the template, because a hidden panel cannot be scrolled.
    panel.hidden = !isShown$.getValue();
    if (panel.hidden) return;
    findPart(panel, 'workload-canvas').style.width = `${scrollerLogic.canvasWidth$.getValue()}px`;
    panel.scrollLeft = scrollerLogic.scrollLeft$.getValue();
  });
}
