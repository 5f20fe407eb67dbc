/** Single sign-on of an organization. No identity provider is contacted: a local page stands in for it. */
import { escapeMarkup } from '../../src/shared/utils/html';
import { findByPassword, findUsers, openSession } from '../auth/accounts';
import { redirectWithToken } from '../auth/tokenCookie';
import { demandSecondFactor } from '../auth/twoFactor';
import { organizations } from '../db/tables';
import { caller, demandOwnPage } from '../http/caller';
import { failure, toFailure } from '../http/errors';
import { limitTries } from '../http/limits';
import { filledText, optional, text } from '../http/parameters';
import { plainPage, Reply } from '../http/replies';
import { route } from '../http/route';

const signInUrlOf = (organizationId: number) => `${caller().origin}/api/v1/auth/saml/organizations/${organizationId}`;

function findWithSaml(organizationId: string) {
  const organization = organizations.find(organizationId);
  if (!organization?.samlIsEnabled) throw failure('NOT_FOUND');
  return organization;
}

const signInPage = (organizationId: number, problem = '') =>
  plainPage(
    'Single sign-on',
    `<p>This page of the local server stands in for your organization's identity provider, which is not contacted.</p>
    <p role="alert">${escapeMarkup(problem)}</p>
    <form method="post" action="${escapeMarkup(signInUrlOf(organizationId))}/acs">
      <p><label>E-mail address or username <input name="emailOrUsername" autocomplete="username" required></label></p>
      <p><label>Password <input name="password" type="password" autocomplete="current-password" required></label></p>
      <p><label>2FA code, if you use one <input name="code" autocomplete="one-time-code"></label></p>
      <button>Continue</button> <a href="/login">Cancel</a>
    </form>`,
    { formTarget: caller().origin },
  );

export default [
  route('GET /api/v1/auth/saml', 'public', {
    query: { emailOrUsername: filledText },
    handle({ query }) {
      const organization = organizations.get(findUsers(query.emailOrUsername)[0]?.organizationId);
      // same error as for unknown names, so that it does not reveal who has an account
      if (!organization?.samlIsEnabled) throw failure('FORBIDDEN');
      return [{ samlUrl: signInUrlOf(organization.id) }];
    },
  }),

  route('GET /api/v1/auth/saml/organizations/:organizationId', 'public', {
    handle: ({ params }) => signInPage(findWithSaml(params.organizationId).id),
  }),

  route('POST /api/v1/auth/saml/organizations/:organizationId/acs', 'public', {
    takesForms: true,
    body: { emailOrUsername: text, password: text, code: optional(text) },
    handle({ params, body: { emailOrUsername, password, code } }) {
      demandOwnPage();
      const organization = findWithSaml(params.organizationId);
      try {
        // share the counter with password sign-in, so that this page allows no extra attempts
        const forgetTries = limitTries(`login ${emailOrUsername.trim().toLowerCase()}`, 10, 10);
        limitTries(`login from ${caller().ip}`, 5000, 10);
        const user = findByPassword(emailOrUsername, password);
        if (user?.organizationId !== organization.id) throw failure('PASSWORD_MISMATCH');
        demandSecondFactor(user.id, code);
        forgetTries();
        return redirectWithToken(openSession({ userId: user.id }), '/login');
      } catch (error) {
        if (!toFailure(error)) throw error;
        return signInPage(organization.id, 'Signing in failed. Check the name, the password and the code, or try again later.');
      }
    },
  }),

  // the identity provider is set up with this document, before single sign-on is turned on
  route('GET /api/v1/organizations/:organizationId/saml/metadata', 'public', {
    handle({ params }) {
      if (!/^\d{1,15}$/.test(params.organizationId)) throw failure('NOT_FOUND');
      const url = escapeMarkup(signInUrlOf(Number(params.organizationId)));
      return new Reply(
        `<?xml version="1.0"?>
<EntityDescriptor xmlns="urn:oasis:names:tc:SAML:2.0:metadata" entityID="${url}">
  <SPSSODescriptor protocolSupportEnumeration="urn:oasis:names:tc:SAML:2.0:protocol">
    <NameIDFormat>urn:oasis:names:tc:SAML:1.1:nameid-format:emailAddress</NameIDFormat>
    <AssertionConsumerService index="0" Binding="urn:oasis:names:tc:SAML:2.0:bindings:HTTP-POST" Location="${url}/acs"/>
  </SPSSODescriptor>
</EntityDescriptor>`,
        { 'content-type': 'application/xml' },
      );
    },
  }),
];
