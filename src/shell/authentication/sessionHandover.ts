import { baseHostOf, isEditionUrl, isLocalBase } from '../../shared/hosts';

/**
 * The editions share a sign-in through the cookie of their base host, but browsers share no cookie between the subdomains of
 * `localhost`. So a page that was opened from another edition first goes back there, and the server returns it with the cookie.
 * It then comes from itself, which ends the round. Null when the page can start.
 */
export function getHandoverUrl({ href, referrer, isInFrame }: { href: string; referrer: string; isInFrame: boolean }): string | null {
  const { origin, host } = new URL(href);
  if (isInFrame || !isLocalBase(baseHostOf(host)) || !isEditionUrl(href, origin) || !isEditionUrl(referrer, origin)) return null;
  const source = new URL(referrer).origin;
  return source === origin ? null : `${source}/api/v1/auth/handover?to=${encodeURIComponent(href)}`;
}
