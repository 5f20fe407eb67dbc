import { omit } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { followMissingRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { captchaOptions } from '../../shared/constants/publicPages';
import type { FilterTree, ListElement, ListEntry, Uuid } from '../../shared/records';
import type { DialogPage } from '../../ui/contracts';
import { elementsOfPages, findAnswersForRules, findAskedPages } from '../answers';
import type { CaptchaKind, FormDialogOptions, ResultEntry } from '../contracts';
import { makeAnswerCache, withoutPrefilled } from './answerCache';
import { makeFormHooks } from './formHooks';

export interface FormCaptcha {
  key: string;
  solution: string;
}

/** State that controls must keep after they are destroyed, which happens on going back and through conditional logic. */
export interface FillingMemory {
  /** The value keys that the user has set, also before a reload. */
  answeredKeys: Set<string>;
  /** The entries of subforms by uuid. They are not sent to the server yet. */
  createdEntries: Map<Uuid, ListEntry>;
  /** Fields with new labels, by id. */
  updatedElements: Map<number, ListElement>;
  /** The value keys of files that are uploaded on submit, by control key. They count for the progress. */
  heldFiles$: Observable<Readonly<Record<string, string>>>;
  /** Selected files and drawings, by control key. */
  keptInputs: Map<string, unknown>;
  /** The server requires the captcha of every form in a transaction, even if the outer form has none. */
  addSubformCaptcha(captcha: CaptchaKind | null | undefined): void;
}

const duplicateCheckDelay = 300;
const mostDuplicates = 50;

function followDuplicates(
  $injector: Injector,
  scope: angular.IScope,
  options: FormDialogOptions,
  resultEntry$: ReadOnlyObservableValue<ResultEntry>,
) {
  const elements = elementsOfPages(options.pages);
  const potentialDuplicatesFilter$ = computed(
    scope,
    [ObservableValue.debounce(resultEntry$, duplicateCheckDelay)],
    (resultEntry) => $injector.get('FormService').buildFilterForDuplicateCheck({ ...options, resultEntry, elements }),
    { distinctUntilChanged: true },
  );
  const potentialDuplicates$ = ObservableValue<ListEntry[]>([]);
  const totalPotentialDuplicates$ = ObservableValue(0);

  async function search(filter: FilterTree | null) {
    const entries = $injector.get('TavrinStore').entries({ listId: options.list.id });
    // visitors who may only write cannot see duplicates, and a failed search must not prevent submitting
    const found = filter && (await entries.loadForListView({ filter, limit: mostDuplicates }).catch(() => null));
    if (filter !== potentialDuplicatesFilter$.getValue()) return;
    potentialDuplicates$.setValue(found?.listEntries ?? []);
    totalPotentialDuplicates$.setValue(found?.countData.filteredTotal ?? 0);
  }
  onScopeEnd(
    scope,
    potentialDuplicatesFilter$.stream((filter) => void search(filter)),
  );
  return { potentialDuplicates$, totalPotentialDuplicates$ };
}

/** Creates the state that all pages of a form share. It is on the scope of the first page. */
export function makePageState(
  $injector: Injector,
  scope: angular.IScope,
  options: FormDialogOptions,
  firstPage: DialogPage<ListEntry>,
  firstIndex: number,
) {
  const { list, pages, formViewId, entryDefaults, entryOverwrites } = options;
  const FormService = $injector.get('FormService');
  const TavrinStore = $injector.get('TavrinStore');

  const userId = $injector.get('AuthenticationService').getCurrentUserId();
  const drafts = userId === undefined ? undefined : $injector.get('TextDrafts');
  const cache = makeAnswerCache($injector.get('SessionStorageService'), list.id, formViewId, userId, drafts);
  const restored = cache.read();
  const resultEntry$ = ObservableValue<ResultEntry>({ ...entryDefaults, ...restored, ...entryOverwrites });
  const formHooks = makeFormHooks();
  formHooks.onAfterSubmit((entry) => {
    cache.discard();
    return entry;
  });
  const listeners = new AbortController();
  const { signal } = listeners;
  window.addEventListener('pagehide', cache.flush, { signal });
  window.addEventListener('input', cache.noteInput, { capture: true, signal });
  const answeredKeys = new Set(Object.keys(restored));
  const prefilled = { ...entryDefaults, ...entryOverwrites };
  const writeAnswers = (entry: ResultEntry) => cache.write(withoutPrefilled(entry, omit(prefilled, ...answeredKeys)));
  onScopeEnd(scope, resultEntry$.onChange(writeAnswers), cache.flush, () => listeners.abort());

  const { captcha = captchaOptions.tavrin.key } = options;
  const isUnavailable = captcha === captchaOptions.recaptcha.key && !$injector.get('operatorSettings').hasExternalCaptcha;
  const captchaKind$ = ObservableValue<CaptchaKind | null>(isUnavailable ? captchaOptions.tavrin.key : captcha);
  const { none, tavrin } = captchaOptions;
  const memory: FillingMemory = {
    answeredKeys,
    createdEntries: new Map(),
    updatedElements: new Map(),
    heldFiles$: ObservableValue<Readonly<Record<string, string>>>({}),
    keptInputs: new Map(),
    addSubformCaptcha(kind) {
      if (captchaKind$.getValue() === none.key && kind !== none.key) captchaKind$.setValue(tavrin.key);
    },
  };

  const currentUser = $injector.get('AuthenticationService').currentUser$.getValue();
  const logicContext = { pages, currentUser };
  const answersForRules$ = computed(scope, [resultEntry$], (entry) => findAnswersForRules(firstIndex, entry, prefilled, logicContext));

  const coverImageSrc$ = ObservableValue.fromPromise(FormService.loadCoverImage(list), null);
  return {
    firstPage,
    cache,
    resultEntry$,
    formHooks,
    memory,
    logicContext,
    answersForRules$,
    captchaKind$,
    captcha$: ObservableValue<FormCaptcha | null>(null),
    ...followDuplicates($injector, scope, options, resultEntry$),
    isClosed$: followMissingRight(scope, TavrinStore, list, 'createListEntries'),
    titlePrefixByControlKey: FormService.buildTitlePrefixByControlKey(options),
    progress$: computed(scope, [answersForRules$, memory.heldFiles$], (answers, heldFiles) => {
      const held = Object.fromEntries(Object.values(heldFiles).map((valueKey) => [valueKey, true]));
      return FormService.buildFormProgress({
        pages: findAskedPages(firstIndex, answers, logicContext),
        showProgress: options.showProgress,
        resultEntry: { ...answers, ...held },
      });
    }),
    coverImageSrc$,
    /** Set if the commit has failed and the transaction is closed. */
    criticalError$: ObservableValue<unknown>(null),
    transactionWasStartedByThisDialog: !options.transactionId,
  };
}

export type SharedFormPageState = ReturnType<typeof makePageState>;
