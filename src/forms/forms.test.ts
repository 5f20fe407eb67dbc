/*
 * Exercises the form rules without a browser or server: conditional logic, what is sent and
 * counted, duplicate filters, submit hooks, the answer cache and the parsing of settings and mail
 * texts. The helpers at the top build small fields, controls, pages and rule blocks that most of
 * the logic tests share. Tables carry the cases where many inputs run through one function, and
 * the stubs for storage and sanitizing are just large enough to make the result visible.
 */
import { describe, expect, test, vi } from 'vitest';
import { ELEMENT_CATEGORIES, type FilterTerm, type ListElement, type ListEntry } from '../shared/records';
import { filterListEntries } from '../shared/utils/filters/filterEntries';
import type { TextDraft } from '../ui/contracts';
import {
  buildFilterForDuplicateCheck,
  buildFormProgress,
  findAnswersForRules,
  findAskedPages,
  findMatchingActions,
  getNextPageIndex,
  getVisibleControls,
  withoutUnasked,
} from './answers';
import type { ConditionalLogicAction, FormControl, FormPage, ResultEntry } from './contracts';
import { countSymbols, findEmailProblem, findTextProblem, formatChoice, parseChoice } from './controls/rules';
import { makeAnswerCache } from './fill/answerCache';
import { makeFormHooks } from './fill/formHooks';
import { acceptsImages, findAcceptProblem, parseCharacterLimit, parseFileSize } from './settings/parsing';
import { previewMailText } from './viewSettings/mailPreview';

/**
 * The name doubles as the uuid, which is why the keys of the answers read like "Textfield_text".
 */
const field = (id: number, name: string) =>
  ({ id, uuid: name, elementcategory: ELEMENT_CATEGORIES.find((category) => category.name === name)?.id, elementData: {} }) as ListElement;
/**
 * The index gives the ids 1 to 4 in this order, and the rules below refer to them by number: 1 is
 * the text, 2 the number, 3 the checkbox, 4 the date.
 */
const elements = ['Textfield', 'Number', 'Checkbox', 'Date'].map((name, index) => field(index + 1, name));
const control = (settings: Partial<FormControl>): FormControl => ({ key: 'control', type: 'textInput', ...settings });
const page = (key: string, settings: Partial<FormPage> = {}): FormPage => ({ key, title: key, controls: [], ...settings });
/**
 * Without terms the filter is an empty AND, which matches whatever the answers are. The "never"
 * control below relies on this.
 */
const block = (action: ConditionalLogicAction, ...TERMS: FilterTerm[]) => ({ key: 'block', action, filter: { AND: { TERMS } } });
const says = (text: string): FilterTerm => ({ elementId: 1, modus: 'contains', text });
const questions = page('questions', { controls: elements.map((element) => control({ key: element.uuid, element })) });
/**
 * The context contains the page with the real fields, so rules on the current page can read field
 * 1 although its own controls have no element.
 */
const matching = (current: FormPage, text: string) =>
  findMatchingActions(current, { Textfield_text: text }, { pages: [questions], currentUser: null });

describe('conditional logic', () => {
  test('a control needs a matching "show" block, and a matching "hide" block takes precedence', () => {
    // Field 99 does not exist. Even the negated "is empty" on it must not match, or the "always"
    // control would disappear.
    const current = page('one', {
      controls: ['always', 'both', 'never'].map((key) => control({ key })),
      conditionalLogic: [
        block({ type: 'showControl', targetControlKey: 'both' }, says('show')),
        block({ type: 'hideControl', targetControlKey: 'both' }, says('hide')),
        block({ type: 'hideControl', targetControlKey: 'never' }),
        block({ type: 'hideControl', targetControlKey: 'always' }, { elementId: 99, modus: 'empty', negated: true }),
      ],
    });
    const visible = (text: string) => getVisibleControls(current, matching(current, text)).map(({ key }) => key);
    // With "show hide" both blocks for the same control match and it is hidden. With an empty text
    // neither matches, but the mere existence of a "show" block hides it.
    expect(['', 'show', 'show hide'].map(visible)).toEqual([['always'], ['always', 'both'], ['always']]);
  });

  // The expected numbers are indexes from 0, so 3 is page "four", and null means that the form is
  // submitted. A target that no longer exists is passed over: "broken" falls back to nextPageKey,
  // and a deleted nextPageKey to the following page.
  test.each([
    ['nothing special', {}, 1],
    ['nothing special', { nextPageKey: 'three' }, 2],
    ['nothing special', { nextPageKey: 'deleted' }, 1],
    ['jump', { nextPageKey: 'three' }, 3],
    ['broken', { nextPageKey: 'three' }, 2],
    ['jump stop', {}, null],
    ['jump', { isSubmitPage: true }, null],
  ])('after "%s" on a page with %j comes page %s', (text, settings, expected) => {
    // "jump stop" matches the first and the last block, and submitting wins although its block
    // comes later.
    const conditionalLogic = [
      block({ type: 'pageTransition', targetPageKey: 'four' }, says('jump')),
      block({ type: 'pageTransition', targetPageKey: 'deleted' }, says('broken')),
      block({ type: 'submitForm' }, says('stop')),
    ];
    const pages = [page('one', { conditionalLogic, ...settings }), page('two'), page('three'), page('four')];
    expect(getNextPageIndex(pages, 0, matching(pages[0], text))).toBe(expected);
  });
});

