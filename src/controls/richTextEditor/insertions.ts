import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** What the user wants to insert. */
export interface Insertion {
  linkUrl: string;
  linkName: string;
  isImage?: boolean;
}

const dialogs = {
  link: 'RichTextAddLinkDialog',
  image: 'RichTextAddImageDialog',
  embed: 'RichTextEmbedExternalLinkDialog',
  inline: 'RichTextAddTavrinInlineDialog',
} as const;

/** Asks in a dialog, below the button that was pressed if there was one. Nothing when the user gives up. */
type AskForInsertion = (
  kind: keyof typeof dialogs,
  selectedText: string,
  event?: Event | JQuery.TriggeredEvent,
) => angular.IPromise<Insertion | null>;

declare module '../../framework/injectables' {
  interface Injectables {
    askForInsertion: AskForInsertion;
  }
}

/** What has no scheme yet gets one; mail and phone links stay as they were typed. */
export const completeAddress = (address: string, scheme: string) =>
  /^(?:https?:\/\/|mailto:|tel:)/i.test(address.trim()) ? address.trim() : scheme + address.trim();

lazyModule('tavrin.controls.richTextEditor').factory(
  'askForInsertion',
  inject(['tavrinLazyLoad'], ({ makeDialog }): AskForInsertion => {
    return (kind, selectedText, event) => {
      // gone once the event is over
      const toggleElement = event?.currentTarget as Element | undefined;
      const place = toggleElement && { toggleElement, isForm: true, ...(kind !== 'inline' && { mode: 'dropdown' as const }) };
      const made =
        kind === 'inline'
          ? makeDialog('tavrin.dialogs', dialogs.inline)({ initialText: selectedText })
          : makeDialog('tavrin.dialogs', dialogs[kind])({ selectedText });
      return made.then((dialog) => dialog.open(place ?? { mode: 'modal' })).catch(() => null);
    };
  }),
);
