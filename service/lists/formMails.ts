import MarkdownIt from 'markdown-it';
import {
  CODES,
  type FormControl,
  type FormSettings,
  type List,
  type ListElement,
  type ListEntry,
  type TextType,
} from '../../src/shared/records';
import {
  escapeMarkup,
  getConfirmationEmailTemplatePlaceholderRegex,
  getDefaultFormConfirmationEmailTemplate,
} from '../../src/shared/utils/html';
import { toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { memberGrantOf } from '../access/rights';
import { sendMail } from '../activity/mails';
import { findRecipient } from '../auth/accounts';
import { users } from '../db/tables';
import { toEntries, toEntry, visibleOf } from '../entries/responses';
import type { StoredEntry } from '../entries/store';
import { makeValueTexts } from '../entries/valueTexts';
import { attempt, seenBy } from '../http/caller';
import { defaultName } from './defaultNames';
import { isVisible, visibleElements } from './elements';
import { controlsOf } from './forms';

interface MailPart {
  text: string;
  textType?: TextType;
}

const markdown = new MarkdownIt({ breaks: true, linkify: true });

/** HTML typed by an author is sent as plain text, since mails are shown without a sanitizer. */
const toHtml = ({ text, textType }: MailPart) =>
  textType === CODES.textTypes.MARKDOWN ? markdown.render(text) : escapeMarkup(toLines({ text, textType })).replaceAll('\n', '<br>');

const toLines = ({ text, textType }: MailPart) => toPlainLines(text, textType);

/** Placeholders are filled in after the conversion, and their values are never treated as markup: visitors type them. */
function fillMail({ text, textType }: MailPart, convert: (part: MailPart) => string, values: ReadonlyMap<string, MailPart>): string {
  const held: string[] = [];
  const masked = text.replace(getConfirmationEmailTemplatePlaceholderRegex(), (whole, name) => {
    held.push(convert(values.get(name) ?? { text: whole }));
    return `\ue000${held.length - 1}\ue001`;
  });
  return convert({ text: masked, textType }).replace(/(<p>)?\ue000(\d+)\ue001(<\/p>)?/g, (_whole, start = '', index, end = '') => {
    const part = held[Number(index)] ?? '';
    // paragraphs cannot be nested
    return start && end && part.startsWith('<') ? part : start + part + end;
  });
}
const toMailText = (template: MailPart, values: ReadonlyMap<string, MailPart>) => fillMail(template, toLines, values);
const toMailHtml = (template: MailPart, values: ReadonlyMap<string, MailPart>) => fillMail(template, toHtml, values);

const isInMail = ({ visibility = 'visible' }: FormControl) => visibility === 'visible' || visibility === 'confirmationEmailOnly';
const isAddress = (text: unknown) => typeof text === 'string' && /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(text);

interface Question {
  control: FormControl;
  element: ListElement;
  title: string;
  isWithheld?: boolean;
}

/** Writes the mail in the language and with the formats of the caller. */
function writeMail(list: List, form: FormSettings, questions: readonly Question[], entry: ListEntry, withTimezone: boolean) {
  const { textOf } = makeValueTexts({ list, withTimezone });
  const shown = questions
    .filter(({ control }) => isInMail(control))
    .map(({ element, title, isWithheld }) => ({ title, text: isWithheld ? '' : textOf(element, entry) }));
  const { title: successTitle, text: successText, textType: successType = CODES.textTypes.MARKDOWN } = form.successPage ?? {};
  const values = new Map<string, MailPart>(shown.map(({ title, text }) => [title, { text }]));
  values.set('SuccessPageTitle', { text: successTitle || defaultName('Thank you') });
  values.set('SuccessPageContent', { text: successText || defaultName('Your answers have arrived.'), textType: successType });
  // without the questions on pages that the submitter did not see
  const summary = shown.flatMap(({ title, text }) => (text ? `${title}: ${text}` : [])).join('\n');
  values.set('FormSummary', { text: summary });
  const template = { ...getDefaultFormConfirmationEmailTemplate(() => defaultName('Summary')), ...form.confirmationEmailTemplate };
  const title = template.title.replace(getConfirmationEmailTemplatePlaceholderRegex(), (whole, name) => values.get(name)?.text ?? whole);
  return { title, text: toMailText(template, values), html: toMailHtml(template, values) };
}

/** Mails the answers of a submitted form to the recipients that the form names, and to the e-mail address that the submitter left. */
export function mailConfirmations(list: List, form: FormSettings, stored: StoredEntry): void {
  const entry = toEntry(stored);
  const elements = visibleElements(list.id);
  const questions = controlsOf(list, form).flatMap((control) => {
    const element = elements.find(({ id }) => id === control.elementId);
    return element ? [{ control, element, title: control.title || element.name }] : [];
  });
  const { textOf } = makeValueTexts({ list });
  const typed = questions.flatMap(({ control, element }) => (control.sendConfirmationEmail ? textOf(element, entry).trim() : []));
  for (const receiver of new Set([form.confirmationEmail ?? [], typed].flat(2).filter(isAddress))) {
    const user = users.get(findRecipient(receiver)?.userId);
    // members get only what the list shows them, apart from their own answers
    const grant = user && !typed.includes(receiver) ? memberGrantOf({ userId: user.id, mayReturn: true }, list) : null;
    const seen = questions.map((question) => ({ ...question, isWithheld: grant !== null && !isVisible(question.element, grant) }));
    attempt(`The mail about the form entry ${entry.id}`, () => {
      const isReader = user && grant?.permissions.includes('getListEntries');
      const [answers] = isReader ? seenBy(user, () => toEntries(list.id, visibleOf(list.id, [stored]))) : [entry];
      if (!answers) return;
      const write = (withTimezone: boolean) => writeMail(list, form, seen, answers, withTimezone);
      const { title, text, html } = user?.registered_at ? seenBy(user, () => write(false)) : write(true);
      sendMail(receiver, title, text, undefined, { html });
    });
  }
}
