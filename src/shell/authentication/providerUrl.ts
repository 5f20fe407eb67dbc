import { omit } from 'lodash-es';
import type { ThirdPartyAuthentication } from '../../files/contracts';
import type { TavrinUrlService } from '../contracts';

/** The URL at which a phone or desktop app starts a sign-in through another provider, which ends at `returnUrl`. */
export function getProviderUrl(urls: TavrinUrlService, { url, query, nextState }: ThirdPartyAuthentication, returnUrl: string) {
  const redirectUrl = nextState ? `${returnUrl}${urls.stringifyQuery({ nextState })}` : returnUrl;
  return `${url}${urls.stringifyQuery({ redirectUrl, ...omit(query, 'redirectUrl') })}`;
}
