import { noop } from 'lodash-es';
import type { TextValue } from '../../shared/utils/texts/mergeTexts';
import type { CaretPlace } from '../texts/caretPlace';

interface EditedText {
  getText(): TextValue;
  setText(change: Partial<TextValue>): void;
  getEdit(): { getFormer(): TextValue; clicked?: CaretPlace } | undefined;
}

/** Connects a `<rich-text-editor>` with a text that is edited with `TextEditing`. */
export function connectTextApi({ getText, setText, getEdit }: EditedText) {
  let show: (text: TextValue) => void = noop;
  return {
    textApi: {
      getText: () => getText().text,
      setText: (text: string) => setText({ text }),
      getTextType: () => getText().textType,
      setTextType: (textType: TextValue['textType']) => setText({ textType }),
      getStart: () => ({ former: getEdit()?.getFormer(), clicked: getEdit()?.clicked }),
      onMerged(showMerged: typeof show) {
        show = showMerged;
        return () => {
          show = noop;
        };
      },
    },
    /** Shows a text with the changes of others in the open editor. */
    showMerged: (text: TextValue) => show(text),
  };
}
