import type { LazyModuleConfiguration } from '../contracts';

function makeElement(doc: Document, file: string): HTMLElement | null {
  const { pathname } = new URL(file, document.baseURI);
  if (pathname.endsWith('.js')) return Object.assign(doc.createElement('script'), { src: file });
  if (pathname.endsWith('.css')) return Object.assign(doc.createElement('link'), { rel: 'stylesheet', href: file });
  console.warn('Invalid file:', file);
  return null;
}

const urlOf = (element: HTMLElement) => element.getAttribute('src') ?? element.getAttribute('href');

/** Adds an element to the document's head. Resolves when its file was loaded, and rejects if that fails. */
const append = (doc: Document, element: HTMLElement) =>
  new Promise<void>((resolve, reject) => {
    element.addEventListener('load', () => resolve(), { once: true });
    element.addEventListener('error', () => reject(new Error(`${urlOf(element)} could not be loaded.`)), { once: true });
    doc.head.append(element);
  });

/** Adds the modules' scripts and style sheets in their order, one after the other if a module requires it. */
export async function loadFilesIntoDocument(doc: Document, modules: readonly LazyModuleConfiguration[]): Promise<void> {
  const elements = modules.flatMap(({ files }) => files).flatMap((file) => makeElement(doc, file) ?? []);
  if (!modules.some(({ serie }) => serie)) {
    await Promise.all(elements.map((element) => append(doc, element)));
    return;
  }
  for (const element of elements) await append(doc, element);
}
