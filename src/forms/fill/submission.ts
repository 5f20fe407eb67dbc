import { isEqual } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { startAttempt } from '../../binding/failureToast';
import type { Injector } from '../../framework/injectables';
import { captchaOptions } from '../../shared/constants/publicPages';
import type { ListEntry } from '../../shared/records';
import { withoutUnasked, withVisibleControls } from '../answers';
import type { FormDialogOptions } from '../contracts';
import type { SharedFormPageState } from './pageState';

export interface Filling {
  options: FormDialogOptions;
  state: SharedFormPageState;
  transactionId: string;
  /** The open pages, from the first to the present one. */
  pageIndexes: readonly number[];
}

/** Returns whether a captcha is needed. Only the outer form has one, and only for visitors. */
export const needsCaptcha = ($injector: Injector, { transactionWasStartedByThisDialog }: SharedFormPageState) =>
  transactionWasStartedByThisDialog && $injector.get('AuthenticationService').isGuest();

async function fetchRecaptchaToken($injector: Injector, { captcha$ }: SharedFormPageState) {
  const tellFailure = startAttempt($injector, { textId: 'RECAPTCHA_FAILED_MESSAGE' });
  try {
    captcha$.setValue({ key: captchaOptions.recaptcha.key, solution: await $injector.get('RecaptchaService').getRecaptchaToken() });
  } catch (error) {
    tellFailure();
    throw error;
  }
}

function findQueuedSubmission($injector: Injector, { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>) {
  const isItsSubmission = ({ action, identifiers }: { action: string; identifiers: object }) =>
    action === 'SUBMIT_LIST_ENTRY_FORM' && isEqual(identifiers, { listId, uuid });
  return $injector.get('TavrinStore').getQueue().find(isItsSubmission);
}

/** Stores the queued entry in the cache while the commit waits for the server, so that a reload does not submit the answers twice. */
async function commit($injector: Injector, { options, state: { cache }, transactionId }: Filling, entry: ListEntry) {
  const TavrinStore = $injector.get('TavrinStore');
  const { waitForServerResponse = false } = options;
  const unsubscribe = TavrinStore.onQueueChange(() => {
    if (waitForServerResponse && findQueuedSubmission($injector, entry)?.committed) cache.writeSubmission(entry);
  });
  try {
    await TavrinStore.commitTransaction({ transactionId, waitForServerResponse });
  } catch (error) {
    cache.forgetSubmission();
    throw error;
  } finally {
    unsubscribe();
  }
}

/** Calls `onEnd` when a submission from before a reload has left the queue, because it was sent, or discarded after a failure. */
export function followSubmission($injector: Injector, entry: ListEntry, onEnd: (wasSent: boolean) => void) {
  const TavrinStore = $injector.get('TavrinStore');
  let lastSeen = findQueuedSubmission($injector, entry);
  if (!lastSeen) onEnd(true);
  return TavrinStore.onQueueChange(() => {
    const before = lastSeen;
    lastSeen = findQueuedSubmission($injector, entry);
    if (before && !lastSeen) onEnd(!before.error);
  });
}

/** Creates an entry from the answers. Rejects if a step fails. Each step reports its own failure. */
export async function submitFilling($injector: Injector, filling: Filling): Promise<ListEntry> {
  const { options, state, transactionId, pageIndexes } = filling;
  const TavrinStore = $injector.get('TavrinStore');
  const { list, formViewId, pages } = options;
  const captchaKind = state.captchaKind$.getValue();
  const prefilled = { ...options.entryDefaults, ...options.entryOverwrites };
  const resultEntry = state.resultEntry$.getValue();
  const asked = pageIndexes.map((index) => withVisibleControls(pages[index], state.answersForRules$.getValue(), state.logicContext));
  const answers = withoutUnasked(resultEntry, { pages, asked, prefilled });
  if (captchaKind === captchaOptions.recaptcha.key && needsCaptcha($injector, state)) await fetchRecaptchaToken($injector, state);
  const entry = await state.formHooks.beforeSubmit(answers);
  const references = new Set(Object.values(entry).flat());
  for (const [uuid, created] of state.memory.createdEntries) if (!references.has(uuid)) await dropUnsentEntry($injector, created);

  const model = TavrinStore.entry({ listId: list.id, uuid: createUuid() });
  const action = formViewId ? model.submit({ entry, formViewId }) : model.create(entry as Partial<ListEntry>);
  const captcha = captchaKind === captchaOptions.none.key ? {} : { captcha: state.captcha$.getValue() };
  try {
    const created = await TavrinStore.dispatch<ListEntry>(action, { transactionId, ...captcha });
    if (state.transactionWasStartedByThisDialog) await commit($injector, filling, created);
    return await state.formHooks.afterSubmit(created);
  } catch (error) {
    console.error('An error occurred when submitting the form.', error);
    state.criticalError$.setValue(error ?? new Error('The form was not submitted.'));
    throw error;
  }
}

/** Removes the entry of a subform, which stays in the queue until the outer form is submitted. */
export async function dropUnsentEntry($injector: Injector, entry: Pick<ListEntry, 'listId' | 'uuid'>) {
  const queued = findQueuedSubmission($injector, entry);
  if (queued) await $injector.get('discardAction')(queued.uuid);
}

/** Discards everything that the form has created. A subform only reverts its own part of the transaction. */
export async function abandonFilling($injector: Injector, { state, transactionId }: Filling) {
  if (!state.transactionWasStartedByThisDialog) {
    for (const entry of state.memory.createdEntries.values()) await dropUnsentEntry($injector, entry);
    return;
  }
  // after a failed commit there is nothing to roll back, and an error must not keep the form open
  await $injector
    .get('TavrinStore')
    .rollbackTransaction({ transactionId })
    .catch((error) => {
      if (!state.criticalError$.getValue()) console.error(error);
    });
}
