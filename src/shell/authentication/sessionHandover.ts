import { baseHostOf, isEditionUrl, isLocalBase } from '../../shared/hosts';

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
