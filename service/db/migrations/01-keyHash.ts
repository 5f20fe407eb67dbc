import { hashKey, type Step, serviceKey, wrongKey } from '../database';
import { signWith, unsealWith } from '../sealing';

/** Stores which key the database needs, after comparing it with what was encrypted or signed there. */
export const storeKeyHash: Step = (database) => {
  database.exec('CREATE TABLE IF NOT EXISTS keys (hash TEXT NOT NULL)');
  // The stored hash has been compared already. If the key was once made anew, older secrets do not fit it.
  if (database.prepare('SELECT hash FROM keys').get()) return;
  const key = serviceKey();
  const read = (table: string, columns: string) => database.prepare(`SELECT ${columns} FROM "${table}" ORDER BY id DESC LIMIT 1000`).all();
  const opens = (text: string) => {
    try {
      return unsealWith(key, text) !== undefined;
    } catch {
      return false;
    }
  };
  const sealed = [read('users', "data ->> 'sealedApiKey' AS text"), read('organizations', "data ->> 'sealedScimSecret' AS text")];
  const proofs = [
    ...sealed.flat().flatMap(({ text }) => (text ? [opens(text)] : [])),
    ...read('mails', "data ->> 'to' AS email, data ->> 'link' AS link").flatMap(({ email, link }) => {
      const [, timestamp, hash] = /\/emails\/verify\/\w+\/(\d+)\/([\w-]+)/.exec(link ?? '') ?? [];
      return hash ? [signWith(key, ['verify', email, timestamp]) === hash] : [];
    }),
  ];
  if (proofs.length && !proofs.includes(true)) throw wrongKey();
  database.prepare('INSERT INTO keys VALUES (?)').run(hashKey(key));
};
