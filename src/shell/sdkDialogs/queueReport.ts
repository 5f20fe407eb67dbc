import type { Connection, QueuedAction } from '../contracts';

const secret = /password|token|captcha|secret/i;

/** Masks passwords, tokens and other secrets, so that they are never sent by e-mail. */
const maskSecrets = (key: string, value: unknown) => (secret.test(key) && value !== null && value !== '' ? '***' : value);

const toReadableText = (value: unknown) => JSON.stringify(value, maskSecrets, 2);

interface Parts {
  appName: string;
  userName: string;
  queue: readonly QueuedAction[];
  connection: Connection;
}

/** Creates the text of an e-mail to the support team about changes that cannot be sent. */
export const describeQueue = ({ appName, userName, queue, connection }: Parts) => ({
  subject: `Unsynchronized Changes in ${appName}`,
  body: [
    'Dear Tavrin Support Team,\n\n',
    `I am experiencing an issue with unsychronized changes in ${appName}.\n\n`,
    '=== Please describe your issue below ===\n\n\n',
    `These are all the changes that are not synchronized, yet:\n${toReadableText(queue)}\n\n`,
    `Connection:\n${toReadableText(connection)}\n\n`,
    `Cheers,\n${userName}`,
  ].join(''),
});
