import type { ListElement } from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { lists, users } from '../db/tables';
import { makeEntry } from '../entries/changes';
import { storeFile } from '../files/files';
import { seenBy } from '../http/caller';
import { failure } from '../http/errors';
import type { Upload } from '../http/route';
import { allElementsOf, categoryOf, isVisible } from './elements';
import { findLinkHolders } from './linkSecrets';

export interface InboundMail {
  to: string;
  from: string;
  subject: string;
  text: string;
  attachment?: Upload;
}

/** Hashes were timestamps once, which can be guessed. They work only with the user name. */
const isTimestamp = (hash: string) => hash.length <= 9;

/** Parses `creator[+assignee]+listId+hash@host`. Every failure gives the same error, so that nobody can probe for valid addresses. */
function readAddress(address: string) {
  const [, creatorName = '', assigneeName, listId, hash = ''] = /^([^+@]+)(?:\+([^+@]+))?\+(\d{1,9})\+(\w+)@/.exec(address.trim()) ?? [];
  const list = listId ? lists.get(Number(listId)) : undefined;
  const settings = list?.settings?.emails;
  const holders = users.where({ id: findLinkHolders(list, 'emails', hash) });
  // the creator can have another user name by now
  const creator = holders.length === 1 && !isTimestamp(hash) ? holders[0] : holders.find(({ username }) => username === creatorName);
  const grant = list && creator && grantOf({ userId: creator.id }, 'list', list.id);
  if (!settings || !grant) throw failure('NOT_FOUND', 'No list takes mail at this address.');
  const assignee = assigneeName ? users.first({ username: assigneeName }) : undefined;
  return { list, settings, creator, grant, assignee: assignee && grantOf({ userId: assignee.id }, 'list', list.id) ? assignee : undefined };
}

/** Creates an entry from a mail, on behalf of the member to whom the e-mail address belongs. */
export function receiveMail({ to, from, subject, text, attachment }: InboundMail): void {
  const { list, settings, creator, grant, assignee } = readAddress(to);

  seenBy(creator, () => {
    const values: Record<string, unknown> = {};
    /** `byCategory` returns the value for each type of field that can store this part of the mail. */
    function put(mailField: string, byCategory: Record<string, (element: ListElement) => Record<string, unknown>>) {
      // an archived field keeps its part of the mail, and shows it when it is restored
      const element = allElementsOf(list.id).find(({ id }) => id === settings.elementIds?.[mailField]);
      if (!element || !isVisible(element, grant)) return;
      for (const [suffix, value] of Object.entries(byCategory[categoryOf(element).name]?.(element) ?? {}))
        values[`${element.uuid}_${suffix}`] = value;
    }
    const plainText = (content: string) => () => ({ text: content, textType: 'plain' });

    put('subject', { Textfield: plainText(subject) });
    put('body', { Textfield: plainText(text) });
    if (from) put('sender', { Textfield: plainText(from), Link: () => ({ link: `mailto:${from}` }) });
    put('date', { Date: () => ({ date: new Date().toISOString(), hasTime: true }) });
    if (assignee) put('assignTo', { Persons: () => ({ persons: [assignee.id] }) });
    if (attachment && grant.permissions.includes('createListFiles')) {
      put('attachments', { Files: ({ id }) => ({ files: [storeFile(attachment, { listId: list.id, elementId: id }).id] }) });
    }
    makeEntry(list, grant, { ...values, sortOrder: settings.position === 'bottom' ? 'highest' : 'lowest' });
  });
}
