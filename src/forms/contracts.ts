/** The contracts of forms: what other areas may use. All of it comes with the lazy module "tavrin.forms". */
import type { ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type { FormSettings, List, ListElement, ListEntry, View } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export type FormPage = NonNullable<FormSettings['pages']>[number];
export type FormSuccessPage = NonNullable<FormSettings['successPage']>;

export interface FormService {
  getPagesForView(parameters: { view: View; listElements: readonly ListElement[]; list: List }): FormPage[];
  /** With the defaults in the place of what is missing. */
  buildSuccessPage(successPage: FormSuccessPage | null | undefined): Required<FormSuccessPage>;
  /** Shows a way back to the editor while the preview is open. */
  setupFullscreenPreviewDialog(dialog$: ReadOnlyObservableValue<DialogHandle | null>): Unsubscribe;
}

declare module '../framework/injectables' {
  interface Injectables {
    FormService: FormService;
    FormDialog: (parameters: {
      list: List;
      formViewId: number;
      pages: FormPage[];
      findDuplicates?: boolean;
      elementIdsForDuplicateCheck?: number[] | null;
      showProgress?: boolean;
      showNumberingForControls?: boolean;
      hideBranding?: boolean;
      captcha?: FormSettings['captcha'];
      /** Values that the user can change, and values that he cannot. */
      entryDefaults?: Partial<ListEntry>;
      entryOverwrites?: Partial<ListEntry>;
      cancelable?: boolean;
      waitForServerResponse?: boolean;
    }) => DialogHandle<ListEntry>;
    FormSuccessPageDialog: (parameters: {
      successPage: FormSuccessPage;
      isPreview?: boolean;
      cancelable?: boolean;
      restartForm?: () => unknown;
    }) => DialogHandle;
  }
}
