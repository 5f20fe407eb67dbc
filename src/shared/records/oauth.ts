import type { Stamp } from './scalars';

export interface OAuthClient {
  id: number;
  name: string;
  url: string | null;
  privacyPolicyUrl: string | null;
  termsOfServiceUrl: string | null;
  redirectUri: string;
  isPublic: boolean;
  isFirstParty: boolean;
  created_at: Stamp;
}

/** The secret is only shown once, and stored as a hash. */
export interface OAuthCredentials {
  clientId: string;
  clientSecret: string;
}

export interface OAuthRequest {
  client: Pick<OAuthClient, 'id' | 'name' | 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl' | 'isFirstParty'>;
  /** "none" means that the user must not be asked. */
  prompt: string;
  hasExistingToken: boolean;
  redirectUri: string;
}

export interface OAuthTokens {
  access_token: string;
  token_type: 'Bearer';
  /** In seconds. */
  expires_in: number;
  refresh_token: string;
}

export type ConnectedApp = Pick<OAuthClient, 'id' | 'name' | 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl'> & { connected_at: Stamp };
