import { vi } from 'vitest';

/** Intercepts scripts, so that the test determines when they load or fail. */
export function holdScripts() {
  const scripts: HTMLScriptElement[] = [];
  vi.spyOn(document.head, 'append').mockImplementation((script) => void scripts.push(script as HTMLScriptElement));
  return scripts;
}
