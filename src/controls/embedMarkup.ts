import { escapeMarkup } from '../shared/utils/html';
export const writeAttributes = (attributes: Record<string, string | null | undefined>) =>
  Object.entries(attributes)
    .filter(([, value]) => value !== null && value !== undefined)
    .map(([name, value]) => `${name}="${escapeMarkup(value as string)}"`)
    .join(' ');

export const writeLink = (attributes: Record<string, string | null | undefined>, text: string) =>
  `<a ${writeAttributes(attributes)}>${escapeMarkup(text)}</a>`;

const frameRights = 'allow-scripts allow-popups allow-popups-to-escape-sandbox allow-forms allow-presentation';
const toLength = (value: string | null) => (/^\d+%?$/.test(value ?? '') ? value : null);

/**
 * Frames from other sites can use their own origin's storage. Frames from our own origin cannot, since they would have access to
 * the user's data.
 */
function writeFrame(url: URL, size: { width?: string | null; height?: string | null }, ownOrigin: string): string {
  const rights = url.origin === ownOrigin ? frameRights : `${frameRights} allow-same-origin`;
  const attributes = {
    class: 'tavrin-embed-frame',
    src: url.href,
    ...size,
    sandbox: rights,
    referrerpolicy: 'strict-origin',
    loading: 'lazy',
  };
  return `<iframe ${writeAttributes(attributes)} allowfullscreen></iframe>`;
}

/** Returns a frame that runs any markup without access to the page and the user's data. */
export function writeSandbox(snippet: string, ownOrigin: string): string {
  const src = `${ownOrigin}/embed.html#${encodeURIComponent(snippet)}`;
  const attributes = { class: 'tavrin-embed-frame tavrin-embed-frame--sandbox', src, sandbox: frameRights, loading: 'lazy' };
  return `<iframe ${writeAttributes(attributes)}></iframe>`;
}

/**
 * Makes the embed code of another site safe. A single frame is built again with known attributes, and everything else runs in a
 * sandbox.
 */
export function secureSnippet(snippet: string, ownOrigin: string): string {
  const { body, head } = new DOMParser().parseFromString(snippet, 'text/html');
  const [only] = body.children;
  if (only?.localName === 'iframe' && body.childElementCount === 1 && !head.childElementCount && !body.textContent?.trim()) {
    const url = URL.parse(only.getAttribute('src') ?? '');
    const size = { width: toLength(only.getAttribute('width')), height: toLength(only.getAttribute('height')) };
    if (url?.protocol === 'https:') return writeFrame(url, size, ownOrigin);
  }
  return writeSandbox(snippet, ownOrigin);
}

/** Follows the content heights that frames report. Only messages from our own sandbox frames are accepted. */
export function followFrameHeights(): void {
  addEventListener('message', ({ data, source }) => {
    const height = Number(data?.tavrinEmbedHeight);
    if (!(height > 0)) return;
    const frames = document.querySelectorAll<HTMLIFrameElement>('.tavrin-embed-frame--sandbox');
    const frame = [...frames].find(({ contentWindow }) => contentWindow === source);
    if (frame) frame.style.height = `${Math.min(height, 2000)}px`;
  });
}