test('answers to hidden questions and on skipped pages are not sent, missing or read by rules, unless they are prefilled', () => {
  const [text, number, checkbox, date] = elements.map((element) => control({ key: element.uuid, element, required: true }));
  const show = (targetControlKey: string) => ({ type: 'showControl' as const, targetControlKey });
  // The checkbox stands before the number that decides about it, so a result that relied on the
  // order of the controls would be wrong.
  const pages = [
    page('one', {
      controls: [checkbox, number, text],
      // one question depends on another, which is hidden itself
      conditionalLogic: [
        block({ type: 'pageTransition', targetPageKey: 'three' }, { elementId: 3, modus: 'equals', checked: 'selected' }),
        block(show('Checkbox'), { elementId: 2, modus: 'empty', negated: true }),
        block(show('Number'), says('guest')),
      ],
    }),
    page('two', { controls: [date] }),
    page('three', { controls: [text] }),
  ];
  const context = { pages, currentUser: null };
  // Runs the same path as a submission and checks that the answers that would be sent equal those
  // the rules have read. The required total counts controls, so the text question on pages one and
  // three counts twice.
  const fill = (name: string, prefilled: ResultEntry = {}) => {
    const answers = { Textfield_text: name, Number_number: 5, Checkbox_checked: true, Date_date: '2026-03-04', Date_hasTime: true };
    const read = findAnswersForRules(0, answers, prefilled, context);
    const asked = findAskedPages(0, read, context);
    expect(withoutUnasked(answers, { pages, asked, prefilled })).toEqual(read);
    return { read, required: buildFormProgress({ pages: asked, showProgress: true, resultEntry: read })?.requiredControls.total };
  };
  // "brass" hides the number, so its 5 is not read and the checkbox is hidden as well. Its tick
  // then cannot cause the jump, and page two is asked: text, date and text again make 3.
  expect(fill('brass')).toEqual({ read: { Textfield_text: 'brass', Date_date: '2026-03-04', Date_hasTime: true }, required: 3 });
  // "guest" shows the number and with it the checkbox, whose tick skips page two. Three questions
  // on page one and one on page three make 4.
  expect(fill('guest')).toEqual({ read: { Textfield_text: 'guest', Number_number: 5, Checkbox_checked: true }, required: 4 });
  // The prefilled 1 replaces the answer 5 and is read although its question stays hidden. It shows
  // the checkbox, which leads to page three: checkbox, text and text again make 3.
  expect(fill('brass', { Number_number: 1 })).toEqual({
    read: { Textfield_text: 'brass', Number_number: 1, Checkbox_checked: true },
    required: 3,
  });

  // a question that its own answer hides
  const conditionalLogic = [block({ type: 'hideControl', targetControlKey: 'Textfield' }, says('brass'))];
  // Here no state is consistent: reading the answer hides the question, and ignoring it shows the
  // question again. The evaluation must still end, and it keeps the answer.
  const contradiction = { pages: [page('one', { controls: [text, number], conditionalLogic })], currentUser: null };
  expect(findAnswersForRules(0, { Textfield_text: 'brass' }, {}, contradiction)).toEqual({ Textfield_text: 'brass' });
});

