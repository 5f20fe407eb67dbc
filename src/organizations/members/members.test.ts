/*
 * Tests the component that collects people for a new list, and the factory that afterwards grants
 * them access. The first test drives the component through its scope and checks the shared users$
 * array, the drawn text and the parameters of the add dialog. The second replaces the store, the
 * invitation service and the toasts with recording fakes, then looks at results, dispatched
 * actions and the retry button. Its promises need both microtasks and digests to settle, which the
 * finish helper provides.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import type { PreparedAccessUser } from '../contracts';
import './preparedAccesses.dialogs';
import './prepareAccesses.dialogs';

const names = { listOwner: 'ROLES.LIST_OWNER', listAdmin: 'ROLES.LIST_ADMIN' };
const ada = { id: 1, uuid: 'u-1', fullname: 'Ada' };

test('each person is listed once; a new name for the same email address replaces the old one', () => {
  const injector = testInjector({
    modules: ['tavgular', 'kelbro.access.management'],
    provide: {
      $translate: { instant: (id: string) => id },
      AuthenticationService: { currentUser$: ObservableValue(ada) },
      tavrinLazyLoad: { makeDialog: () => (parameters: unknown) => parameters },
      ...({ translateFilter: (id: string) => id } as object),
    },
  });
  const users$ = ObservableValue<PreparedAccessUser[]>([]);
  const { element, release } = draw(injector, '<tavrin-prepare-accesses users="users$" resource="LIST"></tavrin-prepare-accesses>', {
    users$,
  });
  // The functions under test live on the component's own scope. That is either the isolate scope
  // of the drawn element or, if there is none, the scope its children use.
  const scope: any = (element as any).isolateScope() ?? element.children().scope();

  const jon = { id: 2, uuid: 'u-2', fullname: 'Jon' };
  scope.addMember({ user: jon });
  // Adding the same id again must leave the list unchanged.
  scope.addMember({ user: jon });
  scope.addMember({ invite: { email: 'ida@x.example', name: ' Ida ' } });
  // The email address matches the earlier invitation, so that entry is updated in place: the name
  // becomes the longer one and the initials are built again as IMH.
  scope.addMember({ invite: { email: 'ida@x.example', name: 'Ida Marie Holm' } });
  expect(users$.getValue()).toMatchObject([jon, { fullname: 'Ida Marie Holm', initials: 'IMH', isImagePreferred: false }]);
  expect(element.text()).toContain(names.listOwner);
  // Neither entry has the id of the current user, 1, so both get the admin role. The owner role
  // drawn above belongs to Ada, who is not in users$.
  expect(users$.getValue().map((user) => scope.getUserRole(user).translateId)).toEqual([names.listAdmin, names.listAdmin]);
  // Ada and Jon cannot be picked again, while the invited person is left out because there is no
  // user to disable.
  expect(scope.AddMemberDialog()).toEqual({ listId: -1, disabledUsers: [ada, jon] });
  scope.removeUser(jon);
  expect(users$.getValue()).toHaveLength(1);
  release();
});

test('a failed invitation is reported once, does not affect the others, and can be sent again', async () => {
  const create = vi.fn();
  // An empty name makes the invitation fail, so a test picks the outcome through the name it
  // passes.
  const createInviteForList = vi.fn((_id: number, { name }: any) => (name ? Promise.resolve({ id: 9 }) : Promise.reject('no')));
  const dispatched: unknown[] = [];
  const injector = testInjector({
    modules: ['kelbro.access.management'],
    provide: {
      $translate: { instant: (id: string) => id },
      ListModelService: { createInviteForList },
      TavrinStore: {
        listAccesses: ({ listId }: any) => ({ create: (access: object) => ({ listId, ...access }) }),
        dispatch: (action: unknown) => Promise.resolve(dispatched.push(action)),
      },
      ToastService: { ERROR: 'error', create },
    },
  });
  const invited = (name: string) => ({ id: name, invite: { name, email: 'x' } }) as PreparedAccessUser;
  const prepare = (users: unknown[]) =>
    injector.get('CreatePreparedAccessesForList')({ list: { id: 5 } as any, users: users as PreparedAccessUser[] });

  // $q runs its callbacks during a digest, whereas native promises need microtasks. Alternating
  // the two for five turns lets chains that mix them settle. The outcome is turned into a plain
  // value first, so a rejection can be compared like a result.
  const finish = async (promise: PromiseLike<unknown>) => {
    const end = Promise.resolve(promise).then(
      (value) => value,
      (error) => error,
    );
    for (let turn = 0; turn < 5; turn++) {
      await Promise.resolve();
      injector.get('$rootScope').$digest();
    }
    return end;
  };
  // Results keep the order of the people: a user comes back unchanged, and an invitation yields
  // what the service returned.
  expect(await finish(prepare([ada, invited('Ida')]))).toEqual([ada, { id: 9 }]);
  // The failed invitation comes first and rejects the whole call, yet Ada's access is still
  // dispatched. Together with the call before, that makes the two equal actions expected below.
  expect(await finish(prepare([invited(''), ada]))).toBe('no');
  expect(dispatched).toEqual(Array(2).fill({ listId: 5, uuid: expect.any(String), userUUID: 'u-1' }));

  const dismiss = vi.fn();
  // The retry sends the same empty name, which would fail again, so the next call is made to
  // succeed.
  createInviteForList.mockResolvedValueOnce({ id: 10 });
  create.mock.calls[0][0].onCustomButtonClicked({}, { dismiss });
  expect(dismiss).toHaveBeenCalled();
  expect(createInviteForList).toHaveBeenLastCalledWith(5, { name: '', email: 'x' });
  expect(create).toHaveBeenCalledOnce();
});
