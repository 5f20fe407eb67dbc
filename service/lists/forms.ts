import { CODES, type FormControl, type FormSettings, type List, type ListEntry } from '../../src/shared/records';
import { getPrimaryKey } from '../../src/shared/utils/entryMatchers';
import { getConfirmationEmailTemplatePlaceholderRegex, getDefaultFormConfirmationEmailTemplate } from '../../src/shared/utils/html';
import { sendMail } from '../activity/mails';
import { demandCaptcha } from '../auth/captcha';
import { isEmptyValue } from '../entries/values';
import { makeValueTexts } from '../entries/valueTexts';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { categoryOf, visibleElements } from './elements';
import { views, visibleViews } from './views';

/** The form of a list with that id, if the caller may see it. */
export function findForm(listId: number, allId: string): FormSettings {
  const view = found(views.find(allId));
  const isForm = view.type === CODES.viewTypes.FORM && visibleViews({ listId }).some(({ id }) => id === view.id);
  if (!isForm) throw failure('NOT_FOUND');
  return view.settings as FormSettings;
}

const solved = new WeakSet<object>();

/** Visitors prove that they are people, once for all that a request holds. */
export function demandFormCaptcha({ captcha = CODES.captchaOptions.tavrin }: FormSettings): void {
  const { user, session, captcha: given } = caller();
  if (user || session || captcha === CODES.captchaOptions.none || solved.has(given)) return;
  demandCaptcha(given.key, given.solution, { use: true });
  solved.add(given);
}

const isAsked = ({ visibility = 'visible' }: FormControl) => visibility === 'visible' || visibility === 'formOnly';

/** Controls that everybody comes past: where answers decide how it goes on, only the client knows the way. */
function certainControls({ pages = [] }: FormSettings): FormControl[] {
  const passed = new Set<(typeof pages)[number]>();
  let page = pages.at(0);
  while (page && !passed.has(page) && !(page.conditionalLogic as unknown[] | undefined)?.length) {
    passed.add(page);
    if (page.isSubmitPage) break;
    const { nextPageKey } = page;
    page = nextPageKey ? pages.find(({ key }) => key === nextPageKey) : pages[pages.indexOf(page) + 1];
  }
  return [...passed].flatMap(({ controls }) => controls);
}

export function demandAnswers(list: List, form: FormSettings, given: Readonly<Record<string, unknown>>): void {
  const elements = visibleElements(list.id);
  for (const control of certainControls(form)) {
    const element = elements.find(({ id }) => id === control.elementId);
    // a slider that nobody has touched has no value, and the client lets it pass
    if (!control.required || !element || !isAsked(control) || control.uiType === 'range') continue;
    if (isEmptyValue(given[`${element.uuid}_${getPrimaryKey(categoryOf(element))}`]))
      throw failure('API_VALIDATION_FAILED', `"${control.title || element.name}" needs an answer.`);
  }
}

const isInMail = ({ visibility = 'visible' }: FormControl) => visibility === 'visible' || visibility === 'confirmationEmailOnly';
const texts: Record<string, string> = { 'CHECKOUT.SUMMARY': 'Summary' };
const isAddress = (text: string) => /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(text);

/** Mails what was answered to those whom the form names, and to whoever left an address for it. */
export function mailConfirmations(list: List, form: FormSettings, entry: ListEntry): void {
  const { textOf } = makeValueTexts();
  const elements = visibleElements(list.id);
  const answers = (form.pages ?? []).flatMap(({ controls }) =>
    controls.flatMap((control) => {
      const element = elements.find(({ id }) => id === control.elementId);
      return element ? [{ control, title: control.title || element.name, text: textOf(element, entry) }] : [];
    }),
  );
  const typed = answers.filter(({ control }) => control.sendConfirmationEmail).map(({ text }) => text.trim());
  const receivers = new Set([form.confirmationEmail ?? [], typed].flat(2).filter(isAddress));
  if (!receivers.size) return;

  const shown = answers.filter(({ control }) => isInMail(control));
  const values = new Map(shown.map(({ title, text }) => [title, text]));
  values.set('SuccessPageTitle', form.successPage?.title || 'Thank you');
  values.set('SuccessPageContent', form.successPage?.text || 'Your answers have arrived.');
  values.set('FormSummary', shown.map(({ title, text }) => `${title}: ${text}`).join('\n'));
  const fill = (template: string) =>
    template.replace(getConfirmationEmailTemplatePlaceholderRegex(), (whole, name: string) => values.get(name) ?? whole);
  const { title, text } = form.confirmationEmailTemplate ?? getDefaultFormConfirmationEmailTemplate((id) => texts[id] ?? id);
  for (const receiver of receivers) sendMail(receiver, fill(title), fill(text));
}