test('a condition without a value never applies, and leaves the other conditions of its rule alone', () => {
  // The answer is "stop" throughout, so says('stop') is a condition that holds, and the difference
  // between AND and OR comes from the term under test.
  const submits = (operator: 'AND' | 'OR', ...TERMS: FilterTerm[]) => {
    const conditionalLogic = [{ key: 'block', action: { type: 'submitForm' as const }, filter: { [operator]: { TERMS } } }];
    return matching(page('one', { conditionalLogic }), 'stop').length > 0;
  };
  // The negated term matters most: without a value, it must not become true by inverting a failed
  // comparison.
  const without: FilterTerm[] = [
    { elementId: 1, modus: 'contains', negated: false },
    { elementId: 1, modus: 'contains', negated: true, text: '' },
    { elementId: 2, modus: 'less_or_equal', numberTo: null },
  ];
  // The four results are the term alone under AND and OR, then together with a true condition. An
  // incomplete term fails the AND, while the OR still applies through the other condition.
  for (const term of without) {
    expect([submits('AND', term), submits('OR', term), submits('AND', term, says('stop')), submits('OR', term, says('stop'))]).toEqual([
      false,
      false,
      false,
      true,
    ]);
  }
  // an unticked box and "is empty" need no value
  expect([submits('AND', { elementId: 3, modus: 'equals' }), submits('AND', { elementId: 2, modus: 'empty' })]).toEqual([true, true]);
});

test('in a question with options, "contains" compares whole options', () => {
  // The second title contains both the first one, apart from case, and a comma. A plain text
  // search would find "Shipping" in it, and a plain split at commas would tear it apart.
  const titles = ['Shipping', 'No shipping, I collect it', 'Gift wrap'];
  const options = titles.map((title) => ({ key: title, title, value: title }));
  const matchingTerms = (text: string, multiple: boolean) => {
    const delivery = page('one', { controls: [control({ element: elements[0], options, multiple })] });
    const matches = (term: FilterTerm) => {
      const current = { ...delivery, conditionalLogic: [block({ type: 'submitForm' }, term)] };
      return findMatchingActions(current, { Textfield_text: text }, { pages: [current], currentUser: null }).length > 0;
    };
    // For real options, negation must give the exact opposite of the plain condition.
    expect(titles.map((title) => matches({ ...says(title), negated: true }))).toEqual(titles.map((title) => !matches(says(title))));
    // a former option
    return [...titles, 'collect'].filter((title) => matches(says(title)));
  };
  // "collect" is not an option now, so it is compared as part of the text: it is absent here but
  // found in the next case.
  expect(matchingTerms('Shipping', false)).toEqual(['Shipping']);
  expect(matchingTerms('No shipping, I collect it', false)).toEqual(['No shipping, I collect it', 'collect']);
  // The expected list follows the order of the titles, not the order in the answer.
  expect(matchingTerms('Gift wrap, No shipping, I collect it', true)).toEqual(['No shipping, I collect it', 'Gift wrap', 'collect']);
  expect(matchingTerms('Gift wrap, Shipping', true)).toEqual(['Shipping', 'Gift wrap']);
});

test('the progress counts false and 0 as answers, but not an empty text', () => {
  // The first two questions are required. The text output belongs to neither total.
  const pages = [
    page('one', {
      controls: [...elements.map((element, index) => control({ element, required: index < 2 })), control({ type: 'textOutput' })],
    }),
  ];
  // Number and checkbox are done, the empty text and the missing date are not: 2 of 4. Of the
  // required ones only the number is done: 1 of 2.
  expect(
    buildFormProgress({ pages, showProgress: true, resultEntry: { Textfield_text: '', Number_number: 0, Checkbox_checked: false } }),
  ).toEqual({
    controls: { done: 2, total: 4 },
    requiredControls: { done: 1, total: 2 },
  });
});

// Texts match if the stored one contains them, whatever the case, and dates match by day, so 18:00
// finds 09:00. The second column limits the compared fields: 6 differs from the stored 5, but is
// ignored if only field 1 counts.
test.each<[ResultEntry, number[] | null, boolean | null]>([
  [{ Textfield_text: 'compass', Number_number: 5, Checkbox_checked: false }, null, true],
  [{ Number_number: 6 }, null, false],
  [{ Number_number: 6, Textfield_text: 'brass' }, [1], true],
  [{ Date_date: '2026-03-04T18:00:00.000Z' }, null, true],
  [{ Date_date: '2026-03-05' }, null, false],
  [{ Number_number: 6, Textfield_text: '' }, [1], null],
])('the duplicate check for %j, comparing %j, finds the stored entry: %s', (resultEntry, elementIdsForDuplicateCheck, expected) => {
  const stored = { Textfield_text: 'Brass compass', Number_number: 5, Date_date: '2026-03-04T09:00:00.000Z' } as unknown as ListEntry;
  const filter = buildFilterForDuplicateCheck({ findDuplicates: true, resultEntry, elements, elementIdsForDuplicateCheck }, 'UTC');
  const context = {
    listElementsByUuid: Object.fromEntries(elements.map((element) => [element.uuid, element])),
    elementcategories: ELEMENT_CATEGORIES,
    currentUser: null,
  };
  // Without anything to compare there is no filter, and the && passes its null on. This separates
  // "no check" in the last case from "nothing found", which is false.
  expect(filter && filterListEntries({ ...context, listEntries: [stored], filter }).length === 1).toBe(expected);
});

