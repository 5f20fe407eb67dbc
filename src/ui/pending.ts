import type { Pending } from '../framework/standIns';

export default {
  TavrinUiDialogService: { meanwhile: 'No dialog opens.' },
  TavrinConfirmService: { meanwhile: 'No question is asked.' },

  TavrinUiActionSheet: { meanwhile: 'No action sheet opens.' },
  tavrinUiDialogDropdownPositioning: { meanwhile: 'Dropdowns are not placed.' },
  TavrinUiColorSelectDialog: { meanwhile: 'No colour can be chosen.' },
  ResourceIconSearchDialog: { meanwhile: 'No icon can be searched.' },
  TavrinUiEmojiService: { meanwhile: 'No text counts as an emoji.', make: () => ({ isEmoji: () => false }) },

  ShortcutService: { meanwhile: 'There are no shortcuts.' },
  TavrinShortcutLogic: { meanwhile: 'No shortcut is followed.' },
  GlobalShortcutsService: { meanwhile: 'There are no global shortcuts.' },

  TavrinUiDragAndDropService: { meanwhile: 'Nothing can be dragged.' },
  handleEscDuringDragAndDrop: { meanwhile: 'Escape takes no drag back.' },
  attachDragAndDropScrollingToDrake: { meanwhile: 'Nothing scrolls during a drag.' },
  TavrinUiDragAndDropInterface: { meanwhile: 'Nothing can be dragged.' },
  TavrinUiDragAndDropScrollInterface: { meanwhile: 'Nothing scrolls during a drag.' },
  TavrinUiSwipeMenuApi: { meanwhile: 'There are no swipe menus.' },

  TavrinUiAutocomplete: { meanwhile: 'Nothing is suggested.' },
  TavrinZoomLogic: { meanwhile: 'Nothing can be zoomed.' },
  TavrinBadgeUtils: { meanwhile: 'Cards have no size.' },
  TavrinBadgeEditShadowInterface: { meanwhile: 'Cards cannot be enlarged.' },

  TavrinFileUploadService: { meanwhile: 'No file is uploaded.' },
  ThirdPartyFileProviderService: { meanwhile: 'No file can be chosen elsewhere.' },
  TavrinUiSrcPool: { meanwhile: 'No picture is loaded.' },
  TavrinUiSelectDialog: { meanwhile: 'It does not open.' },
  TavrinUiMultiSelectDialog: { meanwhile: 'It does not open.' },
  TavrinUiEmojiDialog: { meanwhile: 'It does not open.' },
  RichTextAddLinkDialog: { meanwhile: 'It does not open.' },
  RichTextAddImageDialog: { meanwhile: 'It does not open.' },
  RichTextEmbedExternalLinkDialog: { meanwhile: 'It does not open.' },
  TavrinUiDrawDialog: { meanwhile: 'It does not open.' },
  TavrinUiTableEditorDialog: { meanwhile: 'It does not open.' },
} satisfies Pending;
