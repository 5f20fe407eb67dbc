/*
 * Draws the whole widget gallery with a few stubbed services, opens the sample toasts or dialogs
 * behind one button, and checks every control that is not hidden for a name. Errors logged to the
 * console meanwhile fail the test.
 */
import { expect, test, vi } from 'vitest';
import { dialogKit } from '../testing/dialogs';
import { draw, wait } from '../testing/kit';
import '../dialogs';
import '../shortcuts';
import '../testing/allWidgets';
import 'virtual:tavrin:folder:/src/ui/gallery';

const controls = 'button, input, a, [role=button], [role=checkbox], [role=switch], [role=slider], [role=tab], [role=textbox]';

/** Returns the accessible name of the control. */
function nameOf(control: Element) {
  // Only form controls have labels; links and other elements fall back to an empty list.
  const labels = [...((control as HTMLInputElement).labels ?? [])].map((label) => label.textContent);
  const labelledBy = document.getElementById(control.getAttribute('aria-labelledby') ?? '')?.textContent;
  // The first name that is not blank wins, so a button with just an icon is named by its title.
  return [control.getAttribute('aria-label'), labelledBy, ...labels, control.textContent, control.getAttribute('title')].find((name) =>
    name?.trim(),
  );
}

test('renders all widgets of the gallery without errors, and every control has a name', async () => {
  // Has to be set before drawing, so that errors of the first rendering count.
  const error = vi.spyOn(console, 'error');
  const { injector } = dialogKit({
    $state: { go: vi.fn() },
    SoundService: { canRecordAudio: () => true },
    TavrinFileService: { onFilesPasted: () => () => {}, shouldPastedTextBeIgnored: () => false },
    tavrinLazyLoad: { makeDialog: () => () => null },
  });
  // The gallery is registered on this module, so it must be loaded before the element is compiled.
  (injector as any).loadNewModules(['tavrin.debug']);
  injector.get('utils').getPlainTextValueOfContentEditableElement = ({ element }: any) => element.text();
  const { element, digest, release } = draw(injector, '<div><tavrin-widget-gallery></tavrin-widget-gallery></div>');
  element.find('button:contains("One of each kind")')[0].click();
  digest();
  await wait(50);

  const found = element.find(controls).filter(':not([hidden])').toArray();
  // Without a minimum, the next check would also pass if nothing had been rendered.
  expect(found.length).toBeGreaterThan(40);
  expect(found.filter((control) => !nameOf(control)).map(({ outerHTML }) => outerHTML)).toEqual([]);
  expect(error.mock.calls).toEqual([]);
  release();
});