test('hooks run in order, a removed one does not run, and a rejection stops the rest', async () => {
  const hooks = makeFormHooks();
  hooks.onBeforeSubmit(async (entry) => ({ ...entry, trail: 'a' }));
  // The second pair of parentheses calls the returned function, which removes the hook at once.
  hooks.onBeforeSubmit((entry) => ({ ...entry, trail: 'removed' }))();
  hooks.onBeforeSubmit((entry) => ({ ...entry, trail: `${entry.trail}b` }));
  // The "b" is appended to the "a" of an asynchronous hook, so each hook must wait for the one
  // before and receive its entry.
  expect(await hooks.beforeSubmit({})).toEqual({ trail: 'ab' });

  const last = vi.fn();
  hooks.onBeforeSubmit(() => Promise.reject(new Error('refused')));
  // Registered after the refusing hook, so a call would mean that the chain went on after the
  // rejection.
  hooks.onBeforeSubmit(last);
  await expect(hooks.beforeSubmit({})).rejects.toThrow('refused');
  expect(last).not.toHaveBeenCalled();
});

test('the answer cache restores everything except unsent references, and nothing after it is discarded', () => {
  const items = new Map<string, string>();
  // Values are turned into strings, as web storage does, so the cache has to serialize what it
  // stores.
  const storage = {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: unknown) => void items.set(key, String(value)),
    removeItem: (key: string) => void items.delete(key),
    getKeys: () => [],
  };
  const cache = makeAnswerCache(storage, 1, 2);
  // The sort data tells the two references apart: the saved one has an id, the unsent one has
  // none. The latter must vanish from both lists, because its entry is not on the server.
  cache.write({ a_text: 'kept', b_references: ['saved', 'unsent'], b_references_sort: [{ id: 1, uuid: 'saved' }, { uuid: 'unsent' }] });
  cache.flush();
  expect([...items.keys()]).toEqual(['tavrin-form-result--1--2']);
  expect(cache.read()).toEqual({ a_text: 'kept', b_references: ['saved'], b_references_sort: [{ id: 1, uuid: 'saved' }] });
  // The same form for user 7 has its own key and does not see the answers that were stored without
  // a user.
  expect(makeAnswerCache(storage, 1, 2, 7).read()).toEqual({});

  // The flush after discarding proves that an answer still waiting to be written is dropped too,
  // not just the stored ones.
  cache.write({ a_text: 'late' });
  cache.discard();
  cache.flush();
  expect(items.size).toBe(0);
});

test('the answer cache keeps what a user has typed after the tab was closed, but not a submission that waits', () => {
  // This storage forgets everything, so whatever a later cache reads can only come from the
  // drafts.
  const newTab = { getItem: () => null, setItem() {}, removeItem() {}, getKeys: () => [] };
  const texts = new Map<string, TextDraft>();
  const drafts = {
    get: (key: string) => texts.get(key) ?? null,
    set: (key: string, draft: TextDraft) => void texts.set(key, draft),
    remove: (key: string) => void texts.delete(key),
  };
  const cache = makeAnswerCache(newTab, 1, 2, 7, drafts);
  // Without a noted input the answers may be mere defaults, so no draft is made. After noteInput,
  // the next write makes one.
  cache.write({ a_text: 'default' });
  expect(texts.size).toBe(0);
  cache.noteInput();
  cache.write({ a_text: 'typed' });
  const later = makeAnswerCache(newTab, 1, 2, 7, drafts);
  expect(later.read()).toEqual({ a_text: 'typed' });
  // Once a submission is waiting, the typed answers must not return, or the user could send them a
  // second time.
  later.writeSubmission({ uuid: 'sent' } as ListEntry);
  expect(makeAnswerCache(newTab, 1, 2, 7, drafts).read()).toEqual({});
});

