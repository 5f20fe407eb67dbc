import { memoize } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ListElement, User } from '../../shared/records';
import type { BoardModel } from './boardModel';
import { indexOfEntry } from './cellData';
import { toCombination } from './combinations';
import type { Axis, BoardOptions, Combination, HeaderObject, HeaderObjectsHandler } from './contracts';

export const toIdentifiers = (objects: readonly HeaderObject[]) => toCombination(objects.map(({ identifier }) => identifier));

function followUsers($injector: Injector, { scope, list$ }: BoardOptions) {
  const TavrinStore = $injector.get('TavrinStore');
  const { id: listId, workspaceId } = list$.getValue();
  const [listUsers, workspaceUsers] = [TavrinStore.listUsers({ listId }), TavrinStore.workspaceUsers({ workspaceId })];
  /** Null while the users are loading. */
  const users$ = ObservableValue<User[] | null>(null);
  const known: { list?: User[]; workspace?: User[]; former: User[] } = { former: [] };
  const publish = () => users$.setValue([...(known.list ?? []), ...(known.workspace ?? []), ...known.former]);
  const replace = (source: 'list' | 'workspace') => (users: User[]) => {
    known[source] = users;
    publish();
  };
  onScopeEnd(scope, listUsers.subscribe(replace('list')), workspaceUsers.subscribe(replace('workspace')));

  const loadWorkspaceUsers = async () => {
    await TavrinStore.currentUser().checkPermissions({ workspaceId, permissions: ['getWorkspaceAccesses'] });
    return workspaceUsers.load();
  };
  // Users who cannot be loaded are shown as unknown.
  void Promise.all([listUsers.load().catch(() => []), loadWorkspaceUsers().catch(() => [])]).then(([list, workspace]) => {
    known.list ??= list;
    known.workspace ??= workspace;
    publish();
  });
  /** Only entries name people who have left. Each is loaded once, when a column needs the name. */
  const loadUser = memoize((id: number) =>
    TavrinStore.users()
      .loadByIds([id])
      .then(
        (users) => {
          known.former.push(...users);
          publish();
        },
        () => {}, // shown as unknown
      ),
  );
  return { users$, loadUser };
}

/** Provides the names of columns and sections, and finds cells by these names. */
export function makeHeaderObjectsHandler($injector: Injector, options: BoardOptions, model: BoardModel): HeaderObjectsHandler {
  const $translate = $injector.get('$translate');
  const { cells, orders, getElement } = model;
  const isPersons = (element: ListElement | undefined) => element !== undefined && model.categoryOf(element).name === 'Persons';
  const { users$, loadUser } = [getElement('x'), getElement('y')].some(isPersons)
    ? followUsers($injector, options)
    : { users$: ObservableValue<User[] | null>([]), loadUser: () => {} };

  function getAxis({ uuid }: ListElement): Axis {
    const axis = (['x', 'y'] as const).find((candidate) => getElement(candidate)?.uuid === uuid);
    if (!axis) throw new Error(`getSortOrderForListElement: Invalid listElement: ${uuid}`);
    return axis;
  }

  function toHeaderObject(element: ListElement | undefined, identifier: number): HeaderObject {
    if (isPersons(element)) {
      const users = users$.getValue();
      const user = users?.find(({ id }) => id === identifier);
      if (users && !user) void loadUser(identifier);
      return { identifier, user, name: user?.displayname ?? (users ? $translate.instant('UNKNOWN_USER') : '…') };
    }
    const category = element?.elementData?.predefinedCategories?.find(({ id }) => id === identifier);
    return { identifier, colorHex: category?.colorHex, name: category?.name ?? $translate.instant('UNKNOWN_CATEGORY') };
  }

  const toHeaderObjects = (axis: Axis, identifiers: Combination) => identifiers.map((id) => toHeaderObject(getElement(axis), id));
  const getCell = (x: HeaderObject[], y: HeaderObject[] | undefined) =>
    cells.getCell({ valuesX: toIdentifiers(x), valuesY: y && toIdentifiers(y) });

  return {
    onChange(callback) {
      const ends = [users$.onChange(() => callback()), options.listElements$.onChange(() => callback())];
      return () => {
        for (const end of ends) end();
      };
    },
    getElementForAxis: getElement,
    getSortOrderForAxis: (axis) => orders[axis],
    getSortOrderForListElement: (element) => orders[getAxis(element)],
    getAllHeaderObjectsForAxis: (axis) => orders[axis].map((values) => toHeaderObjects(axis, values)),
    getHeaderObjectsForElementWithIdentifiers: (element, identifiers) => toHeaderObjects(getAxis(element), identifiers),
    getHeaderObjectsForAxisWithListEntry(axis, listEntry) {
      const { valuesX, valuesY = [] } = cells.valuesOf(listEntry);
      return toHeaderObjects(axis, axis === 'x' ? valuesX : valuesY);
    },
    makeGetJoinedNameForHeaderObjects: (element) => (objects) =>
      objects.length > 0
        ? objects.map(({ name }) => name).join(', ')
        : $translate.instant('NO_VALUE_FOR_ELEMENT', { element: element.name }),
    getCountDataForHeaderObjects: getCell,
    getListEntryAtIndexForHeaderObjects: async (x, y, index) =>
      index < 0 ? undefined : (await cells.loadListEntries(getCell(x, y), { skip: index, limit: 1 }))[0],
    findIndexOfListEntryForHeaderObjects: (x, y, { uuid }) => indexOfEntry(getCell(x, y), uuid),
  };
}
