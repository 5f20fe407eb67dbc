import type { Pending } from '../framework/standIns';

export default {
  TavrinUiEmojiService: { meanwhile: 'No text counts as an emoji.', make: () => ({ isEmoji: () => false }) },

  TavrinUiEmojiDialog: { meanwhile: 'No emoji can be chosen.' },
  RichTextAddLinkDialog: { meanwhile: 'No link can be added.' },
  RichTextAddImageDialog: { meanwhile: 'No picture can be added.' },
  RichTextEmbedExternalLinkDialog: { meanwhile: 'Nothing can be embedded.' },
  TavrinUiDrawDialog: { meanwhile: 'Nothing can be drawn.' },
  TavrinUiTableEditorDialog: { meanwhile: 'Tables are edited as text.' },
} satisfies Pending;
