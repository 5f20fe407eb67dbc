import { vi } from 'vitest';
import '../dialogs';
import '../shortcuts';
import './allWidgets';
import type { Injectables } from '../../framework/injectables';
import { activateLazyModule } from '../../framework/modules';
import { dialogKit } from './dialogs';

/** Returns the visible text, with a space between separate elements. */
// biome-ignore lint/performance/useDomNodeTextContent: the text alone runs together
const textOf = (element: HTMLElement) => element.innerText.replace(/\s+/g, ' ').trim();

/** Opens the lazy dialogs that the test has imported, and provides functions to use them. */
export function lazyDialogKit(provide: Parameters<typeof dialogKit>[0] = {}, modules: string[] = []) {
  const kit = dialogKit(provide);
  kit.injector.loadNewModules(modules);
  activateLazyModule(kit.injector, 'tavrin.dialogs');
  const box = (): JQLite => kit.boxes().last();

  return {
    ...kit,
    get: <Name extends keyof Injectables>(name: Name): Injectables[Name] => kit.injector.get(name) as Injectables[Name],
    box,
    /** Returns the texts of the visible rows. */
    rows: () => [...box().find('.tavrin-ui-list__row')].map(textOf).filter(Boolean),
    texts: (selector: string) => [...box().find(selector)].map(textOf),
    click(selector: string) {
      const [element] = box().find(selector);
      if (!element) throw new Error(`Nothing matches ${selector}`);
      element.click();
      kit.digest();
    },
    clickRow(text: string) {
      const row = [...box().find('.tavrin-ui-list__row')].find((element) => textOf(element).includes(text));
      if (!row) throw new Error(`There is no row "${text}"`);
      (row as HTMLElement).click();
      kit.digest();
    },
    type(text: string) {
      const field = box().find('input')[0] as HTMLInputElement;
      field.value = text;
      field.dispatchEvent(new Event('input', { bubbles: true }));
      kit.digest();
    },
    /** Runs digests until the expectation is true. */
    until: (expectation: () => void) =>
      vi.waitFor(() => {
        kit.digest();
        expectation();
      }),
    /** Records the result of a dialog's promise. */
    follow(promise: PromiseLike<unknown>) {
      const outcome: { result?: unknown; reason?: unknown } = {};
      promise.then(
        (result) => void Object.assign(outcome, { result }),
        (reason) => void Object.assign(outcome, { reason }),
      );
      return outcome;
    },
  };
}
