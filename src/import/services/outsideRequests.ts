export const popupSize = { width: 650, height: 550 };

/** Does not use `$http`, whose interceptor would send the user's access token to the external service. */
export async function getFromOutside<Result>(url: string, headers: Record<string, string> = {}): Promise<Result> {
  const response = await fetch(url, { headers, credentials: 'omit' });
  if (!response.ok) throw new Error(`The request failed with status ${response.status}.`);
  return response.json();
}

/** Checks the token, because a pop-up can post any value. */
export function requireToken(token: unknown, message = 'Token was empty'): string {
  if (typeof token !== 'string' || !token) throw new Error(message);
  return token;
}
