import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import { controlController } from '../frame/connectControl';
import { countSymbols, findEmailProblem, findTextProblem } from './rules';

lazyModule('tavrin.forms')
  .component('tavrinFormViewTextOutputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/text-output',
    controller: controlController(({ scope, control }) => expose(scope, { text: control.text ?? '' })),
  })

  .component('tavrinFormViewTextInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/text-input',
    controller: controlController(({ scope, host, control, readText, write }, $injector) => {
      const translate = $injector.get('$translate').instant;
      const { convertRichText, isMarkdownReady$ } = $injector.get('TextfieldControlService');
      const textType = control.textType ?? textTypes.PLAIN;
      const given = readText('text');
      const text$ = ObservableValue(textType === textTypes.HTML ? $injector.get('utils').sanitizeHTML(given) : given);
      // the editor ends the last line with a line break, and leaves an empty line when everything is deleted
      const toPlain = (text: string) =>
        textType === textTypes.PLAIN ? text : convertRichText(text, textType, textTypes.PLAIN).replace(/\n$/, '');
      const isBlank = (text: string) => textType === textTypes.HTML && !toPlain(text) && !text.includes('<img');
      onScopeEnd(
        scope,
        text$.onChange((text) => write({ text: isBlank(text) ? '' : text, textType })),
      );

      const length$ = computed(scope, [text$, isMarkdownReady$], (text) => countSymbols(toPlain(text)));
      const messages = {
        required: translate('VALUE_IS_REQUIRED'),
        pattern: control.patternErrorMessage || translate('INPUT_DOES_NOT_MATCH_PATTERN'),
        length: labelled(translate('CHARACTER_LIMIT'), control.maxLength),
      };

      const focusEditor = () => void host.find('[contenteditable="true"]').trigger('focus');
      const isEditorLoaded$ = ObservableValue(false);
      if (control.multiline) {
        $injector
          .get('tavrinLazyLoad')
          .load('tavrin.controls.richTextEditor')
          .then(() => isEditorLoaded$.setValue(true), console.error);
        // Tab leads to the text, and on to the next question. Shift+Tab leads from the text to the buttons above it.
        host.on('focusin', 'button', ({ relatedTarget }) => void (host[0].contains(relatedTarget) || focusEditor()));
        host.on('focusin', '[contenteditable]', () => void host.find('.tavrin-rich-text-editor__footer button').attr('tabindex', -1));
        // Tab goes on to the next question instead of indenting Markdown
        if (textType === textTypes.MARKDOWN) {
          host[0].addEventListener('keydown', (event) => void (event.key === 'Tab' && event.stopPropagation()), true);
        }
      }

      expose(scope, {
        text$,
        length$,
        isEditorLoaded$,
        placeholder: control.placeholder || translate('FORMS.ENTER_A_TEXT'),
        hasLimit: typeof control.maxLength === 'number',
        hasButtons: textType !== textTypes.PLAIN,
        textApi: { getText: text$.getValue, setText: text$.setValue, getTextType: () => textType, setTextType: () => {} },
        focusEditor,
        errorMessage$: computed(scope, [text$, length$], (text, length) => {
          const problem = findTextProblem(control, text, length);
          return problem && messages[problem];
        }),
      });
    }),
  })

  .component('tavrinFormViewEmailInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/email-input',
    controller: controlController(({ scope, control, readText, write }, $injector) => {
      const address$ = ObservableValue(readText('text'));
      onScopeEnd(
        scope,
        // phone keyboards add a space after a completed word
        address$.onChange((address) => write({ text: address.trim() })),
      );
      expose(scope, {
        address$,
        errorMessage$: computed(scope, [address$], (address) => {
          const problem = findEmailProblem(control, address);
          return problem && $injector.get('$translate').instant(problem);
        }),
      });
    }),
  });
