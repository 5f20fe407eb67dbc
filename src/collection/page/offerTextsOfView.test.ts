/*
 * Runs the offer for a deleted view against hand-made services, and checks that the stored draft
 * reaches the user as readable text in a toast and then leaves the store. The cases differ in the
 * kind of draft: a question with its former state, plain text with braces, and HTML.
 */
import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { toDraftText } from '../../binding/texts/valueDraft';
import type { Injector } from '../../framework/injectables';
import type { TextDraft, ToastOptions } from '../../ui/contracts';
import { makeTestStorage } from '../../ui/testing/dialogs';
import { offerTextsOfView } from './offerTextsOfView';

test.each<[string, TextDraft, string]>([
  ['a question', { ...toDraftText({ title: 'Name', text: 'New' }), former: toDraftText({ title: 'Name', text: 'Old' }) }, 'New'],
  ['a text in braces', { text: '{name}, welcome', textType: 'plain' }, '{name}, welcome'],
  ['formatted text', { text: '<div>a &lt; b</div><div>c</div>', textType: 'html' }, 'a < b\nc'],
])('offers an unsaved draft of a deleted view: %s', (_, draft, offered) => {
  // A Map finds an object key by identity, so `get` and `remove` work only with the very object
  // that `getKeys` has returned.
  const drafts = new Map([[{ listId: 7, uuid: 'view-1', part: 'text' }, draft]]);
  const toasts: ToastOptions[] = [];
  const services: Record<string, unknown> = {
    $rootScope: { $broadcast() {} },
    AuthenticationService: { getCurrentUserId: () => 7, isAuthenticated: () => true, isAuthenticated$: ObservableValue(true) },
    LocalStorageService: makeTestStorage(),
    $translate: { instant: (id: string) => id },
    TextDrafts: { getKeys: () => [...drafts.keys()], get: drafts.get.bind(drafts), remove: drafts.delete.bind(drafts) },
    ToastService: { toasts$: ObservableValue([]), create: (toast: object) => toasts.push(toast) },
  };
  offerTextsOfView({ get: (name: string) => services[name] } as Injector, { uuid: 'view-1', name: 'Form' });
  // Exactly one row is expected. For the question, that is the changed text without the unchanged
  // title.
  expect(toasts.flatMap(({ rows }) => rows?.map(({ text }) => text))).toEqual([offered]);
  expect(drafts.size).toBe(0);
});