describe('answers', () => {
  const time = '[0-9]?[0-9]:[0-9][0-9]';
  // A pattern must fit the whole text, and alternatives are grouped first: "ab" fails "a|b". A
  // pattern that is invalid by itself is ignored, even if putting it into a group would make it
  // valid. Length counts visible symbols: the family and the accented letter are 2, although the
  // string has 10 code units.
  test.each<[Partial<FormControl>, string, string | null]>([
    [{ required: true }, '', 'required'],
    [{ pattern: time }, '', null],
    [{ pattern: time }, '7:50', null],
    [{ pattern: time }, '7:500', 'pattern'],
    [{ pattern: 'a|b' }, 'ab', 'pattern'],
    [{ pattern: 'a)(b' }, 'anything', null],
    [{ maxLength: 2 }, '👩‍👩‍👧e\u0301', null],
    [{ maxLength: 2 }, 'abc', 'length'],
  ])('a text control with %j finds in "%s": %s', (settings, text, expected) => {
    expect(findTextProblem(control(settings), text, countSymbols(text))).toBe(expected);
  });

  // An empty address is no problem here. The domain is compared without regard to case, and a
  // subdomain of an allowed domain is not allowed.
  test('an email address must be valid and have an allowed domain', () => {
    const problems = ['', 'ada', 'Ada@Harbour.Example', 'ada@mail.harbour.example'].map((address) =>
      findEmailProblem(control({ validEmailDomains: ['harbour.example'] }), address),
    );
    expect(problems).toEqual([null, 'REGISTER.ERROR_MESSAGES.EMAIL_INVALID', null, 'EMAIL_DOMAIN_NOT_ALLOWED']);
  });

  // Keys follow the order in the text. The option "C, D" is recognized despite its comma, and
  // whatever fits no option becomes one custom choice, so "some, thing" is not split. In a single
  // choice the whole text is compared.
  test.each([
    [true, 'B, A', ['B', 'A']],
    [false, 'B, A', ['CUSTOM']],
    [true, 'A, C, D, B', ['A', 'C, D', 'B']],
    [true, 'A, other', ['A', 'CUSTOM']],
    [true, 'A, some, thing', ['A', 'CUSTOM']],
    [true, '', []],
  ])('a restored choice (several: %s) "%s" chooses %j and writes the same text', (multiple, text, keys) => {
    const choices = control({ multiple, options: ['A', 'B', 'C, D'].map((value) => ({ key: value, title: value, value })) });
    expect(parseChoice(choices, text).keys).toEqual(keys);
    // Going back to text must lose nothing, custom parts included, or merely restoring an answer
    // would change it.
    expect(formatChoice(choices, parseChoice(choices, text))).toBe(text);
  });
});

test('typed settings are read as limits, sizes and MIME types', () => {
  // The point separates thousands in a character limit, whereas in the file sizes below both point
  // and comma are decimal signs.
  expect([' 12 letters', '1.000', '', 'many'].map(parseCharacterLimit)).toEqual([12, 1000, null, null]);
  // A number without a unit is rejected instead of being taken as bytes.
  expect(['512 kb', '1,5 MB', '1.5MB', '12'].map(parseFileSize)).toEqual([512 * 1024, 1.5 * 1024 ** 2, 1.5 * 1024 ** 2, null]);
  // File extensions and bare words are refused, and the result names the offending part, not the
  // whole setting.
  expect(['', 'image/*,application/pdf', 'image/png,.pdf', 'pdf'].map((accept) => findAcceptProblem(accept)?.expression)).toEqual([
    undefined,
    undefined,
    '.pdf',
    'pdf',
  ]);
  // An empty setting restricts nothing and therefore accepts images.
  expect(['', 'text/csv, Image/png', 'text/csv'].map(acceptsImages)).toEqual([true, true, false]);
});

test('the mail preview finds questions by their exact title, escapes what it inserts, and sanitizes last', () => {
  // The single quotes keep the placeholders literal. "R&D" must be looked up before escaping,
  // since the escaped form is not in the set.
  const preview = previewMailText('<${SuccessPageTitle}> ${R&D} ${<gone>}', 'plain', {
    successPage: { title: '<b>', text: '', centered: true, offerToRestartForm: false },
    questionTitles: new Set(['R&D']),
    markdownToHtml: String,
    // The brackets mark where sanitizing happened: one pair around the whole result shows that it
    // ran once, after the insertions. The shorter class name keeps the expectation readable.
    sanitize: (html) => `[${html.replaceAll('tavrin-form-view-confirmation-mail-placeholder', 'marker')}]`,
    translate: () => 'Not found',
  });
  // Text and inserted title are each escaped once, which gives two opening and two closing signs
  // in a row. The unknown question keeps its name and gets the warning color and the translated
  // hint.
  expect(preview).toBe(
    '[&lt;&lt;b&gt;&gt; <span class="marker">R&amp;D</span> <span class="marker tavrin-color-dangerzone" title="Not found">&lt;gone&gt;</span>]',
  );
});
