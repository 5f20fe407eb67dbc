import type { Pending } from '../framework/standIns';

/** What the shell promises and does not do yet. Whoever builds it deletes the line. */
export default {
  AuthenticationService: { meanwhile: 'Nobody can sign in.' },
  SharedAppLogic: { meanwhile: 'Editions, lists and workspaces have no names.' },
  TavrinStore: { meanwhile: 'The page has no data.' },
  TavrinUrlService: { meanwhile: 'Links lead nowhere.' },
  ThirdPartyAuthenticationService: { meanwhile: 'Other accounts cannot be used to sign in.' },
  appConfig: { meanwhile: 'Editions cannot differ.' },
  tavrin: { meanwhile: 'The page has no data.' },
  tavrinLazyLoad: { meanwhile: 'Nothing loads on demand.' },
} satisfies Pending;
