import type { DialogHandle, DialogOptions } from '../../ui/contracts';

/** The place of a state for the dialog that it shows. A dialog that arrives after the state was left stays closed. */
export function makeDialogSlot() {
  let current: { dialog?: DialogHandle } | null = null;

  return {
    /** The promise settles like that of the dialog; it stays pending when the state is left before. */
    async open(fetched: PromiseLike<DialogHandle | null | undefined> | DialogHandle | null | undefined, options?: DialogOptions) {
      const opening: typeof current = {};
      current = opening;
      const dialog = await fetched;
      if (current !== opening || !dialog) return;
      opening.dialog = dialog;
      await dialog.open({ ...options, isOfState: true });
    },
    close(reason: string) {
      const dialog = current?.dialog;
      current = null;
      dialog?.cancel(reason);
    },
  };
}
