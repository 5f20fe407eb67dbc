/*
 * Runs offerDrafts on a Map of drafts with stub services, and checks that the toast rows hold just
 * the typed text of lost places and that the draft of another place remains.
 */
import { expect, test } from 'vitest';
import type { Injector } from '../../framework/injectables';
import type { TextPlace } from '../../shared/utils/texts/textPlace';
import type { TextDraft, ToastOptions } from '../../ui/contracts';
import { makeTestStorage } from '../../ui/testing/dialogs';
import { ObservableValue } from '../observableValue';
import { offerDrafts } from './offerDrafts';
import { toDraftText } from './valueDraft';

// In the first case both versions contain 'Name', so the difference leaves 'New'. '{name},
// welcome' starts like JSON but fails to parse, and is then read as a text.
test.each<[string, TextDraft, string]>([
  ['a question', { ...toDraftText({ title: 'Name', text: 'New' }), former: toDraftText({ title: 'Name', text: 'Old' }) }, 'New'],
  ['a text in braces', { text: '{name}, welcome', textType: 'plain' }, '{name}, welcome'],
  ['formatted text', { text: '<div>a &lt; b</div><div>c</div>', textType: 'html' }, 'a < b\nc'],
])('offers an unsaved draft whose place is gone: %s', (_, draft, offered) => {
  // The draft with isSent reads as an empty string, so it adds no row, but its key is removed too.
  const drafts = new Map<TextPlace, TextDraft>([
    [{ uuid: 'view-1', part: 'text' }, draft],
    [
      { uuid: 'view-1', part: 'sent' },
      { ...draft, isSent: true },
    ],
    [{ uuid: 'view-2', part: 'text' }, draft],
  ]);
  const toasts: ToastOptions[] = [];
  // offerDrafts takes get and remove off the service before calling them, so the Map methods must
  // be bound to their Map.
  const services: Record<string, unknown> = {
    AuthenticationService: { getCurrentUserId: () => 7, isAuthenticated: () => true, isAuthenticated$: ObservableValue(true) },
    LocalStorageService: makeTestStorage(),
    $translate: { instant: (id: string) => id },
    TextDrafts: { getKeys: () => [...drafts.keys()], get: drafts.get.bind(drafts), remove: drafts.delete.bind(drafts) },
    ToastService: { toasts$: ObservableValue([]), create: (toast: object) => toasts.push(toast) },
  };
  offerDrafts({ get: (name: string) => services[name] } as Injector, ({ uuid }) => uuid === 'view-1', 'Form');
  expect(toasts.flatMap(({ rows }) => rows?.map(({ text }) => text))).toEqual([offered]);
  expect([...drafts.keys()].map(({ uuid }) => uuid)).toEqual(['view-2']);
});
