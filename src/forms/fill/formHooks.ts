import type { Unsubscribe } from '../../binding/contracts';
import type { ListEntry } from '../../shared/records';
import type { ResultEntry } from '../contracts';

type BeforeSubmitHook = (entry: ResultEntry) => ResultEntry | PromiseLike<ResultEntry>;
type AfterSubmitHook = (entry: ListEntry) => ListEntry | null | undefined | PromiseLike<ListEntry | null | undefined>;

/** Lets controls take part in submitting the form. Hooks run one after another, in the order in which they were added. */
export interface FormHooks {
  onBeforeSubmit(hook: BeforeSubmitHook): Unsubscribe;
  /** If a hook rejects, the form is not submitted. */
  beforeSubmit(entry: ResultEntry): Promise<ResultEntry>;
  onAfterSubmit(hook: AfterSubmitHook): Unsubscribe;
  afterSubmit(entry: ListEntry): Promise<ListEntry>;
}

const registerIn =
  <Hook>(hooks: Set<Hook>) =>
  (hook: Hook) => {
    hooks.add(hook);
    return () => void hooks.delete(hook);
  };

export function makeFormHooks(): FormHooks {
  const before = new Set<BeforeSubmitHook>();
  const after = new Set<AfterSubmitHook>();
  return {
    onBeforeSubmit: registerIn(before),
    onAfterSubmit: registerIn(after),
    async beforeSubmit(entry) {
      let result = entry;
      for (const hook of [...before]) result = await hook(result);
      return result;
    },
    async afterSubmit(entry) {
      let result = entry;
      for (const hook of [...after]) {
        const returned = await hook(result);
        if (returned) result = returned;
        else console.warn('afterSubmit hooks are expected to return the passed entry or an updated version.');
      }
      return result;
    },
  };
}
