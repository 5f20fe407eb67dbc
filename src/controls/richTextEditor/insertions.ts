import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** A link or image that the user inserts. */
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

/** Asks for the data in a dialog, below the button that was clicked if there is one. Resolves to nothing if the user cancels. */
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

/** Adds the scheme if the URL has none. Mail and phone links stay as they are. */
export const completeUrl = (url: string, scheme: string) =>
  /^(?:https?:\/\/|mailto:|tel:)/i.test(url.trim()) ? url.trim() : scheme + url.trim();

lazyModule('tavrin.controls.richTextEditor').factory(
  'askForInsertion',
  inject(['tavrinLazyLoad'], ({ makeDialog }): AskForInsertion => {
    return (kind, selectedText, event) => {
      // read it now, since `currentTarget` is reset after the event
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
