/*
 * Registers a dialog without a header that offers a fixed list of emojis and yields the chosen one
 * as a string. The factory returns a function that creates the dialog, and its controller gives
 * the template the list and a way to select. Choosing an emoji stores it and submits the dialog,
 * and the close handler then turns the stored value into the result.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/**
 * Entries without a version of their own get 1.0, and the category is 0 for each of them.
 */
const record = (emoji: string, name: string, version = '1.0') => ({ emoji, category: 0, name, version });

/** Sorted as in the Unicode standard. */
const emojis = [
  record('😀', 'grinning face'),
  record('😃', 'grinning face with big eyes'),
  record('😄', 'grinning face with smiling eyes'),
  record('😁', 'beaming face with smiling eyes'),
  record('😆', 'grinning squinting face'),
  record('😅', 'grinning face with sweat'),
  record('🤣', 'rolling on the floor laughing', '3.0'),
  record('😂', 'face with tears of joy'),
  record('🙂', 'slightly smiling face'),
  record('🙃', 'upside-down face'),
  record('😉', 'winking face'),
  record('😊', 'smiling face with smiling eyes'),
  record('😇', 'smiling face with halo'),
  record('😍', 'smiling face with heart-eyes'),
  record('🤩', 'star-struck', '5.0'),
  record('😘', 'face blowing a kiss'),
  record('😗', 'kissing face'),
  record('\u263A\uFE0F', 'smiling face'),
  record('😚', 'kissing face with closed eyes'),
  record('😙', 'kissing face with smiling eyes'),
  record('😋', 'face savoring food'),
  record('😛', 'face with tongue'),
  record('😜', 'winking face with tongue'),
  record('🤪', 'zany face', '5.0'),
  record('😝', 'squinting face with tongue'),
  record('🤑', 'money-mouth face'),
  record('🤗', 'hugging face'),
  record('🤭', 'face with hand over mouth', '5.0'),
  record('🤫', 'shushing face', '5.0'),
  record('🤔', 'thinking face'),
];

lazyModule('tavrin.dialogs').factory(
  'TavrinUiEmojiDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog<string>({
        title: $translate.instant('ACTIVITIES.ADD_EMOJI'),
        showHeader: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ui-emoji-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          let selected: string | undefined;
          // A submit before anything was selected is rejected too, with the reason for closing, so
          // a resolved result is never empty.
          $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) =>
            isSubmit && selected ? resolve(selected) : reject(reasonToClose),
          );
          expose($scope, {
            emojis$: ObservableValue(emojis),
            select(emoji: string) {
              // Has to be set before the submit, because the close handler reads it.
              selected = emoji;
              $dialog.submit();
            },
          });
        }),
      }),
  ),
);
