import { noop } from 'lodash-es';
import type { TypedText } from '../../shared/utils/texts/mergeTexts';
import type { CaretPlace } from '../texts/caretPlace';

interface EditedText {
  getText(): TypedText;
  setText(change: Partial<TypedText>): void;
  getEdit(): { getFormer(): TypedText; clicked?: CaretPlace } | undefined;
}

/** Connects a `<rich-text-editor>` with a text that is edited with `TextEditing`. */
export function connectTextApi({ getText, setText, getEdit }: EditedText) {
  let show: (text: TypedText) => void = noop;
  return {
    textApi: {
      getText: () => getText().text,
      setText: (text: string) => setText({ text }),
      getTextType: () => getText().textType,
      setTextType: (textType: TypedText['textType']) => setText({ textType }),
      getStart: () => ({ former: getEdit()?.getFormer(), clicked: getEdit()?.clicked }),
      onMerged(showMerged: typeof show) {
        show = showMerged;
        return () => {
          show = noop;
        };
      },
    },
    /** Shows a text with the changes of others in the open editor. */
    showMerged: (text: TypedText) => show(text),
  };
}
