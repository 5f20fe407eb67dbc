import { pickBy } from 'lodash-es';
import { CODES, type FormControl, type FormSettings, type List } from '../../src/shared/records';
import { getPrimaryKey } from '../../src/shared/utils/filters/entryMatchers';
import { toPlainText } from '../../src/shared/utils/plainText';
import { demandCaptcha } from '../auth/captcha';
import { now } from '../db/database';
import { views } from '../db/tables';
import type { GivenEntry } from '../entries/changes';
import { isEmptyValue } from '../entries/values';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { allElementsOf, categoryOf, elementsOf, visibleElements } from './elements';
import { visibleViews } from './views';

/** Finds a form of a list, if the caller may see it. */
export function findForm(listId: number, allId: string): FormSettings {
  const view = found(views.find(allId));
  const isForm = view.type === CODES.viewTypes.FORM && visibleViews({ listId }).some(({ id }) => id === view.id);
  if (!isForm) throw failure('NOT_FOUND');
  return view.settings as FormSettings;
}

const solved = new WeakSet<object>();

/** Requires visitors to solve a captcha, once per request. */
export function demandFormCaptcha({ captcha = CODES.captchaOptions.tavrin }: FormSettings): void {
  const { user, session, captcha: given } = caller();
  if (user || session || captcha === CODES.captchaOptions.none || solved.has(given)) return;
  demandCaptcha(given.key, given.solution, { use: true });
  solved.add(given);
}

type Page = NonNullable<FormSettings['pages']>[number];

/** A form that nobody has edited asks for the title, as in the client. */
function pagesOf(list: List, { pages }: FormSettings): Page[] {
  if (pages?.length) return pages;
  const title = elementsOf(list.id).find(({ isPrimary }) => isPrimary);
  return [{ key: 'default', title: list.name, controls: [{ key: 'title', type: 'textInput', elementId: title?.id, required: true }] }];
}

export const controlsOf = (list: List, form: FormSettings) => pagesOf(list, form).flatMap(({ controls }) => controls ?? []);

/** Keeps the answers to the form's questions, also of fields that were archived meanwhile, and drops values of other fields. */
export function onlyAnswers(list: List, form: FormSettings, { uuid, created_at, ...values }: GivenEntry): GivenEntry {
  const ids = new Set(controlsOf(list, form).map(({ elementId }) => elementId));
  const uuids = new Set(allElementsOf(list.id).flatMap((element) => (ids.has(element.id) ? element.uuid : [])));
  // with a later date, it would look as if it had been added after the form was removed
  const isPast = created_at && created_at < now();
  return { ...pickBy(values, (_value, key) => uuids.has(key.split('_')[0])), uuid, created_at: isPast ? created_at : undefined };
}

const isAsked = ({ visibility = 'visible' }: FormControl) => visibility === 'visible' || visibility === 'formOnly';

/** Returns the controls that every submitter sees. With conditional pages, only the client knows which ones follow. */
function certainControls(pages: readonly Page[]): FormControl[] {
  const passed = new Set<Page>();
  let page = pages.at(0);
  while (page && !passed.has(page) && !page.conditionalLogic?.length) {
    passed.add(page);
    if (page.isSubmitPage) break;
    const { nextPageKey } = page;
    page = nextPageKey ? pages.find(({ key }) => key === nextPageKey) : pages[pages.indexOf(page) + 1];
  }
  return [...passed].flatMap(({ controls }) => controls ?? []);
}

/** An emptied editor leaves markup behind. */
const isEmptyHtml = (answer: unknown) =>
  typeof answer === 'string' && !answer.includes('<img') && !toPlainText(answer, CODES.textTypes.HTML);

export function demandAnswers(list: List, form: FormSettings, given: Readonly<Record<string, unknown>>): void {
  const elements = visibleElements(list.id);
  for (const control of certainControls(pagesOf(list, form))) {
    const element = elements.find(({ id }) => id === control.elementId);
    // a slider that nobody has touched has no value, and the client lets it pass
    if (!control.required || !element || !isAsked(control) || control.uiType === 'range') continue;
    const answer = given[`${element.uuid}_${getPrimaryKey(categoryOf(element))}`];
    if (isEmptyValue(answer) || (control.textType === CODES.textTypes.HTML && isEmptyHtml(answer)))
      throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.ANSWER_MISSING', { question: control.title || element.name });
  }
}
