/*
 * Renders small templates with portals and hosts and checks which content each host shows. The
 * tests change observables, run a digest and read the DOM, so they cover the directives together
 * with the service behind them. Each one releases its page at the end, and the last one also
 * checks what the service still holds after that.
 */
import { expect, test, vi } from 'vitest';
import { draw, testInjector } from '../framework/testing';
import './testing/all';
import { ObservableValue } from './observableValue';

const injector = testInjector({ modules: ['tavgular'] });

test('a host shows the portal with the highest priority, or else its own content', () => {
  const shown$ = ObservableValue<string[]>([]);
  const page = draw(
    injector,
    `<main><tav-portal-host key="place">own</tav-portal-host>
      <i tav-repeat="text$ in shown$"><tav-portal key="place" priority="{{text$.getValue() === 'high' ? 5 : 0}}"><b tav-bind="text$"></b></tav-portal></i></main>`,
    { shown$ },
  );
  const text = () => page.element.find('tav-portal-host').text();
  const shownFor = (portals: string[]) => {
    shown$.setValue(portals);
    page.digest();
    return text();
  };
  expect(text()).toBe('own');
  expect(shownFor(['first'])).toBe('first');
  // With equal priorities the portal added last wins, so "second" replaces "first" although both
  // have priority 0.
  expect(shownFor(['first', 'second'])).toBe('second');
  expect(shownFor(['first', 'second', 'high'])).toBe('high');
  // "late" is added last but has priority 0, so it is sorted before "high" with 5 and stays
  // hidden.
  expect(shownFor(['first', 'second', 'high', 'late'])).toBe('high');
  expect(shownFor(['first'])).toBe('first');
  expect(shownFor([])).toBe('own');
  page.release();
});

test('the content keeps its bindings, typed text and focus, also when it moves to another host', () => {
  const isFirst$ = ObservableValue(true);
  const label$ = ObservableValue('a');
  const others$ = ObservableValue(false);
  const page = draw(
    injector,
    `<main><tav-portal key="place" priority="1"><input tav-attr="{title: label$}"></tav-portal>
      <header tav-if="isFirst$"><tav-portal-host key="place"></tav-portal-host></header>
      <footer tav-if="!isFirst$"><tav-portal-host key="place"></tav-portal-host></footer>
      <i tav-if="others$"><tav-portal key="place">other</tav-portal></i></main>`,
    { isFirst$, label$, others$ },
  );
  const input = page.element.find('header input')[0] as HTMLInputElement;
  input.value = 'typed';
  input.focus();
  // The new portal has priority 0 and the input has 1, so the host must leave the input untouched.
  // Appending the same node again would already take the focus away.
  others$.setValue(true);
  page.digest();
  expect(document.activeElement).toBe(input);

  isFirst$.setValue(false);
  label$.setValue('b');
  page.digest();
  // The same element must arrive in the other host, not a new copy, or the typed text would be
  // lost.
  expect(page.element.find('footer input')[0]).toBe(input);
  expect([input.value, input.title]).toEqual(['typed', 'b']);
  page.release();
});

test('namespaces separate equal keys, and are removed after their content', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const page = draw(
    injector,
    `<main><tav-portal-host key="place">global</tav-portal-host>
      <section tav-portal-namespace="'dialog'"><tav-portal-host key="place">own</tav-portal-host><tav-portal key="place">inside</tav-portal>
        <tav-portal key="place" use-global-namespace>outside</tav-portal></section>
      <tav-portal key="place" namespace="unknown">nowhere</tav-portal><tav-portal>without a key</tav-portal></main>`,
  );
  const texts = page.element
    .find('tav-portal-host')
    .get()
    .map((host) => host.textContent);
  expect(texts).toEqual(['outside', 'inside']);
  // The portal with an unknown namespace is dropped silently; only the missing key is reported.
  expect(errors.mock.calls).toEqual([['tavPortal: key is required']]);

  const { isNamespaceAvailable, getPortals$ } = injector.get('TavPortalService');
  page.release();
  // The namespace outlives the release by one timeout, because the portals and hosts inside still
  // need its lists while they are removed.
  expect(isNamespaceAvailable('dialog')).toBe(true);
  await vi.waitFor(() => expect(isNamespaceAvailable('dialog')).toBe(false));
  expect(getPortals$({ key: 'place' }).getValue()).toEqual([]);
  expect(() => getPortals$({ key: 'place', namespace: 'dialog' })).toThrow('Namespace not registered');
  errors.mockRestore();
});
