export const popupSize = { width: 650, height: 550 };

/** Not through `$http`, whose interceptor would send the user's own access token to the outside service. */
export async function getFromOutside<Result>(url: string, headers: Record<string, string> = {}): Promise<Result> {
  const response = await fetch(url, { headers, credentials: 'omit' });
  if (!response.ok) throw new Error(`The request failed with status ${response.status}.`);
  return response.json();
}

/** A popup may post anything. */
export function demandToken(token: unknown, message = 'Token was empty'): string {
  if (typeof token !== 'string' || !token) throw new Error(message);
  return token;
}
