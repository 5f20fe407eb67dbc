import { baseHostOf, isEditionUrl, isLocalBase } from '../../shared/hosts';
import { handoverCookie } from '../../shared/signInCookies';

/**
 * Editions share the sign-in through a cookie of their base host, but browsers do not share cookies between subdomains of
 * `localhost`. So a page that was opened from another edition first returns there, and the server redirects back with the cookie. The
 * referrer is then the page itself, which prevents a loop. Returns null if the page can start.
 */
export function getHandoverUrl({ href, referrer, isInFrame }: { href: string; referrer: string; isInFrame: boolean }): string | null {
  const { origin, host } = new URL(href);
  if (isInFrame || !isLocalBase(baseHostOf(host)) || !isEditionUrl(href, origin) || !isEditionUrl(referrer, origin)) return null;
  const source = new URL(referrer).origin;
  return source === origin ? null : `${source}/api/v1/auth/handover?to=${encodeURIComponent(href)}`;
}

/** Starts the handover. Only the browser that has the cookie gets the sign-in: the other links of this kind could come from anybody. */
export function beginHandover(handoverUrl: string): void {
  const key = crypto.randomUUID();
  // biome-ignore lint/suspicious/noDocumentCookie: the other interface is asynchronous, and the page is left now
  document.cookie = `${handoverCookie}=${key}; Path=/api/v1/auth/handover; SameSite=Lax; Max-Age=60`;
  location.replace(`${handoverUrl}&key=${key}`);
}
