/**
 * Adds script elements to the page and shares one promise per URL. A caller that asks again gets
 * that same promise, pending or fulfilled, and its own `patience` and `attributes` have no effect.
 */
const loads = new Map<string, Promise<void>>();

/** Loads a third-party script once for all callers. After a failure, the next call tries again. */
export function loadScript(url: string, { patience = 30_000, attributes = {} as Record<string, string> } = {}): Promise<void> {
  const known = loads.get(url);
  if (known) return known;

  const script = Object.assign(document.createElement('script'), { src: url, async: true });
  for (const [name, value] of Object.entries(attributes)) script.setAttribute(name, value);
  const load = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(`${new URL(url, document.baseURI).host} did not answer.`));
    const timer = setTimeout(fail, patience);
    script.addEventListener('load', () => resolve());
    script.addEventListener('error', fail);
    for (const event of ['load', 'error']) script.addEventListener(event, () => clearTimeout(timer));
  });
  loads.set(url, load);
  // The timeout ends here too. A script that loads after it can no longer fulfil the rejected
  // promise.
  load.catch(() => {
    loads.delete(url);
    script.remove();
  });
  document.head.append(script);
  return load;
}
