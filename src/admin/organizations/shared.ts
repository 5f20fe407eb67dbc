import { isCancel } from '../../binding/ignoreCancel';
import type { AdminOrganization } from '../../shared/records';

export const joinEmails = (person?: { emails: { email: string }[] }) => person?.emails.map(({ email }) => email).join(', ') ?? '';

export const ownerOf = ({ users }: AdminOrganization) => users.find(({ roleId }) => roleId === 'organizationOwner');

/** Wraps operations that the operator can cancel, and whose errors were already shown in a toast. */
export const operation =
  <Values extends unknown[]>(run: (...values: Values) => Promise<void>) =>
  (...values: Values) =>
    run(...values).catch((error) => {
      if (!isCancel(error)) console.warn(error);
    });
