import { vi } from 'vitest';

/** Scripts load, or fail, when the test says so. */
export function holdScripts() {
  const scripts: HTMLScriptElement[] = [];
  vi.spyOn(document.head, 'append').mockImplementation((script) => void scripts.push(script as HTMLScriptElement));
  return scripts;
}
