import type { DialogHandle, DialogOptions } from '../../ui/contracts';

/** Manages the dialog of a state. A dialog that is loaded after the user has left the state is not opened. */
export function makeDialogSlot() {
  let current: { dialog?: DialogHandle } | null = null;

  return {
    /** Resolves or rejects with the dialog. Stays pending if the user leaves the state before. */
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
